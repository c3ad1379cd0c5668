import { defineStore } from 'pinia'

/**
 * Selected feed of the community tab. 0: all posts, 1: posts of followed members. The video page
 * sets it before it returns to that tab.
 */
export const useCommunityTabStore = defineStore('communityTab', {
  state: () => ({ index: 0 }),
  actions: {
    selectCommunityTab({ index }: { index: number }) {
      this.index = index
    },
  },
})
