import type { OrderGoods } from './order'
import type { PageQuery } from './types'
import { requestClient, type PagedData } from '@/request/client'

/** The goods item of an order that money is asked back for. */
export interface RefundGoods {
  goods_id: number
  goods_name: string
  goods_image_thumb_small: string
  /** Paths with commas between them. */
  sku_image: string
  sku_name: string
  price: string
  num: number
  extend?: OrderGoods['extend']
}

/** As much of them as a refund's pages need. */
export type RefundedGoods = Omit<RefundGoods, 'goods_id' | 'sku_image'> & Partial<RefundGoods>

/** The parcel in which the goods go back. */
export interface RefundDelivery {
  express_company: string
  express_number: string
  remark: string
}

export interface RefundLogEntry {
  type_name: string
  /** Who acted: the kind of party, and its name. */
  main_type_name: string
  main_name: string
  create_time: string
}

export interface ShopRefund {
  order_refund_no: string
  /** What each number allows stands in `utils/refund`. */
  status: string
  status_name: string
  refund_type_name: string
  /** Asked for, and in the end paid back. */
  apply_money: string
  money: string
  order_goods: RefundedGoods
  reason: string
  remark: string
  /** Why the shop refused. */
  shop_reason: string
  create_time: string
  refund_address?: { contact_name: string; mobile: string; full_address: string }
  delivery?: RefundDelivery
  refund_log: RefundLogEntry[]
}

/** What the member asks for. */
export interface RefundApplication {
  /** 1: the money alone; 2: the goods go back. */
  refund_type: number
  apply_money: string
  reason: string
  remark: string
  voucher: string[]
}

/** What can be asked for a goods item and, where that is changed, what was asked before. */
export interface RefundTerms extends Partial<RefundApplication> {
  order_goods: RefundedGoods
  /** What was paid for it: no more comes back. */
  refund_money: string
  /** The goods have been sent, so they can go back. */
  is_return: number
  /** Kept back from it. */
  refund_charge_money?: string
}

/** What pages name a refund by, or a goods item that has none yet. */
export interface RefundQuery {
  order_id?: string
  order_goods_id?: string
  order_refund_no?: string
}

const told = { showSuccessMessage: true }

export const getShopRefundList = (query: PageQuery) =>
  requestClient.get<PagedData<ShopRefund>>('shop/order/refund', query)
export const getShopRefundDetail = (no: string) =>
  requestClient.get<ShopRefund>(`shop/order/refund/${no}`)
export const closeShopRefund = (no: string) =>
  requestClient.put(`shop/refund/close/${no}`, {}, told)
export const addShopRefundDelivery = (no: string, delivery: RefundDelivery) =>
  requestClient.post(`shop/refund/delivery/${no}`, { order_refund_no: no, delivery }, told)
export const editShopRefundDelivery = (no: string, delivery: RefundDelivery) =>
  requestClient.put(`shop/refund/delivery/${no}`, { order_refund_no: no, delivery }, told)

export const getShopRefundReasons = () =>
  requestClient.get<string[]>('shop/refund/reason', {}, { none: [] })
export const getShopRefundData = (query: RefundQuery) =>
  requestClient.get<RefundTerms>('shop/refund/refund_data', query)
export const getShopRefundDataByNo = (query: RefundQuery) =>
  requestClient.get<RefundTerms>('shop/refund/refund_data_by_no', query)
export const applyShopRefund = (application: RefundQuery & RefundApplication) =>
  requestClient.post('shop/refund/apply', application, told)
export const editShopRefund = (application: RefundQuery & RefundApplication) =>
  requestClient.put(`shop/refund/${application.order_refund_no}`, application, told)
