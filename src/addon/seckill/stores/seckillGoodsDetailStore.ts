import { defineGoodsStore, type GoodsRequests } from '@/stores/goodsDetail'
import type { SeckillGoodsDetail } from '../api'

/** Goods on the detail page. With the `GoodsRequests`, its blocks make the page open a sheet. */
export interface ShownSeckillGoods
  extends Omit<SeckillGoodsDetail, 'diy_detail_info'>, GoodsRequests {
  /** `time_id` and `sku_id` come from the page's query; the selected variant is `defaultSku`. */
  time_id: string
  sku_id: string
  type: 'seckill'
  /** Full image addresses. */
  image: string[]
  /** Whether the scrolling messages are played. They stop while another page covers this page. */
  barragePlay: boolean
}

export const useSeckillGoodsDetailStore = defineGoodsStore<ShownSeckillGoods>('seckillGoodsDetail')
