import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'
import type { SeckillGoodsDetail } from '../api'

/**
 * Goods shown on the detail page. The blocks of the page set the `GoodsRequests` fields to make the
 * page open a sheet.
 */
export interface ShownSeckillGoods
  extends Omit<SeckillGoodsDetail, 'diy_detail_info'>, GoodsRequests {
  /** ID of the flash-sale session, from the page's query. */
  time_id: string
  /** Variant ID from the page's query. The member may since have selected another variant. */
  sku_id: string
  type: 'seckill'
  /** Full image URLs. */
  image: string[]
  /** Whether the scrolling messages are played. They stop while another page is on top. */
  barragePlay: boolean
}

export const useSeckillGoodsDetailStore = defineGoodsStore<ShownSeckillGoods>('seckillGoodsDetail')
