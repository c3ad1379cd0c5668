import { defineStore } from 'pinia'

/**
 * State of the tab bar. Only the `global-tabbar-wrapper` that was shown last (`instanceId`) changes
 * it.
 */
export const useTabbarStore = defineStore('tabbar', {
  state: () => ({
    show: true,
    addon: '',
    border: true,
    instanceId: null as string | null,
    initialized: false,
  }),
  getters: {
    shouldShow: state => state.initialized && state.show !== false,
  },
  actions: {
    setShow(show: boolean) {
      this.show = show
    },
    setAddon(addon: string) {
      this.addon = addon
    },
    setBorder(border: boolean) {
      this.border = border
    },
    setInstanceId(id: string) {
      this.instanceId = id
      if (id) this.initialized = true
    },
  },
})
