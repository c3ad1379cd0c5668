import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { findItem } from '../sandbox/seckill'
import { addresses } from '../sandbox/state/addresses'
import { orders } from '../sandbox/state/orders'
import type { SeckillSession, SeckillSku } from '@/addon/seckill/api'
import { fillShareTemplate, firstSession, percentageSold } from '@/addon/seckill/utils/sale'
import {
  currentPage,
  goBack,
  setSessionItem,
  loseResponseOnce,
  createdOrders,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  sleep,
} from './app'

const pages = '/addon/seckill/pages'
const order = (id: number) => orders.list.find(({ order_id }) => order_id === id)!
const purchase = (seckill_id: number) =>
  setSessionItem('seckill0rderCreateData', { seckill_id, num: 1, time_id: 3 })
const shop = (id: number, close_remark = '') =>
  fetch('/api/sandbox/seckill_refund', {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ id, close_remark }),
  })

// At half past twelve, the third session is running.
beforeEach(
  () =>
    void vi.useFakeTimers({
      toFake: ['Date'],
      now: new Date().setHours(12, 30),
      shouldAdvanceTime: true,
    }),
)
afterEach(() => void vi.useRealTimers().restoreAllMocks())

it.each([
  ['the last running one', [2, 2, 1], undefined, 1],
  ['the requested one', [0, 2, 1], '0', 0],
  ['the running one if the requested one is gone', [0, 2, 1], '9', 1],
  ['the next one to start if none is running', [1, 1, 1], undefined, 1],
  ['the first one if all are over', [0, 0, 0], undefined, 0],
])('selects a session at first: %s', (_, statuses, time_id, wanted) => {
  const sessions = [10, 14, 20].map(
    (hour, id) => ({ id, start_time: hour * 3600, status: statuses[id] }) as SeckillSession,
  )
  expect(firstSession(sessions, time_id)!.id).toBe(wanted)
})

it('handles a sale without stock, and missing values in a share text', () => {
  expect(percentageSold({ order_num: 3, sum_stock: 0 } as SeckillSku)).toBe('0.00')
  expect(
    fillShareTemplate('{{名}}抢{{名}}{{价}}{{别}}', { name: '名', price: '价' }, { name: '$&茶' }),
  ).toBe('$&茶抢$&茶{{别}}')
})

it('sells goods of the running session to the displayed address', async () => {
  await openApp(`${pages}/goods/list`)
  await see('本场仅剩 03:')
  await tap('08:00')
  await waitUntilGone('岚山高山云雾绿茶')
  await tap('午间场')
  await tap('岚山高山云雾绿茶')
  await tap('立即抢购')
  await see('购买数量')
  await tap('浓香')
  await see('已选：浓香')
  // After a return to the app, the variant is still selected, and its stock is up to date.
  findItem(1)!.skuList[1].order_num++
  returnToApp()
  await see('库存37')
  for (const _ of '123') await tap(document.querySelector('.van-stepper__plus')!)
  await see('每人限购2件')
  await tap('立即购买')
  await tap('文三路 100 号')
  refuseOnce('seckill/order/calculate', '该地区不配送')
  await tap('林爷爷')
  await see('该地区不配送')
  // On another phone, another address becomes the default.
  addresses.list.reverse().forEach((one, at) => (one.is_default = Number(!at)))
  await tap('提交订单')
  await see('余额支付')
  expect(createdOrders()).toMatchObject([
    {
      order_money: '79.80',
      goods: [{ sku_name: '浓香', num: 2 }],
      more: { taker_name: '岚小栖', time_id: 3 },
    },
  ])
})

it('switches to the running session after a return to the app', async () => {
  await openApp(`${pages}/goods/list`)
  await see('立即抢')
  vi.setSystemTime(new Date().setHours(17, 30))
  returnToApp()
  await see('傍晚场')
  await see('本场仅剩 02:')
  await waitUntilGone('立即抢')
})

it('refuses sold-out goods, on their page and when the order is submitted', async () => {
  await openApp(`${pages}/goods/detail?seckill_id=5`)
  expect((await see('已抢光')).closest('button')!.disabled).toBe(true)

  purchase(3)
  await openApp(`${pages}/order/payment`)
  await see('价格明细')
  findItem(3)!.skuList[0].order_num++
  await tap('提交订单')
  await see('商品已抢光')
  expect(createdOrders()).toEqual([])
})

it('opens and closes the sale by the clock, without a request', async () => {
  await openApp(`${pages}/goods/detail?seckill_id=1&time_id=4`)
  expect((await see('未开始')).closest('button')!.disabled).toBe(true)
  const server = vi.spyOn(globalThis, 'fetch')
  vi.setSystemTime(new Date().setHours(16, 0))
  expect((await see('立即抢购')).closest('button')!.disabled).toBe(false)
  vi.setSystemTime(new Date().setHours(20, 0))
  await see('已结束')
  expect(server.mock.calls.filter(([url]) => String(url).includes('seckill/goods'))).toEqual([])
})

it('does not open the sale early on a phone whose clock is fast', async () => {
  let isEarly = true
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await (await server(url, init)).json()
    if (isEarly && url.includes('seckill/goods/detail')) reply.data.seckill_time.status = 1
    return Response.json(reply)
  })
  vi.spyOn(Math, 'random').mockReturnValue(0.02)
  await openApp(`${pages}/goods/detail?seckill_id=1&time_id=3`)
  await see('未开始')
  await sleep(1500)
  await see('未开始')
  isEarly = false
  await see('立即抢购')
})

