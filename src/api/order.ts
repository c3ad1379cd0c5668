import { requestClient, type PagedData } from '@/request/client'
import { partnerClient } from '@/request/partner'
import type { ManjianRule } from './cart'
import { getGoodsDetail } from './goods'
import type { PageQuery } from './types'

/** "1" awaits payment, "2" shipment, "3" receipt; "5" is completed, "-1" closed. Orders and refunds send it as text. */
export type OrderStatus = '1' | '2' | '3' | '5' | '-1'

export interface OrderGoods {
  order_goods_id: number
  goods_id: number
  sku_id: number
  sku_image: string
  goods_image_thumb_small: string
  goods_name: string
  sku_name: string
  price: string
  /** The line's amount. */
  goods_money: string
  num: number
  unit: string
  /** 1: nobody has asked for the money back. */
  status: number
  is_enable_refund: number
  order_refund_no?: string
  is_gift?: number
  /** What is particular about its price. */
  extend?: {
    point?: number
    is_impulse_buy?: number
    is_newcomer?: number
    newcomer_price?: string
  }
}

/** A parcel of an order. */
export interface OrderParcel {
  id: number
  name?: string
  mobile?: string
  sub_delivery_type: 'express' | 'none_express'
  delivery_type?: ShopOrder['delivery_type']
  /** Who brings it within the town. */
  third_delivery_name?: string
  third_delivery_info?: {
    transporter_name?: string
    transporter_phone?: string
    status_name?: string
  }
}
export interface ParcelTracking {
  sub_delivery_type: 'express' | 'none_express'
  company: { company_name: string }
  express_number: string
  traces: { success: number; list: { remark: string; datetime: string }[] }
}

/** An order as the lists show it. */
export interface ShopOrder {
  order_id: number
  order_no: string
  /** What the payment calls it. */
  order_type: string
  status: OrderStatus
  status_name: { name: string }
  /** Why it was closed. */
  close_type_name?: string
  /** "exchange" marks an order that took points. */
  activity_type: string
  activity_type_name?: string
  create_time: string
  order_goods: OrderGoods[]
  delivery_type: 'express' | 'store' | 'local_delivery' | 'virtual'
  delivery_type_name: string
  delivery_money: string
  point: number
  order_money: string
  is_evaluate: number
}

type Some<All, Needed extends keyof All> = Pick<All, Needed> & Partial<All>
/** As much of an order as its card and its buttons need; other sales than the shop's leave the rest out. */
export type ListedOrder = Some<
  Omit<ShopOrder, 'order_goods'>,
  'order_id' | 'status' | 'status_name' | 'create_time' | 'delivery_type' | 'order_money'
> & {
  order_goods: Some<OrderGoods, 'order_goods_id' | 'goods_name' | 'sku_name' | 'price' | 'num'>[]
}

/** Who receives an order, and where. */
export interface OrderReceiver {
  delivery_type: ShopOrder['delivery_type']
  taker_name: string
  taker_mobile: string
  taker_full_address: string
  /** The last part of the full address. */
  taker_address: string
  taker_latitude?: string
  taker_longitude?: string
  /** Where the order is picked up. */
  store?: { store_logo: string; store_name: string; trade_time: string; full_address: string }
}

/** One order whole. */
export interface OrderDetail extends ShopOrder, OrderReceiver {
  order_delivery: OrderParcel[]
  out_trade_no?: string
  member_id?: number
  /** `main_id` is who paid, where that was a friend with name and picture; `status` 2 is paid. */
  pay?: {
    type_name: string
    pay_time: string
    status?: number
    main_id?: number
    pay_member?: string
    pay_member_headimg?: string
  }
  goods_money: string
  member_remark?: string
  /** When it is to be brought or picked up. */
  buyer_ask_delivery_time?: string
}

/** A line of a shop order, with what is only told of the order itself. */
export interface ShopOrderGoods extends OrderGoods {
  /** The promotion that it took part in. */
  manjian_info?: { manjian_name: string; condition_type: string; rule: ManjianRule }
  impulse_buy_tips?: string
  form_record_id?: number
  /** A service is redeemed by code, as often as it was bought. */
  is_verify?: number
  goods_type?: 'real' | 'virtual'
  delivery_status?: string
  verify_count?: number
  /** Empty: it never ends. */
  verify_expire_time?: string
}
export interface ShopOrderDetail extends OrderDetail {
  order_goods: ShopOrderGoods[]
  /** The points goods of an exchange. */
  relate_id?: number
  form_record_id?: number
  coupon_money: string
  manjian_discount_money: string
}

/** What one supplier sends of an order. */
export interface SubOrder {
  sub_order_no: string
  order_id: number
  status: OrderStatus
  goods_list: OrderGoods[]
  /** Points that come with the goods, and what became of them. */
  send_points: number
  send_status: number
  send_type: number
  send_time: string
}
export interface SupplyOrderDetail extends OrderDetail {
  sub_orders: SubOrder[]
  discount_money: string
  /** An empty list unless a stored-value card took part. */
  lmk_detail:
    | []
    | {
        deduct: string
        nickname: string
        username: string
        rebate_amount: string
        pay_time: string
        settlement_time: string
        refund_time: string
      }
}

export interface EvaluateConfig {
  evaluate_is_show: number
  is_evaluate: number
}

export const getEvaluateConfig = () =>
  requestClient.get<EvaluateConfig>('shop/goods/evaluate/config')
export const getShopOrderStatus = () =>
  requestClient.get<Record<string, { name: string; status: OrderStatus }>>('shop/order/status')
export const getShopOrderList = (
  query: PageQuery & { status: string; activity_type?: 'exchange' },
) => requestClient.get<PagedData<ShopOrder>>('shop/order', query)
export const getShopOrderDetail = (id: number | string) =>
  requestClient.get<ShopOrderDetail>(`shop/order/${id}`)
export const closeShopOrder = (id: number | string) => requestClient.put(`shop/order/close/${id}`)
export const finishShopOrder = (id: number | string) => requestClient.put(`shop/order/finish/${id}`)
/** The page that a shipping message leads to. */
export const getShippedOrderPath = (out_trade_no: string) =>
  requestClient.get<{ path?: string }>('weapp/getMsgJumpPath', { out_trade_no })
export const getOrderLogistics = (parcel: { id: number; mobile?: string }) =>
  requestClient.get<ParcelTracking>('shop/order/logistics', parcel)

/** `order_source` shows the order as another role sees it. */
export const getSupplyOrderDetail = (query: { order_id: number | string; order_source?: string }) =>
  partnerClient.get<SupplyOrderDetail>('/saas_supply_chain/order/detail', query)
export const getSupplyOrderId = (order_no: string) =>
  partnerClient.get<number>('/saas_supply_chain/order/getOrderId', { order_no })
export const receiveSubOrder = (sub_order_no: string) =>
  partnerClient.post('/saas_supply_chain/order/subOrderReceive', { sub_order_no })

/** The zone of an order's first goods, which decides how it can be paid; empty when the goods are gone. */
export async function getOrderZone({ order_goods: [first] }: ShopOrder): Promise<string> {
  if (!first) return ''
  const reply = await getGoodsDetail({ goods_id: first.goods_id }, { silent: true }).catch(
    () => undefined,
  )
  return reply?.data?.goods?.label_ids?.[0] ?? ''
}
