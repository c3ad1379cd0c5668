import { shallowReactive } from 'vue'
import { confirm } from '@/platform/messages'
import { getStorage, setStorage } from '@/platform/storage'
import { openPage } from './navigation'

/** What is paid: it decides which page follows the payment. */
export type CheckstandMold =
  | 'locallife'
  | 'ticket'
  | 'expressage'
  | 'dryCleaningShop'
  | 'freshFlower'
  | 'phoneCredit'
  | 'performance'
  | 'chargingPile'
  | 'cheer'
  | 'cake'
  | 'housewifery'
  | 'finance'
  | 'movie'
  | 'teethClean'
  | 'live'
  | 'sinopec'
  | 'cps_chunyu'

/** What the checkstand is opened with. */
export interface CheckstandQuery {
  orderNo: string
  /** Decides which ways to pay are offered; "cps" unless told. */
  channel?: string
  /** Goes with the payment; "cps" unless told. */
  payOrderChannel?: string
  /** Without it the partner's own page follows. */
  mold?: CheckstandMold
  tradeNo?: string
  /** With `payOrderChannel` and `pmoAuthCode`: the order is paid as it is, and not looked up. */
  payAmount?: number | string
  pmoAuthCode?: string
}
/** Every order of a partner service is paid there. */
export const openCheckstand = (
  query: CheckstandQuery,
  mode: 'navigateTo' | 'redirectTo' = 'navigateTo',
) => openPage({ url: '/addon/pay/pages/checkstand/checkstand', mode, param: { ...query } })

/** The checkstand of a partner service's own order; bills have ways to pay of their own. */
export const payPartnerOrder = (orderNo: string, mold?: CheckstandMold) =>
  openCheckstand({ orderNo, channel: mold === 'live' ? 'h5_cps' : 'cps', mold })

/** Found paid, closed or refused there, by number: nobody needs to pay them any more. */
const settled = shallowReactive(new Set<string>())
export const isPayable = (orderNo: string) => !settled.has(orderNo)
/** The checkstand tells how an order stands. */
export const setPayable = (orderNo: string, isOpen: boolean) =>
  void settled[isOpen ? 'delete' : 'add'](orderNo)

/** When payments were begun whose outcome nobody knows, by order number. An hour later the server has heard of them. */
const openPayments = () => getStorage('openPayments') || {}
const isRecent = (time = 0) => Date.now() - time < 60 * 60 * 1000
export const mayBePaid = (orderNo: string) => isRecent(openPayments()[orderNo])
/** For whoever opens the order's checkstand again. */
export function setMayBePaid(orderNo: string, isOpen: boolean) {
  const others = Object.entries(openPayments()).filter(
    ([one, time]) => one !== orderNo && isRecent(time),
  )
  setStorage(
    'openPayments',
    Object.fromEntries(isOpen ? [...others, [orderNo, Date.now()]] : others),
  )
}

/** For whoever has left the page that made the order while it was on its way. */
export async function tellOrderMade(showOrder: () => unknown) {
  const isWanted = await confirm('您刚才提交的订单已生成', {
    confirmText: '查看订单',
    cancelText: '知道了',
  })
  if (isWanted) await showOrder()
}
