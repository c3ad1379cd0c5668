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
export const openCheckstand = (query: CheckstandQuery, mode: 'navigateTo' | 'redirectTo' = 'navigateTo') =>
  openPage({ url: '/addon/pay/pages/checkstand/checkstand', mode, param: { ...query } })
