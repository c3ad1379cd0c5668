import { useGoodsPage } from '@/hooks/useGoodsPage'
import { onHide, usePage } from '@/platform/page'
import { noRequests } from '@/stores/goodsDetail'
import { resolveImageUrl } from '@/utils/address'
import { getSeckillGoodsDetail } from '../api'
import { useSeckillGoodsDetailStore, type ShownSeckillGoods } from '../stores/seckillGoodsDetailStore'
import { home } from '../utils/order'

export function useSeckillGoodsDiy() {
  const page = usePage()
  const goodsPage = useGoodsPage<ShownSeckillGoods>(useSeckillGoodsDetailStore(), {
    name: 'DIY_SECKILL_GOODS_DETAIL',
    blocks: 'SeckillGoodsDetail',
    home: home.url,
    async load() {
      const { time_id = '', sku_id = '', seckill_id = '' } = page.query
      const goodsParameter = { time_id, sku_id, seckill_id }
      const { data } = await getSeckillGoodsDetail(goodsParameter)
      if (!data?.defaultSku) return
      const detail: ShownSeckillGoods = {
        ...data,
        ...noRequests,
        ...goodsParameter,
        seckill_id: seckill_id || data.seckill_id,
        goods: data.goods ?? {},
        skuList: data.skuList ?? [data.defaultSku],
        type: 'seckill',
        image: (data.goods_image_thumb_big ?? []).map(resolveImageUrl),
        barragePlay: true,
      }
      return { detail, design: data.diy_detail_info, goodsParameter }
    },
  })
  onHide(() => {
    if (goodsPage.detail.value) goodsPage.detail.value.barragePlay = false
  })
  return goodsPage
}