it('asks a visitor to sign in before buying', async () => {
  await openApp(`${pages}/goods/detail?seckill_id=1`, { signedIn: false })
  await tap('立即抢购')
  await waitForPage('/app/pages/auth/')
})

it('opens a free order directly', async () => {
  purchase(7)
  await openApp(`${pages}/order/payment`)
  await tap('提交订单')
  await see('查看链接')
  expect(currentPage()).toBe(`${pages}/order/detail?order_id=${createdOrders()[0].order_id}`)
})

it('creates no second order without a confirmation if the first one got no response', async () => {
  purchase(4)
  await openApp(`${pages}/order/payment`)
  loseResponseOnce('seckill/order/create')
  await tap('提交订单')
  await tap('知道了')
  await waitUntilGone('结果尚未确认')
  await tap('提交订单')
  refuseOnce('seckill/order/create', '系统繁忙')
  await tap('仍要提交')
  await see('您有一笔该商品的订单尚未支付')
  await tap('提交订单')
  await see('仍要提交')
  expect(createdOrders()).toHaveLength(1)
})

it('leads a member to the payment of their own unpaid order if that order blocks the purchase', async () => {
  const checkout = async (seckill_id: number) => {
    purchase(seckill_id)
    await openApp(`${pages}/order/payment`)
  }
  await checkout(9)
  loseResponseOnce('seckill/order/create')
  await tap('提交订单')
  await tap('知道了')
  await tap('提交订单')
  await tap('仍要提交')
  await see('您有一笔该商品的订单尚未支付')
  await checkout(3)
  await tap('提交订单')
  await see('余额支付')
  await checkout(9)
  await see('该商品每人限购1件')
  await tap('去查看')
  await waitForPage(`${pages}/order/detail?order_id=${createdOrders()[1].order_id}`)
  await see('￥329.00')
  await tap('支付')
  await see('余额支付')
})

it('finds an unpaid order by its goods, and closes it', async () => {
  await openApp(`${pages}/order/list`)
  await see('云南小粒咖啡豆')
  await type('请输入商品名称', ' 保温杯 ')
  await tap(document.querySelector('[aria-label=搜索]')!)
  await waitUntilGone('云南小粒咖啡豆')
  await tap('关闭订单')
  await see('您确定要关闭该订单吗？')
  await tap('确定')
  await vi.waitFor(() => expect(order(7201).status).toBe('-1'))
  await waitUntilGone('关闭订单')
})

it.each([
  [7202, ['前到店核销', '1/ 3(已使用/总数)', '核销券码：72028611', '1/ 2'], '申请退款'],
  [7203, ['LXDH-72038610', '有效期至永久有效'], '核销信息'],
  [7204, ['浙江省杭州市西湖区文三路 100 号 2 幢 301', '申请退款'], '实付：'],
  [7207, ['售后服务', '查看商城订单'], '申请退款'],
  [7211, ['查看退款'], '申请退款'],
  [7214, ['申请退款'], '查看退款'],
])(
  'shows the details of order %i that match its delivery and refund',
  async (id, shown, hidden) => {
    await openApp(`${pages}/order/detail?order_id=${id}`)
    for (const text of shown) await see(text)
    await waitUntilGone(hidden)
  },
)

it('redirects to the list only if the order does not exist', async () => {
  refuseOnce('seckill/order/detail', '系统繁忙')
  await openApp(`${pages}/order/detail?order_id=1`)
  await tap('重试')
  await see('暂无订单信息')
  await waitForPage(`${pages}/order/list`)
})

it('refunds an order in all steps: requested, refused, changed, paid', async () => {
  await openApp(`${pages}/order/detail?order_id=7204`)
  await tap('申请退款')
  await tap('退货退款')
  await see('扣除手续费￥ 1.50')
  await tap(
    [...document.querySelectorAll('.van-field__label')].find(
      label => label.textContent === '退款原因',
    )!,
  )
  await tap('确认')
  await type('补充描述', '还没拆封')
  await tap('提交')
  await vi.waitFor(() =>
    expect(order(7204).more).toMatchObject({ refund_status: 1, refund_type_name: '退货退款' }),
  )
  await see('查看退款')
  // Going back does not open the submitted form again.
  await goBack()
  await waitForPage(`${pages}/order/detail`)

  await shop(7204, '不必退货')
  await tap('查看退款')
  await see('不必退货')
  await tap('编辑退款信息')
  await tap('与商家协商一致')
  await tap('提交')
  await waitForPage(`${pages}/order/detail`)
  expect(order(7204).more).toMatchObject({
    refund_status: 1,
    refund_type_name: '仅退款',
    refund_reason: '不想要了',
    refund_remark: '还没拆封',
  })

  for (const _ of ['agreed', 'transferring', 'paid']) await shop(7204)
  await openApp(`${pages}/refund/detail?order_id=7204`)
  await see('退款成功')
  await see('￥327.50')
  await tap('协商记录')
  await see('商家已拒绝')
})

it('withdraws a refund from the refund list', async () => {
  await openApp(`${pages}/refund/list`)
  await see(`退款编号:${orderNumber(7211)}`)
  await tap('取消退款')
  await see('撤销之后本次申请将会关闭')
  await tap('确定')
  await waitUntilGone('待商家处理')
  expect(order(7211).more.refund_status).toBe(-1)
})
