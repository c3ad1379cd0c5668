import { endpoints } from '@/config/endpoints'
import { requestClient, type PagedData, type ReadOptions } from '@/request/client'
import type { PageQuery } from './types'

/** The purchase behind a customer's redemption code: goods to hand out or a service to provide. */
export interface VerifyTicket {
  code: string
  type_name: string
  is_used: number
  order_no: string
  create_time: string
  pay_time: string
  verify_time?: string
  member_name: string
  goods: { goods_name: string; sku_name: string; sku_image: string; num: number }[]
}

/** Looks up whether the member works for the shop and may redeem codes. */
export const checkVerifier = () =>
  requestClient.get<boolean | number>('check_verifier', {}, { showErrorMessage: false })
export const getVerifyByCode = (params: { code: string }) =>
  requestClient.get<VerifyTicket | null>('get_verify_by_code', params)
export const confirmVerify = (code: string) => requestClient.post(endpoints.verifyConfirm, { code })
export const getVerifyRecords = (query: PageQuery & { code: string }) =>
  requestClient.get<PagedData<VerifyTicket>>(endpoints.verifyRecords, query)

/** Redemption code that a member shows to receive goods or a service; `qrcode` is an image. */
export interface VerifyCode {
  code: string
  qrcode: string
}
export type VerifyCodeQuery =
  | { type: 'shopPickUpOrder'; order_id: number }
  | { type: 'shopVirtualGoods'; order_goods_id: number }
export const getVerifyCodes = (query: VerifyCodeQuery, options?: ReadOptions<VerifyCode[]>) =>
  requestClient.get<VerifyCode[]>(endpoints.verifyCodes, query, options)
