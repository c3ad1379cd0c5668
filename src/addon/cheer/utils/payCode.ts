import { hideToast } from '@/platform/messages'
import { navigateBack, pageStack } from '@/platform/pages'
import { setStorage } from '@/platform/storage'
import { openPage } from '@/utils/navigation'
import type { PayCodeStatus } from '../api'

// Values of `PayCodeStatus.status`.
export const noAccount = 1
/** The account has no quota (spending limit) yet, so the app must apply for one. */
export const quotaMissing = 3
/** The account is ready, but has an unfinished order. */
export const unfinishedOrder = 5

/**
 * Whether the account is still being set up (2, 4). A missing quota counts as well, because
 * `usePayCodeStatus` applies for it automatically.
 */
export const isProcessing = ({ status }: PayCodeStatus) => [2, quotaMissing, 4].includes(status)
export const isReady = ({ status }: PayCodeStatus) => [unfinishedOrder, 6].includes(status)

export const openPayCodeForm = ({ status, max, min }: PayCodeStatus) =>
  openPage({ url: '/addon/cheer/pages/place_order/index', param: { status, max, min } })

/** Goes back to the fuel home page, or opens the page if it is not in the page stack. */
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
