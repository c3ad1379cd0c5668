import { endpoints } from '@/config/endpoints'
import { requestClient, type PagedData } from '@/request/client'
import type { PageQuery } from './types'

/** What a customer shows a code for: goods to hand out or a service to give. */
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

/** Whether the member is on the shop's staff. */
export const checkVerifier = () =>
  requestClient.get<boolean | number>('check_verifier', {}, { showErrorMessage: false })
export const getVerifyByCode = (params: { code: string }) =>
  requestClient.get<VerifyTicket | null>('get_verify_by_code', params)
export const confirmVerify = (code: string) => requestClient.post(endpoints.verifyConfirm, { code })
export const getVerifyRecords = (query: PageQuery & { code: string }) =>
  requestClient.get<PagedData<VerifyTicket>>(endpoints.verifyRecords, query)

/** What a member shows to get an order's goods, or a service; `qrcode` is a picture. */
export interface VerifyCode {
  code: string
  qrcode: string
}
export type VerifyCodeQuery =
  | { type: 'shopPickUpOrder'; order_id: number }
  | { type: 'shopVirtualGoods'; order_goods_id: number }
export const getVerifyCodes = (query: VerifyCodeQuery) =>
  requestClient.get<VerifyCode[]>(endpoints.verifyCodes, query)
