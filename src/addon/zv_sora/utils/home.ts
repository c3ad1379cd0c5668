import { emit, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/**
 * Opens the home page, which closes all other pages. If one of these pages has unsaved changes,
 * asks the member to confirm first.
 */
export function openHome() {
  for (const page of pageStack.value.toReversed()) {
    const isPrevented = emit(page, 'backPress', openHome).includes(true)
    if (isPrevented) return
  }
  openPage({ url: '/addon/zv_sora/pages/index', mode: 'reLaunch' })
}
