import type { Id, PageQuery } from '@/api/types'
import type { PagedData } from '@/request/client'
import { merchantClient } from '@/request/partner'

type Yuan = number | string

/** Payment of a member to the merchant. */
export interface MerchantFlowOrder {
  id: number
  headimg: string
  nickname: string
  pay_date: string
  /** The merchant's share of the payment. */
  merchant_money: Yuan
  /** 2: the payment is completed. */
  status: number | string
  /** Reason why the withdrawal of this amount failed. */
  error_msg?: string
}
export interface DrawPayType {
  name: string
  id_key: Id
}
export interface WithdrawalRequest {
  money: string
  /** URL of the invoice picture, or "". */
  url: string
  /** IDs of the withdrawn orders, separated by commas. */
  order_ids: string
  type: Id
}
/**
 * Values of a withdrawal's `status`. `partlyPaid`: some orders of the withdrawal were not paid out.
 */
export const withdrawalStatuses = {
  requested: 1,
  rejected: 2,
  approved: 3,
  partlyPaid: 4,
  received: 5,
}
export interface WithdrawalRecord {
  id: number
  title: string
  /** Account that receives the money. */
  name: string
  money: Yuan
  apply_time: string
  deal_time: string
  withdraw_date: string
  type_text: string
  /** One of `withdrawalStatuses`. */
  status: number | string
  status_text: string
  reason: string
}

/** `flowing_water`: total revenue; `drawing`: amount that has not been withdrawn yet. */
export const getFlowTotals = () =>
  merchantClient.read<{ flowing_water: Yuan; drawing: Yuan }>(
    '/saas_local_life/merchant/getCalculationMonry',
  )
/**
 * Lists the payments received by a merchant. `status` 1: only payments available for withdrawal; 2:
 * all payments.
 */
export const getMerchantDrawInfoList = (query: PageQuery & { type: string; status: 1 | 2 }) =>
  merchantClient.get<{ list: PagedData<MerchantFlowOrder>; info: { flowing_water: string } }>(
    '/saas_local_life/merchant/getDrawInfoList',
    query,
  )
export const getDrawPayTypes = () =>
  merchantClient.get<DrawPayType[]>('/aggregate_payment/draw/getPayType', {
    trade_type: 'locallife' as const,
  })
export const addDrawing = (request: WithdrawalRequest) =>
  merchantClient.post('/saas_local_life/merchant/addDrawing', request)
export const getDrawingList = (query: PageQuery) =>
  merchantClient.get<PagedData<WithdrawalRecord>>('/saas_local_life/merchant/drawingList', query)
export const getDrawInfo = (id: number) =>
  merchantClient.read<{ info: WithdrawalRecord; list: MerchantFlowOrder[] }>(
    '/saas_local_life/merchant/getDrawInfo',
    { id },
  )

/** `path`: URL of the payment code's picture; `service`: rules of the service, as HTML. */
export const getPaymentCode = (inviteCode: string) =>
  merchantClient.get<{ path: string; service: string }>(
    `/saas_local_life/getqrcode/${encodeURIComponent(inviteCode)}`,
  )
