import { hideToast } from '@/platform/messages'
import { navigateBack, pageStack } from '@/platform/pages'
import { setStorage } from '@/platform/storage'
import { openPage } from '@/utils/navigation'
import type { PayCodeStatus } from '../api'

/** `PayCodeStatus.status` of a member without an account. */
export const noAccount = 1
/**
 * Whether the server is still setting up the account. A missing quota (3) also counts as
 * processing, because `usePayCodeStatus` then applies for the quota.
 */
export const isProcessing = ({ status }: PayCodeStatus) => [2, 3, 4].includes(status)
export const isReady = ({ status }: PayCodeStatus) => [5, 6].includes(status)

export const openPayCodeForm = ({ status, max, min }: PayCodeStatus) =>
  openPage({ url: '/addon/cheer/pages/place_order/index', param: { status, max, min } })

/** Goes back to the fuel home page if it is among the open pages; otherwise opens it. */
export function backToHome() {
  const url = '/addon/cheer/pages/cheer/index'
  const fromTop = [...pageStack.value].reverse()
  const pagesAbove = fromTop.findIndex(({ route }) => `/${route}` === url)
  return pagesAbove > 0 ? navigateBack(pagesAbove) : openPage({ url, mode: 'redirectTo' })
}

/** Goes back to the fuel home page, which then shows that the payment channel is busy. */
export function leaveBusyChannel() {
  hideToast()
  setStorage('payCodeOpened', true)
  return backToHome()
}
