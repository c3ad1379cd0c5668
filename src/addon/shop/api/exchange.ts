import type { GoodsBrand, GoodsLabel } from '@/api/goods'
import type { PageQuery } from '@/api/types'
import { endpoints } from '@/config/endpoints'
import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** Goods of the points mall. */
export interface ExchangeGoodsItem {
  id: number
  names: string
  sub_title: string
  goods_cover_thumb_mid: string
  goods_brand?: GoodsBrand
  goods_label?: GoodsLabel[]
  total_exchange_num: number
  point: number
  /** Yuan on top of the points. */
  price: string | number
}
export interface ExchangeQuery extends PageQuery {
  goods_category: string
  names: string
  coupon_id: string
  order: string
  sort: string
}
export const getExchangeGoodsList = (query: Partial<ExchangeQuery>, options?: RequestOptions) =>
  requestClient.get<PagedData<ExchangeGoodsItem>>('shop/exchange', query, options)

/** One of them whole, and the goods item that it brings. */
export interface ExchangeGoods extends ExchangeGoodsItem {
  sku_id: number
  sku_name: string
  stock: number
  /** Paths joined by ",". */
  goods_image: string
  /** HTML. */
  goods_desc: string
}
export const getExchangeGoods = (id: string) =>
  requestClient.get<ExchangeGoods>(endpoints.exchangeGoods, { id })
