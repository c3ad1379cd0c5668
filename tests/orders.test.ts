import { beforeEach, expect, it, vi } from 'vitest'
import { accounts, signIn } from '../sandbox/state/members'
import { addOrder, orders, ordersOf } from '../sandbox/state/orders'
import {
  waitForPage,
  openApp,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  delayRequest,
} from './app'

const list = '/addon/shop/pages/order/list'
const detail = '/addon/saas_supply_chain/pages/payment/detail'
// Keep only supply orders and one exchange: the shop's other orders have tests of their own.
beforeEach(() => {
  orders.list = orders.list.filter(
    ({ trade_type, order_id }) => trade_type === 'supply' || order_id === 5010,
  )
})
const order = (id: number) => orders.list.find(({ order_id }) => order_id === id)!

it('lists the orders of one status, and removes one when its receipt is confirmed', async () => {
  await openApp(`${list}?status=3`)
  await see('便携蓝牙音箱')
  await waitUntilGone('岚山高山云雾绿茶')
  await tap('确认收货')
  await see('您确定物品已收到吗？')
  await tap('确定')
  await see('暂无订单')
  expect(order(5003).status).toBe('5')
})

it('loads the order list up to its end', async () => {
  for (let count = 0; count < 21; count++) addOrder(order(5003))
  await openApp(list)
  await scrollToEnd()
  await see('没有更多了')
  expect(document.querySelectorAll('article')).toHaveLength(ordersOf(accounts.members[0]).length)
})

it.each([false, true])(
  'removes an order from the list after it was closed on its own page (left before the response: %s)',
  async isHurried => {
    await openApp(`${list}?status=1`)
    await tap('岚山高山云雾绿茶 250g')
    await waitForPage(`${detail}?order_id=5001`)
    await tap('关闭订单')
    const release = isHurried ? delayRequest('order/close') : undefined
    await tap('确定')
    if (release) await waitUntilGone('您确定要关闭该订单吗')
    else {
      await see('已关闭')
      await waitUntilGone('去支付')
    }
    history.back()
    await waitForPage(`${list}?status=1`)
    release?.()
    await see('暂无订单')
    expect(order(5001).status).toBe('-1')
  },
)

it("offers the payment methods of the order's sales zone", async () => {
  await openApp(`${list}?status=1`)
  await tap('支付')
  await see('确认付款')
  await see('余额支付')
})

it('lets the member pay for goods that have been taken off sale since', async () => {
  refuseOnce('shop/goods/detail', '商品已下架')
  await openApp(`${list}?status=1`)
  await tap('支付')
  await see('余额支付')
  await waitUntilGone('商品已下架')
})

it.each([
  ['积分兑换', '实付款： 300积分', '0.00'],
  ['积分兑换', '实付款： 300积分+5.00元', '5.00'],
  ['新人体验装洗衣液', '第1件，￥0.01/件；第2~3件，￥0.01/件', '0.00'],
])('shows the price paid for %s: %s', async (goods, text, money) => {
  order(5010).order_money = money
  await openApp(`${list}?status=5`)
  await see(goods)
  await see(text)
})

it("signs in with a link's token before sending any other request", async () => {
  const token = signIn(accounts.members[0])
  await openApp(`${detail}?orderNo=LX20265003&is_yongjin=1&token=${token}`, { signedIn: false })
  await tap('确定')
  await see('LX20265003')
  await waitUntilGone('查看物流')
  await tap('确认收货')
  await tap('确定')
  await see('已完成')
  expect(localStorage.getItem('app:wapToken')).toBe(JSON.stringify(token))
})

it.each([
  ['?order_id=5900', '订单不存在'],
  ['?orderNo=LX1', '订单不存在'],
  ['', '暂无订单信息'],
])('stops loading if there is no order: %s', async (query, text) => {
  await openApp(detail + query)
  await see(text)
  expect(document.querySelector('[aria-label=加载中]')).toBeNull()
})

it('tracks every parcel, whether its status is a string or a number', async () => {
  const answer = fetch
  vi.stubGlobal(
    'fetch',
    async (...request: Parameters<typeof fetch>) =>
      new Response(
        (await (await answer(...request)).text()).replaceAll('"status":"3"', '"status":3'),
      ),
  )
  await openApp(`${detail}?order_id=5003`)
  await see('确认收货')
  await tap('查看物流')
  await see('快件正在派送')
  await tap('包裹2')
  await see('无需物流～～')
  await waitUntilGone('快件正在派送')
})

it('completes an order after the receipt is confirmed for each supplier', async () => {
  order(5002).status = '3'
  await openApp(`${detail}?order_id=5002`)
  const button = () =>
    see('确认收货').then(() => document.querySelectorAll('section section .van-button'))
  await tap((await button())[0])
  await tap('确定')
  await vi.waitFor(async () => expect(await button()).toHaveLength(1))
  expect(order(5002).status).toBe('3')
  await tap((await button())[0])
  await tap('确定')
  await see('已完成')
})
