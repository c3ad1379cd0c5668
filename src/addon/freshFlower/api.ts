import type { Id } from '@/api/types'
import type { CpsGoodsGroup } from '@/components/basket/basket'
import { merchantClient } from '@/request/partner'

export interface Flower {
  productId: Id
  productName: string
  discountPrice: number | string
  originalPrice: number | string
  productImage?: { url: string }
  productClassifyName: string
}
export const getFlowerGroups = () => merchantClient.get<CpsGoodsGroup[]>('/cps/flower/cate_list')
export const getFlowers = () =>
  merchantClient.get<(CpsGoodsGroup & { goods_list?: Flower[] })[]>('/cps/flower/list_with_cate')
