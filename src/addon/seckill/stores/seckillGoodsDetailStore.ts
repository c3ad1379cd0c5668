import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'
import type { SeckillGoodsDetail } from '../api'

/** The goods of the detail page, and what its blocks ask the page for. */
export interface ShownSeckillGoods
  extends Omit<SeckillGoodsDetail, 'diy_detail_info'>, GoodsRequests {
  /** As the page's query has them; the chosen variant is `defaultSku`. */
  time_id: string
  sku_id: string
  type: 'seckill'
  /** Whole addresses. */
  image: string[]
  /** While the page is on top. */
  barragePlay: boolean
}

export const useSeckillGoodsDetailStore = defineGoodsStore<ShownSeckillGoods>('seckillGoodsDetail')
