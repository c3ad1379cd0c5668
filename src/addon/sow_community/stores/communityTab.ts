import { defineStore } from 'pinia'

/** Which feed the discover tab shows: 0 everything, 1 whom the member follows. The video feed changes it before it goes back there. */
export const useCommunityTabStore = defineStore('communityTab', {
  state: () => ({ index: 0 }),
  actions: {
    selectCommunityTab({ index }: { index: number }) {
      this.index = index
    },
  },
})
