import { emit, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/**
 * Opens the home page, which closes all other pages. A form with unsaved changes prevents this and
 * asks first.
 */
export function openHome() {
  for (const page of pageStack.value.toReversed()) {
    const isPrevented = emit(page, 'backPress', openHome).includes(true)
    if (isPrevented) return
  }
  openPage({ url: '/addon/zv_sora/pages/index', mode: 'reLaunch' })
}
