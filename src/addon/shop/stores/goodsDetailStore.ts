import { defineStore } from 'pinia'
import type { DeliveryWay, GoodsDetail, GoodsFacts } from '@/api/goods'

/** The goods of the detail page, and what its blocks ask the page for. */
export interface ShopGoodsDetail extends GoodsDetail<GoodsFacts & { goods_image: string[]; delivery_type_list: DeliveryWay[] }> {
  isOpenSkuBuy: boolean
  skuBuyType: '' | 'join_cart' | 'buy_now'
  isOpenSharePoster: boolean
  /** The way of delivery that the member has chosen, by its name. */
  delivery?: string
}

export const useGoodsDetailStore = defineStore('goodsDetail', {
  state: () => ({ goodsDetail: {} as Partial<ShopGoodsDetail> }),
  actions: {
    /** Writes fields over the goods, or puts a record in their place. */
    setGoodsDetail(fields: Partial<ShopGoodsDetail>, isWhole = false) {
      if (isWhole) this.goodsDetail = fields
      else Object.assign(this.goodsDetail, fields)
    },
    removeGoodsDetail() {
      this.goodsDetail = {}
    },
  },
})
