import type { SupplyGoods } from '@/api/goods'
import type { Flag, Id, PageQuery } from '@/api/types'
import type { PagedData } from '@/request/client'
import { merchantClient } from '@/request/partner'

interface Factory {
  /** The logo. */
  image: string
  name: string
  /** In 万㎡ (10,000 m²). */
  area: string | number
  /** Main products. */
  goods_category: string
}
export interface FactorySummary extends Factory {
  id: Id
  member_id: Id
  city_name: string
  business_duration: string
  hot_goods_list?: { goods_id: Id; goods_image: string; goods_cover: string }[]
}
export const getFactoryList = (query: { page: number; size: number; name?: string }) =>
  merchantClient.get<PagedData<FactorySummary>>('/saas_supply_chain/factory/list', query)

/** Data of the business licence. */
export interface FactoryMerchant {
  business_name?: string
  businessCode?: string
  authAgent?: string
  businessBegin?: string
  businessEnd?: string
  /** "1": the licence has no expiry date. */
  businessLimit?: string
  businessContent?: string
  businessAddress?: string
  business_establish_date?: string
  idName?: string
  businessPic?: string
}
export interface FactoryInfo extends Factory {
  /** HTML. */
  desc: string
  merchant?: FactoryMerchant
}
export const getFactoryInfo = (id: Id) =>
  merchantClient.get<FactoryInfo>('/saas_supply_chain/factory/info', { id })

export type FactoryGoods = SupplyGoods & { goodsSupply?: { is_hot: Flag } }
export const getFactoryGoods = (
  query: PageQuery & { member_id: Id; order: '' | 'price'; sort: 'asc' | 'desc' },
) =>
  merchantClient.get<PagedData<FactoryGoods>>('/saas_supply_chain/getpages', {
    ...query,
    price_type: 'supply_company',
  })
