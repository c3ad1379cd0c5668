import { defineStore } from 'pinia'
import type { DiyGlobal, DiyItem } from '@/api/diy'
import { topPage } from '@/platform/pages'

/**
 * State of custom pages, whose layout the server sends. During a preview, `mode` is "decorate" and
 * the store holds the previewed layout.
 */
export const useDiyStore = defineStore('diy', {
  state: () => ({
    mode: '' as '' | 'decorate',
    pageMode: 'diy',
    title: '',
    global: {
      title: '',
      pageStartBgColor: '',
      pageEndBgColor: '',
      bottomTabBar: { control: true, isShow: true, designNav: { title: '', key: '' } },
      copyright: { control: true, isShow: false, textColor: '#ccc' },
      bgUrl: '',
    } as DiyGlobal,
    value: [] as DiyItem[],
    topFixedStatus: 'home' as 'home' | 'diy',
    scrollTop: 0,
    previewPage: '',
  }),
  actions: {
    /** Previews a layout on the current page. The preview ends when the member leaves the page. */
    preview(design: { global: DiyGlobal; value: DiyItem[] }) {
      this.previewPage = topPage()?.key ?? ''
      this.$patch({ mode: 'decorate' })
      this.global = design.global
      this.value = design.value
    },
    endPreview() {
      this.mode = ''
    },
  },
})
