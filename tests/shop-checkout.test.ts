import { beforeEach, expect, it, vi } from 'vitest'
import { formRecords } from '../sandbox/app/diy'
import { localDelivery } from '../sandbox/state/checkout'
import { accounts } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import {
  setSessionItem,
  setLocalItem,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  delayRequest,
} from './app'

const checkout = '/addon/shop/pages/order/payment'
const exchange = '/addon/shop/pages/point/payment'
const orderPage = '/addon/shop/pages/order/detail'
const newest = () => orders.list[0]
let before: number
beforeEach(() => (before = orders.list.length))
const isNew = () => vi.waitFor(() => expect(orders.list).toHaveLength(before + 1))
const button = (text: string) =>
  [...document.querySelectorAll('button')].filter(one => one.textContent!.includes(text)).at(-1)!

/** Collects the URLs of all following requests to this path. */
function watchCalls(path: string) {
  const calls: string[] = []
  const server = fetch
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (url.includes(path)) calls.push(decodeURIComponent(url))
    return server(url, init)
  })
  return calls
}

it('orders a pickup at the nearest store, with a time, an add-on item and a completed form, and pays', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1200, num: 1 }] })
  setSessionItem('distributionType', '门店自提')
  await openApp(checkout)
  await see('岚栖优选·文三路店')
  await see('刻字内容')
  for (const [place, text, message] of [
    [0, '', '请输入姓名'],
    [0, '林小栖', '请选择自提时间'],
    [1, '12800138000', '请输入正确的手机号'],
    [1, '13700137000', '请选择自提时间'],
  ] as const) {
    const field = document.querySelectorAll<HTMLInputElement>('input[placeholder=请输入]')[place]
    field.value = text
    field.dispatchEvent(new Event('input'))
    await vi.waitFor(() => expect(button('提交订单').disabled).toBe(false))
    await tap('提交订单')
    await see(message)
  }
  await tap('选择提货时间')
  await see('请选择自提时间')
  await tap([...document.querySelectorAll('.van-popup ul button')][1])
  await tap('10:00-11:00')

  // Two quick taps trigger one price calculation, and the order cannot be submitted until the price
  // is calculated.
  const calls = watchCalls('order_create/calculate')
  await tap('一键购买')
  await tap(await vi.waitFor(() => document.querySelector('.van-stepper__plus')!))
  await vi.waitFor(() => expect(button('提交订单').disabled).toBe(true))
  await vi.waitFor(() => expect(button('提交订单').disabled).toBe(false))
  expect(calls).toHaveLength(1)
  expect(calls[0]).toContain('is_need_recalculate=1')

  await tap('提交订单')
  await see('请输入刻字内容')
  expect(orders.list).toHaveLength(before)
  await type('最多八个字', '平安')
  await tap('提交订单')
  await tap('确认支付')
  await see('支付成功')
  expect(newest()).toMatchObject({
    status: '2',
    more: {
      delivery_type: 'store',
      store: { store_id: 1 },
      taker_name: '林小栖',
      taker_mobile: '13700137000',
      buyer_ask_delivery_time: expect.stringMatching(/^\d{4}-\d\d-\d\d 10:00-11:00$/),
    },
  })
  expect(newest().goods.map(({ sku_id, num }) => [sku_id, num])).toEqual([
    [1200, 1],
    [1450, 2],
  ])
  expect(formRecords.list.at(-1)).toMatchObject({
    record_id: newest().goods[0].form_record_id,
    recordsFieldList: [{ field_value: '"平安"' }],
  })
})

it('keeps the store that the member selected if the default one loads later', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, num: 1 }] })
  setSessionItem('distributionType', '门店自提')
  const server = fetch
  const release = delayRequest('order_create/store')
  const calls = watchCalls('order_create/store')
  await openApp(checkout)
  await vi.waitFor(() => expect(calls).toHaveLength(1), 3000)
  vi.stubGlobal('fetch', server)
  await tap('请选择自提点')
  await tap('城西银泰店')
  release()
  await sleep(50)
  await tap('确认')
  await see('联系电话：0571-88005678')
})

it('preselects the first store even if the list loads under another delivery method, but not after the member deselected it', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, num: 1 }] })
  setSessionItem('distributionType', '门店自提')
  setLocalItem('location_address', { latitude: 30, longitude: 120 })
  const release = delayRequest('order_create/store')
  await openApp(checkout)
  await see('请选择自提点')
  await tap('物流配送')
  await see('文三路 100 号 2 幢 301')
  release()
  await sleep(50)
  await tap('门店自提')
  await tap('联系电话：0571-88001234')
  await tap('0571-88001234')
  await tap('确认')
  await sleep(200)
  await see('请选择自提点')
})

