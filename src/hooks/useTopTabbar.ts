import { ref } from 'vue'
import type { TopStatusBar } from '@/api/diy'
import { onPageScroll } from '@/platform/page'

export interface TopTabbarSettings {
  title?: string
  topStatusBar?: TopStatusBar
  /** False: the bar offers no way back. */
  isBack?: boolean
}

/** What a page hands to its `top-tabbar`: settings over the common ones, and whether it has been scrolled. */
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
