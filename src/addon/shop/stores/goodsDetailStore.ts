import type { DeliveryWay, GoodsDetail, GoodsFacts } from '@/api/goods'
import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'

/** The goods of the detail page, and what its blocks ask the page for. */
export interface ShopGoodsDetail
  extends
    GoodsDetail<GoodsFacts & { goods_image: string[]; delivery_type_list: DeliveryWay[] }>,
    GoodsRequests {
  /** The way of delivery that the member has chosen, by its name. */
  delivery?: string
}

export const useGoodsDetailStore = defineGoodsStore<ShopGoodsDetail>('goodsDetail')
