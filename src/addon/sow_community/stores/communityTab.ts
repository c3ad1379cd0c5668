import { defineStore } from 'pinia'

/** Feeds of the community tab: all posts, or only those of followed members. */
export const feeds = { discover: 0, follow: 1 }

/** Selected feed of the community tab. The video page also sets it, when it returns to a feed. */
export const useCommunityTabStore = defineStore('communityTab', {
  state: () => ({ index: feeds.discover }),
  actions: {
    selectCommunityTab({ index }: { index: number }) {
      this.index = index
    },
  },
})
