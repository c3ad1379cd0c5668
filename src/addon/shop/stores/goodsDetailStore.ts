import type { DeliveryWay, GoodsDetail, GoodsFacts } from '@/api/goods'
import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'

/**
 * Goods shown on the detail page. The blocks of the page set the `GoodsRequests` fields to make the
 * page open a sheet.
 */
export interface ShopGoodsDetail
  extends
    GoodsDetail<GoodsFacts & { goods_image: string[]; delivery_type_list: DeliveryWay[] }>,
    GoodsRequests {
  /** Name of the delivery method that the member has chosen. */
  delivery?: string
}

export const useGoodsDetailStore = defineGoodsStore<ShopGoodsDetail>('goodsDetail')
