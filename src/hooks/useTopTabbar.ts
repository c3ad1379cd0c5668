import { ref } from 'vue'
import type { TopStatusBar } from '@/api/diy'
import { onPageScroll } from '@/platform/page'

export interface TopTabbarSettings {
  title?: string
  topStatusBar?: TopStatusBar
  /** Whether the bar has a back button. Default: true. */
  isBack?: boolean
}

/** Settings of a `top-tabbar`, completed with the defaults, and whether the page is scrolled. */
export function useTopTabbar() {
  const scrolled = ref(false)
  onPageScroll(({ scrollTop }) => (scrolled.value = scrollTop > 20))
  return {
    setTopTabbarParam: (settings: TopTabbarSettings = {}): TopTabbarSettings => ({
      isBack: true,
      ...settings,
      topStatusBar: { bgColor: 'var(--color-page)', textColor: '#333', ...settings.topStatusBar },
    }),
    getScrollBool: () => scrolled.value,
  }
}
