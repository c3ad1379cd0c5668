import { watch } from 'vue'
import { useCountdown } from '@/hooks/useCountdown'
import { useGoodsPage } from '@/hooks/useGoodsPage'
import { onHide, usePage } from '@/platform/page'
import { noRequests } from '@/stores/goodsDetail'
import { resolveImageUrl } from '@/utils/address'
import { getSeckillGoodsDetail, type SeckillSession } from '../api'
import { useSeckillGoodsDetailStore, type ShownSeckillGoods } from '../stores/seckillGoodsDetailStore'
import { home } from '../utils/order'
import { isRunning, saleButtons, secondsOfDay } from '../utils/sale'

/** A session begins and ends by the clock: all who wait would ask the server in the same second. */
function followSession(current: () => SeckillSession | undefined) {
  const { start, stop } = useCountdown(() => {
    const session = current()!
    session.status = isRunning(session) ? 0 : 2
    session.status_name = saleButtons[session.status]!.label
  })
  watch(
    () => current()?.status,
    status => {
      stop()
      const now = secondsOfDay()
      const { start_time, end_time } = current() ?? { start_time: 0, end_time: 0 }
      // A clock that is fast closes nothing that the server calls open.
      if ([1, 2].includes(Number(status)) && now < end_time) start(Math.max(0, (Number(status) === 1 ? start_time : end_time) - now))
    },
    { immediate: true },
  )
}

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
  followSession(() => goodsPage.detail.value?.seckill_time)
  onHide(() => {
    if (goodsPage.detail.value) goodsPage.detail.value.barragePlay = false
  })
  return goodsPage
}
