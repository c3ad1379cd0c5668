import { defineStore } from 'pinia'

/** Feeds of the community tab: all posts, and the posts of followed members. */
export const discoverFeed = 0
export const followFeed = 1

/** Selected feed of the community tab. The video page sets it before it returns to that tab. */
export const useCommunityTabStore = defineStore('communityTab', {
  state: () => ({ index: discoverFeed }),
  actions: {
    selectCommunityTab({ index }: { index: number }) {
      this.index = index
    },
  },
})
