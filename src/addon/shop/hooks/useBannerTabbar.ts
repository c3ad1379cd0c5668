import { computed } from 'vue'
import { useTopTabbar, type TopTabbarSettings } from '@/hooks/useTopTabbar'

/**
 * Settings of a `top-tabbar` that overlays a banner. `background` is its background until the page
 * scrolls.
 */
export function useBannerTabbar(title?: string, background = 'linear-gradient(#0005, #0000)') {
  const { getScrollBool } = useTopTabbar()
  return computed((): TopTabbarSettings => ({
    title,
    topStatusBar: {
      bgColor: getScrollBool() ? 'var(--color-primary)' : background,
      textColor: '#fff',
    },
  }))
}
