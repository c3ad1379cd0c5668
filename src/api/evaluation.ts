import type { PageQuery } from './types'
import { endpoints } from '@/config/endpoints'
import { requestClient, type PagedData } from '@/request/client'
import type { GoodsEvaluation } from './goods'
import type { OrderGoods } from './order'

/** What a member says of a goods item. */
export interface EvaluationEntry {
  order_id: number | string
  order_goods_id: number
  goods_id: number
  content: string
  images: string[]
  /** 1 to 5 stars. */
  scores: number
  /** "1" hides the member's name, "2" shows it. */
  is_anonymous: '1' | '2'
}
export const addOrderEvaluate = (evaluate_array: EvaluationEntry[]) =>
  requestClient.post(endpoints.orderEvaluations, { evaluate_array })

export interface OrderEvaluation extends Pick<
  GoodsEvaluation,
  'scores' | 'content' | 'image_mid' | 'images' | 'explain_first'
> {
  goods_id: number
  /** Null once it was deleted. */
  order_goods:
    | (Pick<OrderGoods, 'goods_name' | 'sku_name' | 'price' | 'num' | 'extend'> & {
        goods_image_thumb_mid: string
      })
    | null
}
export const getOrderEvaluate = (order_id: number | string) =>
  requestClient.get<OrderEvaluation[]>(`${endpoints.orderEvaluations}/${order_id}`)

/** Without `scores` those of every rating. */
export const getGoodsEvaluateList = (query: PageQuery & { goods_id: string; scores: number[] }) =>
  requestClient.get<PagedData<GoodsEvaluation>>(endpoints.goodsEvaluations, query)
