import { partnerClient } from '@/request/partner'

export interface HomeServiceSpec {
  goodsAttributeId: number | string
  specDesc: string
  salePrice: number | string
  marketPrice: number | string
}
export interface HomeServiceGoods {
  /** The id to book with. */
  goodsBid: number | string
  goodsName: string
  goodsDesc: string
  details: {
    /** The id to open the service with. */
    id: number | string
    iconUrl: string
    /** The first one gives a card its prices. */
    goodsAttributeVOList: HomeServiceSpec[] | null
  }
}
interface GoodsQuery {
  page: number
  size: number
  longitude: string
  latitude: string
  category_id: number | string
  goods_name: string
}
export const getHousekeepingGoodsPage = (query: GoodsQuery) =>
  partnerClient.get<{ records: HomeServiceGoods[]; total: number }>('/cps/housekeeping/get_base_goods_page', query)
