import { defineStore } from 'pinia'

/** Feeds of the community tab: all posts, or only those of followed members. */
export const feeds = { discover: 0, follow: 1 }

/** Selected feed of the community tab. The full-screen video page can also select it. */
export const useCommunityTabStore = defineStore('communityTab', {
  state: () => ({ index: feeds.discover }),
  actions: {
    selectCommunityTab({ index }: { index: number }) {
      this.index = index
    },
  },
})
