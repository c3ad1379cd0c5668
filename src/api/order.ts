import { requestClient } from '@/request/client'

/** "1" awaits payment, "2" shipment, "3" receipt; "5" is completed, "-1" closed. Orders and refunds send it as text. */
export type OrderStatus = '1' | '2' | '3' | '5' | '-1'

export interface OrderGoods {
  order_goods_id: number
  goods_id: number
  sku_id: number
  sku_image: string
  goods_name: string
  sku_name: string
  price: string
  /** The line's amount. */
  goods_money: string
  num: number
  unit: string
  status: number
  is_enable_refund: number
  extend?: { is_impulse_buy?: number; is_newcomer?: number; newcomer_price?: string }
}

/** A parcel of an order. */
export interface OrderParcel {
  id: number
  name?: string
  mobile?: string
  sub_delivery_type: 'express' | 'none_express'
}
export interface ParcelTracking {
  sub_delivery_type: 'express' | 'none_express'
  company: { company_name: string }
  express_number: string
  traces: { success: number; list: { remark: string; datetime: string }[] }
}

export interface EvaluateConfig {
  evaluate_is_show: number
  is_evaluate: number
}

export const getEvaluateConfig = () => requestClient.get<EvaluateConfig>('shop/goods/evaluate/config')
export const closeShopOrder = (id: number | string) => requestClient.put(`shop/order/close/${id}`)
export const finishShopOrder = (id: number | string) => requestClient.put(`shop/order/finish/${id}`)
export const getOrderLogistics = (parcel: { id: number; mobile?: string }) => requestClient.get<ParcelTracking>('shop/order/logistics', parcel)
