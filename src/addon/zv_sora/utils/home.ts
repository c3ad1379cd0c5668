import { emit, pageStack } from '@/platform/pages'
import { openPage } from '@/utils/navigation'

/** The area's home closes every page: a form that has been begun holds it back. */
export function openHome() {
  const isHeld = pageStack.value
    .toReversed()
    .some(page => emit(page, 'backPress', openHome).includes(true))
  if (!isHeld) openPage({ url: '/addon/zv_sora/pages/index', mode: 'reLaunch' })
}
