import type { GoodsBrand, GoodsLabel } from '@/api/goods'
import type { PageQuery } from '@/api/types'
import { endpoints } from '@/config/endpoints'
import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** Goods item in the points mall. */
export interface ExchangeGoodsItem {
  id: number
  names: string
  sub_title: string
  goods_cover_thumb_mid: string
  goods_brand?: GoodsBrand
  goods_label?: GoodsLabel[]
  total_exchange_num: number
  point: number
  /** Yuan to pay in addition to the points. */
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

/** Points mall item with all its details, including the variant that the member receives. */
export interface ExchangeGoods extends ExchangeGoodsItem {
  sku_id: number
  sku_name: string
  stock: number
  /** Image paths, separated by commas. */
  goods_image: string
  /** HTML. */
  goods_desc: string
}
export const getExchangeGoods = (id: string) =>
  requestClient.get<ExchangeGoods>(endpoints.exchangeGoods, { id })
