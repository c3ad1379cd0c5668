import { openPage } from './navigation'

/** What the checkstand is opened with. `mold` decides which page follows the payment. */
export interface CheckstandQuery {
  orderNo: string
  /** Decides which ways to pay are offered; "cps" unless told. */
  channel?: string
  /** Goes with the payment; "cps" unless told. */
  payOrderChannel?: string
  mold?: string
  tradeNo?: string
  payAmount?: number | string
  pmoAuthCode?: string
}
/** Every order of a partner service is paid there. */
export const openCheckstand = (query: CheckstandQuery, mode: 'navigateTo' | 'redirectTo' = 'navigateTo') =>
  openPage({ url: '/addon/pay/pages/checkstand/checkstand', mode, param: { ...query } })
