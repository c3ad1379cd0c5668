import { ref } from 'vue'
import type { TopStatusBar } from '@/api/diy'
import { onPageScroll } from '@/platform/page'

export interface TopTabbarSettings {
  title?: string
  topStatusBar?: TopStatusBar
  /** Whether the bar has a back button. Default: true. */
  isBack?: boolean
}

/** Distance in pixels from which a page counts as scrolled. */
const scrollThreshold = 20

/** Settings of a `top-tabbar`, completed with the defaults, and whether the page is scrolled. */
export function useTopTabbar() {
  const isScrolled = ref(false)
  onPageScroll(({ scrollTop }) => (isScrolled.value = scrollTop > scrollThreshold))
  return {
    setTopTabbarParam: (settings: TopTabbarSettings = {}): TopTabbarSettings => ({
      isBack: true,
      ...settings,
      topStatusBar: { bgColor: 'var(--color-page)', textColor: '#333', ...settings.topStatusBar },
    }),
    getScrollBool: () => isScrolled.value,
  }
}
