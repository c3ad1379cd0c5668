import { emit, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/**
 * Opens the home page, which closes all other pages. A form with unsaved changes prevents this and
 * asks first.
 */
export function openHome() {
  const isHeld = pageStack.value
    .toReversed()
    .some(page => emit(page, 'backPress', openHome).includes(true))
  if (!isHeld) openPage({ url: '/addon/zv_sora/pages/index', mode: 'reLaunch' })
}
