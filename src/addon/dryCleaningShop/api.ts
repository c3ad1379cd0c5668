import type { Id } from '@/api/types'
import type { BasketGoods, CpsGoodsGroup } from '@/components/basket/basket'
import { partnerClient } from '@/request/partner'

export const getLaundryGroups = () =>
  partnerClient.get<CpsGoodsGroup[]>('/cps/dry_cleaning/cate_list')
export const getLaundry = (cate_id: Id) =>
  partnerClient.get<Omit<BasketGoods, 'image'>[]>('/cps/dry_cleaning/list', { cate_id })
