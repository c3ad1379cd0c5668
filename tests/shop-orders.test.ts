import { expect, it, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { refunds } from '../sandbox/refunds'
import { evaluations } from '../sandbox/state/evaluations'
import { orders } from '../sandbox/state/orders'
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
const findOrder = (id: number) => orders.list.find(({ order_id }) => order_id === id)!

it('shows the newcomer price of an item on all order and refund pages', async () => {
  const newcomerPrice = { is_newcomer: 1, newcomer_price: '9.90' }
  const [line] = findOrder(5026).goods
  const [refund] = refunds.list
  Object.assign(line, { extend: newcomerPrice, is_enable_refund: 1 })
  refund.order_goods.extend = newcomerPrice
  for (const { page, goodsName } of [
    { page: 'order/list?status=5', goodsName: line.goods_name },
    { page: 'order/detail?order_id=5026', goodsName: line.goods_name },
    {
      page: `refund/apply?order_id=5026&order_goods_id=${line.order_goods_id}`,
      goodsName: line.goods_name,
    },
    { page: 'refund/list', goodsName: refund.order_goods.goods_name },
    {
      page: `refund/detail?order_refund_no=${refund.order_refund_no}`,
      goodsName: refund.order_goods.goods_name,
    },
  ]) {
    await openApp(`/addon/shop/pages/${page}`)
    const goodsLine = (await see(goodsName)).parentElement!.parentElement!
    expect(goodsLine.textContent, page).toMatch(/￥9\.90\s*x1/)
  }
})

it('lets a member pay for an order, confirm its receipt and review it, and shows the review with the goods', async () => {
  const order = findOrder(5021)
  order.goods.length = 1

  await openApp('/addon/shop/pages/order/list?status=1')
  await tap('纯棉圆领短袖T恤')
  await waitForPage(`${orderPage}?order_id=5021`)
  await tap('去支付')
  await tap('余额支付')
  // Another window has stored the return page of its own payment, which must not matter here.
  setLocalItem('payReturn', '%2Faddon%2Fshop%2Fpages%2Fpoint%2Findex')
  await tap('确认支付')
  await waitForPage('/app/pages/pay/result')
  await tap('完成')
  await see('待发货')

  const shippedLongAgo = 1
  order.more.leaves = shippedLongAgo
  await openApp(`${orderPage}?order_id=5021`)
  await tap('确认收货')
  await tap('确定')
  await tap('评价')

  await waitForPage(`${reviewForm}?order_id=5021`)
  await type('请在此处输入你的评价', '   ')
  await tap('提交')
  await see('请输入你的评价')
  await type('请在此处输入你的评价', ' 版型很正 ')
  await tap('匿名')
  refuseOnce('shop/order/evaluate', '系统繁忙')
  await tap('提交')
  await see('系统繁忙')
  await tap('提交')
  await waitForPage(`${reviewForm}_view?order_id=5021`)
  await see('版型很正')
  await tapByLabel('返回')
  await see('查看评价')

  await openApp('/addon/shop/pages/evaluate/list?goods_id=103')
  await see('匿名用户')
  await see('版型很正')
})

it.each([
  { area: 'shop', goods: ['智能运动手表', '百花蜂蜜 500g'] },
  { area: 'saas_supply_chain', goods: ['智能运动手表', '百花蜂蜜 500g', '草莓味软糖礼盒'] },
])(
  'offers a review of refunded goods only for orders of the supply chain: $area',
  async ({ area, goods }) => {
    const refunding = 2
    const [, , thirdLine] = findOrder(5026).goods
    thirdLine.status = refunding
    await openApp(`/addon/${area}/pages/evaluate/order_evaluate?order_id=5026`)
    await see(goods[0])
    const listedGoods = [...document.querySelectorAll('section p.truncate')]
    expect(listedGoods.map(({ textContent }) => textContent!.trim())).toEqual(goods)
  },
)

it('sends a review only after its pictures have been uploaded', async () => {
  const finishUpload = delayRequest('file/image')
  pickFileOnce('tea.png')
  await openApp(`${reviewForm}?order_id=5029`)
  await type('请在此处输入你的评价', '茶汤清亮')
  await tap('添加照片')
  await see('上传中')
  await tap('提交')
  await see('图片正在上传，请稍候')
  finishUpload()
  await waitUntilGone('上传中')
  await goBack()
  await tap('继续填写')
  await tap('提交')
  await see('茶汤清亮')
  expect(evaluations.list[0]).toMatchObject({
    content: '茶汤清亮',
    scores: 5,
    images: [expect.stringContaining('tea.png')],
  })
})

it('never sends a second review of an order', async () => {
  const order = findOrder(5029)
  await openApp(`${reviewForm}?order_id=5029`)
  await type('请在此处输入你的评价', '茶汤清亮')
  // The order is reviewed on another phone.
  order.more.is_evaluate = 1
  await tap('提交')
  await see('该订单已评价')
  await openApp(`${reviewForm}?order_id=5029`)
  await waitForPage(`${reviewForm}_view?order_id=5029`)
})

it.each([
  {
    order: 'for pickup',
    id: 5022,
    shown: ['提货时间', '20005022', '申请退款'],
    hidden: ['查看物流', '确认收货'],
  },
  {
    order: 'sent by parcel',
    id: 5023,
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
    shown: ['剩余2次/共3次', '永久', '20005025'],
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
    id: 5029,
    shown: ['300积分+38.00元', '300积分+￥38.00'],
    hidden: ['￥0'],
  },
])('shows only the details that apply to an order $order', async ({ id, shown, hidden }) => {
  await openApp(`${orderPage}?order_id=${id}`)
  for (const text of shown) await see(text)
  for (const text of hidden) await waitUntilGone(text)
})

it('offers no review of goods with a refund, but a link to that refund', async () => {
  const refund = { status: 2, order_refund_no: 'TK1' }
  for (const line of findOrder(5026).goods) Object.assign(line, refund)
  await openApp(`${orderPage}?order_id=5026`)
  await see('查看退款')
  await waitUntilGone('评价')
  await tap('查看退款')
  await waitForPage('/addon/shop/pages/refund/detail?order_refund_no=TK1')
})

it('numbers parcels by their position in the order, and never shows the tracking of another parcel', async () => {
  const [firstTrackingNumber, thirdTrackingNumber] = ['LS502300086', 'LS502320086']
  findOrder(5023).more.parcels = 3
  await openApp(`${orderPage}?order_id=5023`)
  await tap('查看物流')
  await see('快件正在派送')
  await see(firstTrackingNumber)
  refuseOnce('shop/order/logistics', '物流公司没有回应')
  await tap('包裹3')
  await see('物流公司没有回应')
  await waitUntilGone(firstTrackingNumber)
  await tap('重试')
  await see(thirdTrackingNumber)
})

it.each([
  [orderPage, '/addon/shop/pages/order/list'],
  [reviewForm, '/addon/shop/pages/order/list?status=5'],
  [`${reviewForm}_view`, '/addon/shop/pages/evaluate/list'],
])('redirects from %s to %s if the link contains no order', async (page, list) => {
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
  await openApp('/addon/shop/pages/point/index')
  await tap('岚山高山云雾绿茶 250g')
  await waitForPage('/addon/shop/pages/point/detail?id=2')
  await see('300积分+38.00元')
  await tap(document.querySelector('.van-stepper__plus')!)
  await tap('立即兑换')
  await waitForPage('/addon/shop/pages/point/payment')
  expect(getLocalItem('orderCreateData')).toEqual({ sku_data: [{ id: '2', sku_id: 1010, num: 2 }] })
})

it('lists only exchange orders of the selected status', async () => {
  const [shippedExchange, completedExchange, shippedPurchase] = [5028, 5029, 5003].map(orderNumber)
  await openApp('/addon/shop/pages/point/order_list?status=3')
  await see(shippedExchange)
  await waitUntilGone(completedExchange)
  await waitUntilGone(shippedPurchase)
  await tap('草莓味软糖礼盒')
  await waitForPage(`${orderPage}?order_id=5028`)
})

it('sorts and searches the goods in the points mall', async () => {
  const requests = recordRequests('shop/exchange')
  const pointsMall = '/addon/shop/pages/point/list'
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

  await type('请搜索您想要的商品', '绿茶')
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await see('岚山高山云雾绿茶')
  await waitUntilGone('手绘真丝折扇')
  expect(requests.at(-1)!.data).toMatchObject({ names: '绿茶', order: 'all', sort: 'asc' })
  expect(currentPage()).toBe(pointsMall)
})
