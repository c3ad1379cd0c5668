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

/** Functions for a page with a `top-tabbar`, the bar at the top with the title. */
export function useTopTabbar() {
  const isScrolled = ref(false)
  onPageScroll(({ scrollTop }) => (isScrolled.value = scrollTop > scrollThreshold))
  return {
    /** Returns the settings of the bar, completed with the defaults. */
    setTopTabbarParam: (settings: TopTabbarSettings = {}): TopTabbarSettings => ({
      isBack: true,
      ...settings,
      topStatusBar: { bgColor: 'var(--color-page)', textColor: '#333', ...settings.topStatusBar },
    }),
    /** Returns whether the page is scrolled. */
    getScrollBool: () => isScrolled.value,
  }
}
