import { emit, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/**
 * Opens the home page, which closes all other pages. If one of these pages has unsaved changes, the
 * member must confirm first.
 */
export function openHome() {
  for (const page of pageStack.value.toReversed()) {
    // A page with unsaved changes prevents this, and calls `openHome` again after the confirmation.
    const isPrevented = emit(page, 'backPress', openHome).includes(true)
    if (isPrevented) return
  }
  openPage({ url: '/addon/zv_sora/pages/index', mode: 'reLaunch' })
}
