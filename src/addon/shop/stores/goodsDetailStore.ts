import type { DeliveryWay, GoodsDetail, GoodsFacts } from '@/api/goods'
import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'

/**
 * Goods shown on the detail page. A block of the page opens the purchase sheet or the share poster
 * by setting a field of `GoodsRequests`.
 */
export interface ShopGoodsDetail
  extends
    GoodsDetail<GoodsFacts & { goods_image: string[]; delivery_type_list: DeliveryWay[] }>,
    GoodsRequests {
  /** Name of the delivery method that the member has chosen. */
  delivery?: string
}

export const useGoodsDetailStore = defineGoodsStore<ShopGoodsDetail>('goodsDetail')
