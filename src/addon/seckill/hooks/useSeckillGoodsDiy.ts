import { watch } from 'vue'
import { useCountdown } from '@/hooks/useCountdown'
import { useGoodsPage } from '@/hooks/useGoodsPage'
import { useIsActivePage } from '@/hooks/useIsActivePage'
import { serverClockOffset } from '@/platform/http'
import { onHide, usePage } from '@/platform/page'
import { noRequests } from '@/stores/goodsDetail'
import { resolveImageUrl } from '@/utils/address'
import { getSeckillGoodsDetail, type SeckillSession } from '../api'
import {
  useSeckillGoodsDetailStore,
  type ShownSeckillGoods,
} from '../stores/seckillGoodsDetailStore'
import { home } from '../utils/order'
import { isRunning, saleButtons, secondsOfDay } from '../utils/sale'

/**
 * Updates the status of a session when it starts and ends by the local clock, so that not all
 * waiting members request it in the same second. If the clock is fast, the server's status wins: an
 * open session stays open, and one that has not started is requested again after a random delay.
 */
function followSession(
  current: () => SeckillSession | undefined,
  ask: () => Promise<SeckillSession | undefined>,
) {
  const { start, stop } = useCountdown(() => {
    const session = current()!
    session.status = isRunning(session) ? 0 : 2
    session.status_name = saleButtons[session.status]!.label
  })
  const isStillHere = useIsActivePage()
  async function askLater(session: SeckillSession) {
    // If the member has left the page, it reloads on return.
    if (!(await isStillHere(Math.random() * 30_000)) || session !== current()) return
    const fresh = await ask().catch(() => undefined)
    follow(Object.assign(session, fresh))
  }
  function follow(session = current()) {
    stop()
    if (!session) return
    const now = secondsOfDay()
    const { status, start_time, end_time } = session
    if (Number(status) === 1 && now >= start_time) askLater(session)
    else if ([1, 2].includes(Number(status)) && now < end_time)
      start((Number(status) === 1 ? start_time : end_time) - now)
  }
  watch([current, () => current()?.status, serverClockOffset], () => follow(), { immediate: true })
}

export function useSeckillGoodsDiy() {
  const page = usePage()
  const { time_id = '', sku_id = '', seckill_id = '' } = page.query
  const goodsParameter = { time_id, sku_id, seckill_id }
  const goodsPage = useGoodsPage<ShownSeckillGoods>(useSeckillGoodsDetailStore(), {
    name: 'DIY_SECKILL_GOODS_DETAIL',
    blocks: 'SeckillGoodsDetail',
    home: home.url,
    async load() {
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
  followSession(
    () => goodsPage.detail.value?.seckill_time,
    async () => (await getSeckillGoodsDetail(goodsParameter, { silent: true })).data?.seckill_time,
  )
  onHide(() => {
    if (goodsPage.detail.value) goodsPage.detail.value.barragePlay = false
  })
  return goodsPage
}
