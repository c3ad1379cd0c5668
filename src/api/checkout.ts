import type { Id } from './types'
import { endpoints } from '@/config/endpoints'
import { requestClient, type PagedData } from '@/request/client'
import { partnerClient } from '@/request/partner'
import type { MemberAddress } from './address'

/** "local_delivery" goes to a point on the map. */
export type DeliveryType = 'express' | 'local_delivery' | 'store'

export interface Invoice {
  type: 'personal' | 'company'
  header_name: string
  tax_number: string
  email: string
  remark: string
}

/** What a checkout has the server calculate, and then make an order of. */
export interface OrderRequest {
  /** The key of the last calculation; emptied before one for another address. */
  order_key: string
  member_remark: string
  discount: { coupon_id?: Id }
  /** Empty: none is needed. */
  invoice: Partial<Invoice>
  delivery: DeliveryChoice
  extend_data: { activity_type?: string } & Record<string, unknown>
  /** Lines of the cart, or goods bought without it. */
  cart_ids?: Id[]
  sku_data?: { sku_id: Id; num: Id; /** Of goods for points. */ id?: Id }[]
  /** Goods added at a special price. */
  impulse_buy_goods?: ImpulseBuyChoice[]
}
export interface DeliveryChoice {
  delivery_type: DeliveryType | ''
  take_address_id?: Id
  take_store_id?: Id
  /** When the goods are brought or picked up; empty for a local delivery at once. */
  buyer_ask_delivery_time?: string
  local_delivery_type?: 'now' | 'subscribe'
  /** Who receives the goods. */
  taker_name?: string
  taker_mobile?: string
}
export interface ImpulseBuyChoice {
  impulse_buy_goods_id: number
  sku_id: number
  num: number
}

export interface CheckoutGoods {
  goods_id: number
  sku_id: number
  goods: { goods_name: string; label_ids: string[] }
  sku_image: string
  sku_name: string
  price: string
  num: number
  /** The goods cannot go the way that the order goes. */
  not_support_delivery?: boolean
}

export interface PickupStore {
  store_id: number
  store_name: string
  store_mobile: string
  full_address: string
  trade_time: string
  /** Metres from the position that was sent along. */
  distance?: number | string
  /** When goods can be picked up. */
  time_interval: Id
  time_week: string | string[]
  trade_time_json: OpenPeriod[] | null
}

/** Of a day, in seconds since midnight. */
export interface OpenPeriod {
  start_time: Id
  end_time: Id
}
/** The times at which goods can be had. */
export interface TimePickerRules {
  /** Minutes; each open period is cut into pieces of this length. */
  time_interval: Id
  /** Weekdays, Sunday is 0; also as one text with commas. */
  time_week: string | string[]
  trade_time_json: OpenPeriod[] | null
  /** Days from today until the first that can be chosen, and how many there are. */
  advance_day?: Id
  most_day?: Id
  /** "subscribe": they are brought, else picked up. */
  type?: 'subscribe'
}

export interface LocalDeliverySettings {
  /** The member chooses the time. */
  time_is_open: boolean | number
  /** 0: every weekday. */
  time_type: Id
  time_week: string
  time_interval: Id
  delivery_time: OpenPeriod[]
  most_day: Id
  advance_day: Id
}
export const getOrderCreateLocal = () =>
  requestClient.get<LocalDeliverySettings | null>(
    'shop/order_create/local',
    {},
    { none: null, silent: true, timeout: 5000 },
  )

export interface OrderCalculation {
  order_key: string
  goods_data: Record<string, CheckoutGoods>
  basic: {
    goods_money: string
    delivery_money: string
    order_money: string
    /** "real" goods are shipped or picked up. */
    has_goods_types: string[]
  }
  delivery: {
    delivery_type: DeliveryType | ''
    delivery_type_list: Record<string, { key: DeliveryType; name: string }>
    /** Empty records where none applies. */
    take_address: Partial<MemberAddress>
    take_store: Partial<PickupStore>
  }
  discount?: { coupon?: { title?: string } }
}
export const calculateOrder = (order: OrderRequest) =>
  requestClient.get<OrderCalculation>('shop/order_create/calculate', order)

export interface OrderCoupon {
  id: number
  title: string
  price: string
  /** Yuan; 0 for none. */
  min_condition_money: string
  create_time: string
  expire_time: string
  /** Whether the order may use it, and why not. */
  is_normal: boolean
  error: string
}
export const getOrderCoupons = (order_key: string) =>
  requestClient.get<OrderCoupon[] | null>(
    'shop/order_create/coupon',
    { order_key },
    { silent: true, timeout: 10000 },
  )
export const getOrderStores = (latlng: { lat: Id; lng: Id }) =>
  requestClient.get<PickupStore[]>('shop/order_create/store', { latlng })
export const getInvoiceSettings = () =>
  requestClient.get<{ is_open: number }>(endpoints.invoiceSettings, {}, { silent: true })

/** What comes off the price of a goods item by itself. */
export interface SupplyGoodsCoupon {
  coupon_id: number
  money: string
}
export const getSupplyGoodsCoupon = (goods_id: Id) =>
  partnerClient.get<PagedData<SupplyGoodsCoupon> | null>(
    '/saas_supply_chain/getSupplyGoodsCoupon',
    { goods_id },
    { none: null, silent: true, timeout: 5000 },
  )
/** How a goods item is shipped, as HTML. */
export const getDeliveryNote = (goods_id: Id) =>
  partnerClient.get<{ text: string }[]>(
    '/saas_supply_chain/cart/getGoodsdDelivery',
    { goods_id },
    { none: [] },
  )

export interface CreatedSupplyOrder {
  order_id: number
  trade_type: string
  supply_info: { order_no: string; dcp_money: string; token_money: string }
}
/** `sow_content_member_id` is the author of the post that led to the goods. */
export const createSupplyOrder = (order: OrderRequest & { sow_content_member_id: Id }) =>
  partnerClient.post<CreatedSupplyOrder>('/saas_supply_chain/order/detail', order, {
    header: { channel: 'supply' },
  })