it('submits no order while a required form field has failed to load', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1200, num: 1 }] })
  vi.doMock('@/app/components/diy/form-input/index.vue', () =>
    Promise.reject(new TypeError('Failed to fetch')),
  )
  await openApp(checkout)
  await see('加载失败，点击重试')
  await vi.waitFor(() => expect(button('提交订单').disabled).toBe(false))
  await tap('提交订单')
  await see('表单还未加载，请稍后再试')
  expect(orders.list).toHaveLength(before)
  vi.doUnmock('@/app/components/diy/form-input/index.vue')
})

it('delivers at a booked time if immediate delivery is impossible, and resets the time with the delivery method', async () => {
  localDelivery.advance_day = 1
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, num: 1 }] })
  // The delivery hours fail to load, which only matters for local delivery.
  refuseOnce('order_create/local', '系统异常', 500)
  await openApp(checkout)
  await tap('同城配送')
  await see('￥6.00')
  await tap('提交订单')
  await see('当前时间不支持配送')
  const book = async () => {
    await tap('选择时间')
    await tap('14:00-15:00')
    await see('预约配送')
  }
  await book()
  await tap('物流配送')
  await waitUntilGone('￥6.00')
  await tap('同城配送')
  await see('￥6.00')
  await book()
  await tap('提交订单')
  await isNew()
  expect(newest().more).toMatchObject({
    delivery_type: 'local_delivery',
    buyer_ask_delivery_time: expect.stringContaining('14:00'),
  })
})

it('removes an add-on item that the server refuses, and all selected add-on items when other offers are shown', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, num: 1 }] })
  await openApp(checkout)
  await see('54.00')
  refuseOnce('is_need_recalculate', '换购商品已抢光')
  await tap('一键购买')
  await see('换购商品已抢光')
  await vi.waitFor(() => expect(document.querySelector('.van-stepper')).toBeNull())
  await see('54.00')
  await tap('一键购买')
  await see('77.33')
  await tap('换一换')
  await see('54.00')
  await tap(document.querySelector('[aria-label=活动说明]')!)
  await see('我知道了')
  history.back()
  await waitUntilGone('我知道了')
  await tap('提交订单')
  await isNew()
  expect(newest().goods).toHaveLength(1)
})

it('creates only one order after a lost response, even if the member returned to the app meanwhile', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1200, num: 1 }] })
  await openApp(checkout)
  await type('最多八个字', '平安')
  await vi.waitFor(() => expect(button('提交订单').disabled).toBe(false))
  const server = fetch
  let isLost = false
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await server(url, init)
    if (isLost || !url.includes('order_create/create')) return reply
    isLost = true
    throw new TypeError('offline')
  })
  await tap('提交订单')
  await tap('知道了')
  await vi.waitFor(() => expect(button('提交订单').disabled).toBe(false))
  await type('最多八个字', '')
  await tap('提交订单')
  await see('请输入刻字内容')
  await type('最多八个字', '平安')
  const { emit, topPage } = await import('@/platform/pages')
  emit(topPage()!, 'show')
  await tap('提交订单')
  await tap('取消')
  await waitUntilGone('仍要提交')
  await tap('提交订单')
  await tap('仍要提交')
  await see('确认支付')
  expect(orders.list).toHaveLength(before + 1)
})

it.each([
  { what: 'points alone', id: 3, cost: '390积分', left: 870 },
  { what: 'points and money', id: 2, cost: '300积分+38.00元', left: 960 },
])('exchanges goods for $what', async ({ id, cost, left }) => {
  setSessionItem('orderCreateData', { sku_data: [{ id, num: 1 }] })
  await openApp(exchange)
  await see(`合计：${cost}`)
  await tap('提交订单')
  if (cost.includes('元')) {
    await see('确认支付')
    await waitUntilGone('找朋友帮忙付')
    await tap(document.querySelector('.van-popup__close-icon')!)
  }
  await isNew()
  await waitForPage(`${orderPage}?order_id=${newest().order_id}`)
  expect(newest().more).toMatchObject({ activity_type: 'exchange', relate_id: id })
  expect(accounts.members[0].point).toBe(left)
})

it('refuses an exchange if the member has too few points', async () => {
  setSessionItem('orderCreateData', { sku_data: [{ id: 1, num: 3 }] })
  await openApp(exchange)
  await tap('提交订单')
  await see('积分不足')
  expect(orders.list).toHaveLength(before)
})
