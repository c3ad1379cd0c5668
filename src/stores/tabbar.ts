import { defineStore } from 'pinia'

/**
 * State of the bottom bar. One `global-tabbar-wrapper` at a time controls it: the one shown last.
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
