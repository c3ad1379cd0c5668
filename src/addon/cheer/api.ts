import type { CpsOrder, CpsOrderSource, PayCodeRequester } from '@/api/cps'
import type { Flag, Id } from '@/api/types'
import { optionalTimeout, type ApiReply } from '@/request/client'
import { partnerClient } from '@/request/partner'

// ---- stations ----

export interface FilterOption {
  name: string
  value: number | string
}
export const getOilChoices = () =>
  partnerClient.get<FilterOption[]>('/cps/gas_station/ild_map', {}, { silent: true })

export interface GasPriceQuote {
  discountAmount: string
  payableAmount: string
  couponAmount: string
  totalLitre: string
}
export const getGasOrderPrice = (query: { station_id: Id; oilId: Id; amount: number }) =>
  partnerClient.get<GasPriceQuote>('/cps/gas_station/order_price', query, {
    showErrorMessage: false,
    timeout: optionalTimeout,
  })

export interface StationOrderForm {
  stationId: Id
  oilId: Id
  oilGun: Id
  orderAmount: number | string
  station_name: string
  station_logo: string
}
export const createStationOrder = (form: StationOrderForm) =>
  partnerClient.post<{ orderNo: string }>('/cps/gas_station/order_create', form)

// ---- the payment code ----

const codeOf = (failure: unknown) => Number((failure as ApiReply | undefined)?.code)
export const isChannelBusy = (failure: unknown) => codeOf(failure) === 2001
export const lacksRealName = (failure: unknown) => codeOf(failure) === 1002

export interface PayCodeStatus {
  /**
   * State of the member's payment-code account. 1: none; 2, 4: being set up; 3: without a quota
   * (spending limit), so the app must apply for one; 5: ready, but an earlier order is unfinished;
   * 6: ready.
   */
  status: number
  /** Limits of a single payment, in yuan. */
  max: number | string
  min: number | string
  is_show_model?: boolean | Flag
}
export const unionPayCheckStatus = (requester: PayCodeRequester) =>
  partnerClient.read<PayCodeStatus>('/cps/union_pay/check_status', requester, { silent: true })
export const unionPayApplyQuota = () =>
  partnerClient.post('/cps/union_pay/apply_quota', {}, { showErrorMessage: false })

export type PayCodeUserForm = Record<'phone' | 'name' | 'email' | 'cert_no', string>
export const createPayCodeUser = (form: PayCodeUserForm) =>
  partnerClient.post('/cps/union_pay/create_user', form)
export const createPayCodeOrder = (money: string) =>
  partnerClient.post<{ orderNo: string }>('/cps/union_pay/create_order', { money, mark: '' })
export const returnPayCodeOrder = (order_number: string) =>
  partnerClient.post('/cps/union_pay/order_return', { order_number })

// ---- orders ----

export interface RefuelOrderFacts {
  station_name: string
  total_litre: number | string
  /** Amount before the discount. */
  orderAmount: number | string
}
export interface RefuelOrder extends CpsOrder<RefuelOrderFacts> {
  mark?: string
  /** 1: the order's payment code can be shown. */
  is_pay_auth?: Flag
  refundtime?: string
  refund_time?: string
  refund_reason?: string
  refund_money?: number | string
}
export const refuelOrders: CpsOrderSource<RefuelOrder> = {
  states: () => partnerClient.get('/cps/union_pay/order_status'),
  orders: (query, options) => partnerClient.get('/cps/union_pay/order_list', query, options),
}
export const getRefuelOrder = (order_id: Id) =>
  partnerClient.get<{ order: RefuelOrder }>('/cps/union_pay/order_info', { order_id })
