import { expect, it, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { refunds } from '../sandbox/refunds'
import { evaluations } from '../sandbox/state/evaluations'
import { orders, parcelsOf } from '../sandbox/state/orders'
import {
  currentPage,
  delayRequest,
  getLocalItem,
  goBack,
  openApp,
  pickFileOnce,
  recordRequests,
  refuseOnce,
  see,
  setLocalItem,
  tap,
  tapByLabel,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const orderPage = '/addon/shop/pages/order/detail'
const reviewForm = '/addon/shop/pages/evaluate/order_evaluate'
/** IDs of the demo member's orders. The completed ones have not been reviewed yet. */
const orderIds = {
  unpaid: 5021,
  sentByParcel: 5023,
  completed: 5026,
  shippedExchange: 5028,
  completedExchange: 5029,
}
const findOrder = (id: number) => orders.list.find(({ order_id }) => order_id === id)!
/** Status of an order line whose refund is being processed. */
const refunding = 2

/** Returns the row of an item, which contains its picture, name, price and quantity. */
const findGoodsLine = async (goodsName: string) => (await see(goodsName)).closest('div:has(img)')!

const [itemId, refundNumber] = [900, 'TK900']
it.each([
  'order/list?status=5',
  `order/detail?order_id=${orderIds.completed}`,
  `refund/apply?order_id=${orderIds.completed}&order_goods_id=${itemId}`,
  'refund/list',
  `refund/detail?order_refund_no=${refundNumber}`,
])('shows the newcomer price of an item on the page %s', async page => {
  const newcomerItem = {
    goods_name: '新人茶',
    extend: { is_newcomer: 1, newcomer_price: '9.90' },
  }
  const [orderedItem] = findOrder(orderIds.completed).goods
  Object.assign(orderedItem, { ...newcomerItem, order_goods_id: itemId, is_enable_refund: 1 })
  const [refund] = refunds.list
  refund.order_refund_no = refundNumber
  Object.assign(refund.order_goods, newcomerItem)

  await openApp(`/addon/shop/pages/${page}`)
  const goodsLine = await findGoodsLine('新人茶')
  expect(goodsLine.textContent).toMatch(/￥9\.90\s*x1/)
})

it('returns to the order after its payment, whatever return page another window has stored', async () => {
  await openApp('/addon/shop/pages/order/list?status=1')
  await tap('纯棉圆领短袖T恤')
  await waitForPage(`${orderPage}?order_id=${orderIds.unpaid}`)
  await tap('去支付')
  await tap('余额支付')
  const pageOfOtherWindow = '%2Faddon%2Fshop%2Fpages%2Fpoint%2Findex'
  setLocalItem('payReturn', pageOfOtherWindow)
  await tap('确认支付')
  await waitForPage('/app/pages/pay/result')
  await tap('完成')
  await waitForPage(`${orderPage}?order_id=${orderIds.unpaid}`)
  await see('待发货')
})

it('offers a review once the receipt of an order is confirmed', async () => {
  await openApp(`${orderPage}?order_id=${orderIds.sentByParcel}`)
  await tap('确认收货')
  await tap('确定')
  await tap('评价')
  await waitForPage(`${reviewForm}?order_id=${orderIds.sentByParcel}`)
})

it('rejects a blank review', async () => {
  await openApp(`${reviewForm}?order_id=${orderIds.completedExchange}`)
  await type('请在此处输入你的评价', '   ')
  await tap('提交')
  await see('请输入你的评价')
  expect(evaluations.list).not.toContainEqual(
    expect.objectContaining({ order_id: orderIds.completedExchange }),
  )
})

it('shows an anonymous review in its order and with the goods, once the server has accepted it', async () => {
  const { goods } = findOrder(orderIds.completed)
  // Each item needs a review, so leave only one.
  goods.length = 1
  await openApp(`${orderPage}?order_id=${orderIds.completed}`)
  await tap('评价')
  await waitForPage(`${reviewForm}?order_id=${orderIds.completed}`)
  await type('请在此处输入你的评价', ' 版型很正 ')
  await tap('匿名')
  refuseOnce('shop/order/evaluate', '系统繁忙')
  await tap('提交')
  await see('系统繁忙')
  await tap('提交')
  await waitForPage(`${reviewForm}_view?order_id=${orderIds.completed}`)
  await see('版型很正')
  await tapByLabel('返回')
  await see('查看评价')

  await openApp(`/addon/shop/pages/evaluate/list?goods_id=${goods[0].goods_id}`)
  await see('匿名用户')
  await see('版型很正')
})

it.each([
  { area: 'shop', goods: ['智能运动手表', '百花蜂蜜 500g'] },
  { area: 'saas_supply_chain', goods: ['智能运动手表', '百花蜂蜜 500g', '草莓味软糖礼盒'] },
])(
  'offers a review of refunded goods only for orders of the supply chain: $area',
  async ({ area, goods }) => {
    const refundedItem = findOrder(orderIds.completed).goods.find(
      ({ goods_name }) => goods_name === '草莓味软糖礼盒',
    )!
    refundedItem.status = refunding
    await openApp(`/addon/${area}/pages/evaluate/order_evaluate?order_id=${orderIds.completed}`)
    await see(goods[0])
    const listedGoods = [...document.querySelectorAll('section p.truncate')]
    expect(listedGoods.map(({ textContent }) => textContent!.trim())).toEqual(goods)
  },
)

it('sends a review only after its pictures have been uploaded', async () => {
  const finishUpload = delayRequest('file/image')
  pickFileOnce('tea.png')
  await openApp(`${reviewForm}?order_id=${orderIds.completedExchange}`)
  await type('请在此处输入你的评价', '茶汤清亮')
  await tap('添加照片')
  await see('上传中')
  await tap('提交')
  await see('图片正在上传，请稍候')
  finishUpload()
  await waitUntilGone('上传中')
  await tap('提交')
  await see('茶汤清亮')
  expect(evaluations.list[0]).toMatchObject({
    content: '茶汤清亮',
    scores: 5,
    images: [expect.stringContaining('tea.png')],
  })
})

it('asks before the member leaves a review that was not sent, and keeps its text', async () => {
  await openApp(`${reviewForm}?order_id=${orderIds.completedExchange}`)
  await type('请在此处输入你的评价', '茶汤清亮')
  await goBack()
  await tap('继续填写')
  expect(document.querySelector('textarea')!.value).toBe('茶汤清亮')
})

const reviewOnOtherPhone = (orderId: number) => (findOrder(orderId).more.is_evaluate = 1)

it('rejects a review if the order has been reviewed on another phone since the form was opened', async () => {
  await openApp(`${reviewForm}?order_id=${orderIds.completedExchange}`)
  await type('请在此处输入你的评价', '茶汤清亮')
  reviewOnOtherPhone(orderIds.completedExchange)
  await tap('提交')
  await see('该订单已评价')
})

it('opens the existing review instead of the form if the order has been reviewed', async () => {
  reviewOnOtherPhone(orderIds.completedExchange)
  await openApp(`${reviewForm}?order_id=${orderIds.completedExchange}`)
  await waitForPage(`${reviewForm}_view?order_id=${orderIds.completedExchange}`)
})

/** Code that the member shows in the store to collect an order or to use a service. */
const redemptionCode = (orderId: number) => String(20_000_000 + orderId)
it.each([
  {
    order: 'for pickup',
    id: 5022,
    shown: ['提货时间', redemptionCode(5022), '申请退款'],
    hidden: ['查看物流', '确认收货'],
  },
  {
    order: 'sent by parcel',
    id: orderIds.sentByParcel,
    shown: ['查看物流', '确认收货'],
    hidden: ['关闭订单', '核销信息'],
  },
  {
    order: 'sent by a local courier',
    id: 5024,
    shown: ['同城配送-岚山闪送', '陈师傅', '确认收货'],
    hidden: ['查看物流'],
  },
  {
    order: 'for a service with codes',
    id: 5025,
    shown: ['剩余2次/共3次', '永久', redemptionCode(5025)],
    hidden: ['预留手机'],
  },
  {
    order: 'paid by a friend',
    id: 5027,
    shown: ['山间客的帮付', '查看评价', '参加场次'],
    hidden: ['赠品'],
  },
  {
    order: 'paid with points',
    id: orderIds.completedExchange,
    shown: ['300积分+38.00元', '300积分+￥38.00'],
    hidden: ['￥0'],
  },
])('shows only the details that apply to an order $order', async ({ id, shown, hidden }) => {
  await openApp(`${orderPage}?order_id=${id}`)
  for (const text of shown) await see(text)
  for (const text of hidden) await waitUntilGone(text)
})

it('offers no review of an order whose goods are being refunded, but a link to the refund', async () => {
  const refund = { status: refunding, order_refund_no: 'TK1' }
  for (const line of findOrder(orderIds.completed).goods) Object.assign(line, refund)
  await openApp(`${orderPage}?order_id=${orderIds.completed}`)
  await see('查看退款')
  await waitUntilGone('评价')
  await tap('查看退款')
  await waitForPage('/addon/shop/pages/refund/detail?order_refund_no=TK1')
})

/** Opens the tracking of an order that was sent in three parcels. Returns their tracking numbers. */
async function openTrackingOfThreeParcels() {
  const order = findOrder(orderIds.sentByParcel)
  order.more.parcels = 3
  await openApp(`${orderPage}?order_id=${orderIds.sentByParcel}`)
  await tap('查看物流')
  return parcelsOf(order).map(({ id }) => `LS${id}0086`)
}

it('shows the tracking number of the third parcel of an order under 包裹3', async () => {
  const [, , thirdNumber] = await openTrackingOfThreeParcels()
  await tap('包裹3')
  await see(thirdNumber)
})

it('hides the tracking of the first parcel if that of the selected parcel fails to load', async () => {
  const [firstNumber] = await openTrackingOfThreeParcels()
  await see(firstNumber)
  refuseOnce('shop/order/logistics', '物流公司没有回应')
  await tap('包裹3')
  await see('物流公司没有回应')
  await waitUntilGone(firstNumber)
  await tap('重试')
  await see('快件正在派送')
})

it.each([
  { page: orderPage, list: '/addon/shop/pages/order/list' },
  { page: reviewForm, list: '/addon/shop/pages/order/list?status=5' },
  { page: `${reviewForm}_view`, list: '/addon/shop/pages/evaluate/list' },
])('redirects from $page to $list if the link contains no order', async ({ page, list }) => {
  await openApp(page)
  await waitForPage(list)
})

it('filters the reviews of goods by rating', async () => {
  await openApp('/addon/shop/pages/evaluate/list?goods_id=101')
  await see('青**茶')
  const badReviews = [...document.querySelectorAll('[role=tab]')].at(-1)!
  await tap(badReviews)
  await see('等了五天才发货')
  await waitUntilGone('送长辈很合适')
})

it('leads from the points mall to the exchange of the selected quantity', async () => {
  const tea = { id: '2', sku_id: 1010 }
  await openApp('/addon/shop/pages/point/index')
  await tap('岚山高山云雾绿茶 250g')
  await waitForPage(`/addon/shop/pages/point/detail?id=${tea.id}`)
  await see('300积分+38.00元')
  const increaseQuantity = () => tap(document.querySelector('.van-stepper__plus')!)
  await increaseQuantity()
  await tap('立即兑换')
  await waitForPage('/addon/shop/pages/point/payment')
  expect(getLocalItem('orderCreateData')).toEqual({ sku_data: [{ ...tea, num: 2 }] })
})

const listOfShippedExchanges = '/addon/shop/pages/point/order_list?status=3'
it('lists neither completed exchanges nor shipped purchases among the shipped exchanges', async () => {
  await openApp(listOfShippedExchanges)
  await see(orderNumber(orderIds.shippedExchange))
  await waitUntilGone(orderNumber(orderIds.completedExchange))
  await waitUntilGone(orderNumber(orderIds.sentByParcel))
})

it('opens an exchange order from its list', async () => {
  await openApp(listOfShippedExchanges)
  await tap('草莓味软糖礼盒')
  await waitForPage(`${orderPage}?order_id=${orderIds.shippedExchange}`)
})

const pointsMall = '/addon/shop/pages/point/list'
it('reverses the sort order of the points mall with each tap on a column', async () => {
  const requests = recordRequests('shop/exchange')
  await openApp(pointsMall)
  await see('已兑')
  for (const { column, order, sort } of [
    { column: '价格', order: 'price', sort: 'asc' },
    { column: '价格', order: 'price', sort: 'desc' },
    { column: '价格', order: 'price', sort: 'asc' },
    { column: '销量', order: 'total_exchange_num', sort: 'asc' },
  ]) {
    await tap(column)
    await vi.waitFor(() => expect(requests.at(-1)!.data).toMatchObject({ order, sort }))
  }
})

it('searches the points mall without a sort column, but keeps the sort direction', async () => {
  const requests = recordRequests('shop/exchange')
  await openApp(pointsMall)
  await tap('销量')
  await type('请搜索您想要的商品', '绿茶')
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await see('岚山高山云雾绿茶')
  await waitUntilGone('手绘真丝折扇')
  expect(requests.at(-1)!.data).toMatchObject({ names: '绿茶', order: 'all', sort: 'asc' })
  // The search must not reload the app, as a submitted form does by default.
  expect(currentPage()).toBe(pointsMall)
})
