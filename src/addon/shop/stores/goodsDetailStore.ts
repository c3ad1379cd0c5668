import type { DeliveryWay, GoodsDetail, GoodsFacts } from '@/api/goods'
import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'

/** Goods of the detail page, and the requests that its blocks send to the page. */
export interface ShopGoodsDetail
  extends
    GoodsDetail<GoodsFacts & { goods_image: string[]; delivery_type_list: DeliveryWay[] }>,
    GoodsRequests {
  /** Name of the delivery method that the member has chosen. */
  delivery?: string
}

export const useGoodsDetailStore = defineGoodsStore<ShopGoodsDetail>('goodsDetail')
