import type { CheckoutGoods, OrderCalculation, OrderRequest } from '@/api/checkout'
import type { ManjianRule } from '@/api/cart'
import type { FilledForm } from '@/api/diyForm'
import { requestClient } from '@/request/client'

interface CreatedOrder {
  order_id: number
  trade_type: string
}

export interface ShopCheckoutGoods extends CheckoutGoods {
  goods: CheckoutGoods['goods'] & { unit: string; form_id?: number | '' }
  /** Promotion with money off from a minimum amount (满减). Empty if none applies to these goods. */
  manjian_info?: { condition_type?: string; rule?: ManjianRule; manjian_name?: string }
  /** 1: the first piece costs `newcomer_price`, further ones the normal price. */
  is_newcomer?: number
  newcomer_price?: string
  /** 1: an add-on that was offered at the checkout. */
  is_impulse_buy?: number
}
export interface ShopOrderCalculation extends OrderCalculation {
  goods_data: Record<string, ShopCheckoutGoods>
  gift_goods?: Record<
    string,
    Pick<CheckoutGoods, 'sku_id' | 'sku_image' | 'sku_name' | 'num'> & {
      goods: { goods_name: string }
    }
  >
  basic: OrderCalculation['basic'] & { coupon_money: string; manjian_discount_money: string }
  /** ID of a form that the member must fill in for the whole order. */
  form_id?: number | ''
}
export const calculateShopOrder = (order: OrderRequest) =>
  requestClient.get<ShopOrderCalculation>('shop/order_create/calculate', order)

/** Completed forms: one for the whole order, and one per goods item, keyed by `sku_id`. */
export interface OrderForms {
  form_id?: number | string
  order: Partial<FilledForm>
  goods: Record<string, FilledForm>
}
export const createShopOrder = (order: OrderRequest & { form_data: OrderForms }) =>
  requestClient.post<CreatedOrder>('shop/order_create/create', order)

// ---- add-ons ----

export interface ImpulseBuyConfig {
  type: 'text' | 'image'
  title: string
  title_image: string
  sub_title: string
  /** HTML. */
  rule: string
}
export const getImpulseBuyConfig = () =>
  requestClient.get<Partial<ImpulseBuyConfig>>('shop_impulse_buy/config', {}, { silent: true })

/** Goods that can be added to an order at a special price. */
export interface ImpulseBuyItem {
  impulse_buy_goods_id: number
  goods_id: number
  sku_id: number
  stock: number
  impulse_buy_price: string
  /** Maximum quantity at the special price; 0: unlimited. */
  limit_buy: number
  member_price: string
  goods: { goods_cover: string; goods_name: string; member_discount: string | number }
  /** Missing if the variant no longer exists. */
  sku?: { sku_name: string; stock: number; price: string; member_price: string }
}
/** Loads add-ons for the checkout. `is_change` 1: different add-ons than before. */
export const getImpulseBuyList = (query: {
  is_change: 0 | 1
  order_key: string
  delivery_type: string
  buy_sku_id: number[]
}) =>
  requestClient.get<{ list: ImpulseBuyItem[]; is_show_change: boolean }>(
    'shop_impulse_buy/list',
    query,
    { silent: true },
  )

export interface ImpulseBuyDetail {
  impulse_buy_price: string
  goods: { goods_name: string; goods_image_thumb_big: string[]; unit: string; goods_desc: string }
  sku: { sku_name: string; stock: number }
}
export const getImpulseBuyDetail = (impulse_buy_goods_id: number) =>
  requestClient.get<ImpulseBuyDetail>(`shop_impulse_buy/detail/${impulse_buy_goods_id}`, {
    impulse_buy_goods_id,
  })

// ---- orders paid with points ----

export interface ExchangeCalculation extends OrderCalculation {
  goods_data: Record<string, CheckoutGoods & { exchange_info: { point: number | string } }>
  basic: OrderCalculation['basic'] & { point_sum: number | string; discount_money: string }
}
export const calculateExchangeOrder = (order: OrderRequest) =>
  requestClient.get<ExchangeCalculation>('shop/exchange_order/calculate', order)
export const createExchangeOrder = (order: OrderRequest) =>
  requestClient.post<CreatedOrder>('shop/exchange_order/create', order)
