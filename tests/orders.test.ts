import { beforeEach, expect, it, vi } from 'vitest'
import { accounts, signIn } from '../sandbox/state/members'
import { addOrder, orders, ordersOf } from '../sandbox/state/orders'
import { holdAnswer, onPage, openApp, refuseOnce, scrollToEnd, see, seeNot, tap } from './app'

const list = '/addon/shop/pages/order/list'
const detail = '/addon/saas_supply_chain/pages/payment/detail'
// The shop's own orders are tested by themselves.
beforeEach(() => {
  orders.list = orders.list.filter(
    ({ trade_type, order_id }) => trade_type === 'supply' || order_id === 5010,
  )
})
const order = (id: number) => orders.list.find(({ order_id }) => order_id === id)!

it('lists the orders of one status and takes what was received out of them', async () => {
  await openApp(`${list}?status=3`)
  await see('便携蓝牙音箱')
  await seeNot('岚山高山云雾绿茶')
  await tap('确认收货')
  await see('您确定物品已收到吗？')
  await tap('确定')
  await see('暂无订单')
  expect(order(5003).status).toBe('5')
})

it('lists every order to the end', async () => {
  for (let count = 0; count < 21; count++) addOrder(order(5003))
  await openApp(list)
  await scrollToEnd()
  await see('没有更多了')
  expect(document.querySelectorAll('article')).toHaveLength(ordersOf(accounts.members[0]).length)
})

it.each([false, true])(
  'shows in the list what was done on the order page, which was left in a hurry: %s',
  async isHurried => {
    await openApp(`${list}?status=1`)
    await tap('岚山高山云雾绿茶 250g')
    await onPage(`${detail}?order_id=5001`)
    await tap('关闭订单')
    const release = isHurried ? holdAnswer('order/close') : undefined
    await tap('确定')
    if (release) await seeNot('您确定要关闭该订单吗')
    else {
      await see('已关闭')
      await seeNot('去支付')
    }
    history.back()
    await onPage(`${list}?status=1`)
    release?.()
    await see('暂无订单')
    expect(order(5001).status).toBe('-1')
  },
)

it('offers the pay ways of the zone that an order belongs to', async () => {
  await openApp(`${list}?status=1`)
  await tap('支付')
  await see('确认付款')
  await see('余额支付')
})

it('lets the member pay for goods that have left the shelf meanwhile', async () => {
  refuseOnce('shop/goods/detail', '商品已下架')
  await openApp(`${list}?status=1`)
  await tap('支付')
  await see('余额支付')
  await seeNot('商品已下架')
})

it.each([
  ['积分兑换', '实付款： 300积分', '0.00'],
  ['积分兑换', '实付款： 300积分+5.00元', '5.00'],
  ['新人体验装洗衣液', '第1件，￥0.01/件；第2~3件，￥0.01/件', '0.00'],
])('tells what %s cost: %s', async (goods, text, money) => {
  order(5010).order_money = money
  await openApp(`${list}?status=5`)
  await see(goods)
  await see(text)
})

it('signs in with the token of a link, before anything is asked for', async () => {
  const token = signIn(accounts.members[0])
  await openApp(`${detail}?orderNo=LX20265003&is_yongjin=1&token=${token}`, { signedIn: false })
  await tap('确定')
  await see('LX20265003')
  await seeNot('查看物流')
  await tap('确认收货')
  await tap('确定')
  await see('已完成')
  expect(localStorage.getItem('app:wapToken')).toBe(JSON.stringify(token))
})

it.each([
  ['?order_id=5900', '订单不存在'],
  ['?orderNo=LX1', '订单不存在'],
  ['', '暂无订单信息'],
])('ends the loading where there is no order: %s', async (query, text) => {
  await openApp(detail + query)
  await see(text)
  expect(document.querySelector('[aria-label=加载中]')).toBeNull()
})

it('tracks every parcel, whether the status comes as text or as a number', async () => {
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
  await seeNot('快件正在派送')
})

it('completes an order once each of its suppliers has been confirmed', async () => {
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
