import { expect, it, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { refunds } from '../sandbox/refunds'
import { evaluations } from '../sandbox/state/evaluations'
import { orders } from '../sandbox/state/orders'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  delayRequest,
} from './app'

const detail = '/addon/shop/pages/order/detail'
const evaluate = '/addon/shop/pages/evaluate/order_evaluate'
const order = (id: number) => orders.list.find(({ order_id }) => order_id === id)!
const labelled = (label: string) =>
  [...document.querySelectorAll(`[aria-label="${label}"]`)].at(-1)!

/** Collects the body or query of all following requests to this path. */
function listen(path: string) {
  const server = fetch
  const sent: any[] = []
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (url.includes(path))
      sent.push(
        init?.body
          ? JSON.parse(String(init.body))
          : Object.fromEntries(new URL(url, 'http://app').searchParams),
      )
    return server(url, init)
  })
  return sent
}

it('shows the newcomer price of an item on all order and refund pages', async () => {
  const extend = { is_newcomer: 1, newcomer_price: '9.90' }
  const [line] = order(5026).goods
  const [refund] = refunds.list
  Object.assign(line, { extend, is_enable_refund: 1 })
  refund.order_goods.extend = extend
  for (const [page, name] of [
    ['order/list?status=5', line.goods_name],
    ['order/detail?order_id=5026', line.goods_name],
    [`refund/apply?order_id=5026&order_goods_id=${line.order_goods_id}`, line.goods_name],
    ['refund/list', refund.order_goods.goods_name],
    [`refund/detail?order_refund_no=${refund.order_refund_no}`, refund.order_goods.goods_name],
  ]) {
    await openApp(`/addon/shop/pages/${page}`)
    const goods = (await see(name)).parentElement!.parentElement!
    expect(goods.textContent, page).toMatch(/￥9\.90\s*x1/)
  }
})

it('pays for an order, reviews it, and shows the review with the goods', async () => {
  order(5021).goods.length = 1
  await openApp('/addon/shop/pages/order/list?status=1')
  await tap('纯棉圆领短袖T恤')
  await waitForPage(`${detail}?order_id=5021`)
  await tap('去支付')
  await tap('余额支付')
  // Another window has stored the return page of its own payment.
  localStorage.setItem('app:payReturn', '"%2Faddon%2Fshop%2Fpages%2Fpoint%2Findex"')
  await tap('确认支付')
  await waitForPage('/app/pages/pay/result')
  await tap('完成')
  await see('待发货')
  // The shop has sent the goods meanwhile.
  order(5021).more.leaves = 1
  await openApp(`${detail}?order_id=5021`)
  await tap('确认收货')
  await tap('确定')
  await tap('评价')

  await waitForPage(`${evaluate}?order_id=5021`)
  await type('请在此处输入你的评价', '   ')
  await tap('提交')
  await see('请输入你的评价')
  await type('请在此处输入你的评价', ' 版型很正 ')
  await tap('匿名')
  refuseOnce('shop/order/evaluate', '系统繁忙')
  await tap('提交')
  await see('系统繁忙')
  await tap('提交')
  await waitForPage(`${evaluate}_view?order_id=5021`)
  await see('版型很正')
  await tap(labelled('返回'))
  await see('查看评价')
  await openApp('/addon/shop/pages/evaluate/list?goods_id=103')
  await see('匿名用户')
  await see('版型很正')
})

it.each([
  ['shop', ['智能运动手表', '百花蜂蜜 500g']],
  ['saas_supply_chain', ['智能运动手表', '百花蜂蜜 500g', '草莓味软糖礼盒']],
])('lists the goods of an order that can be reviewed on the page of %s', async (area, names) => {
  order(5026).goods[2].status = 2
  await openApp(`/addon/${area}/pages/evaluate/order_evaluate?order_id=5026`)
  await see(names[0])
  expect([...document.querySelectorAll('section p.truncate')].map(one => one.textContent)).toEqual(
    names,
  )
})

it('sends a review only after its pictures have been uploaded, and never a second one', async () => {
  const store = delayRequest('file/image')
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    Object.defineProperty(this, 'files', {
      value: [new File(['picture'], 'tea.png', { type: 'image/png' })],
    })
    this.onchange?.(new Event('change'))
  })
  await openApp(`${evaluate}?order_id=5029`)
  await type('请在此处输入你的评价', '茶汤清亮')
  await tap('添加照片')
  await see('上传中')
  await tap('提交')
  await see('图片正在上传，请稍候')
  store()
  await waitUntilGone('上传中')
  await goBack()
  await tap('继续填写')
  // The order has been reviewed on another phone.
  order(5029).more.is_evaluate = 1
  await tap('提交')
  await see('该订单已评价')
  order(5029).more.is_evaluate = 0
  await tap('提交')
  await see('茶汤清亮')
  expect(evaluations.list[0]).toMatchObject({
    content: '茶汤清亮',
    scores: 5,
    images: [expect.stringContaining('tea.png')],
  })

  await openApp(`${evaluate}?order_id=5029`)
  await waitForPage(`${evaluate}_view?order_id=5029`)
})

it.each([
  [5022, ['提货时间', '20005022', '申请退款'], ['查看物流', '确认收货']],
  [5023, ['查看物流', '确认收货'], ['关闭订单', '核销信息']],
  [5024, ['同城配送-岚山闪送', '陈师傅', '确认收货'], ['查看物流']],
  [5025, ['剩余2次/共3次', '永久', '20005025'], ['预留手机']],
  [5027, ['山间客的帮付', '查看评价', '参加场次'], ['赠品']],
  [5029, ['300积分+38.00元', '300积分+￥38.00'], ['￥0']],
])('shows the details that apply to order %i', async (id, shown, hidden) => {
  await openApp(`${detail}?order_id=${id}`)
  for (const text of shown) await see(text)
  for (const text of hidden) await waitUntilGone(text)
})

it('offers no review of goods with a refund, but a link to that refund', async () => {
  for (const line of order(5026).goods) Object.assign(line, { status: 2, order_refund_no: 'TK1' })
  await openApp(`${detail}?order_id=5026`)
  await see('查看退款')
  await waitUntilGone('评价')
  await tap('查看退款')
  await waitForPage('/addon/shop/pages/refund/detail?order_refund_no=TK1')
})

it('numbers parcels by their position in the order, and never shows the tracking of another parcel', async () => {
  order(5023).more.parcels = 3
  await openApp(`${detail}?order_id=5023`)
  await tap('查看物流')
  await see('快件正在派送')
  refuseOnce('shop/order/logistics', '物流公司没有回应')
  await tap('包裹3')
  await see('物流公司没有回应')
  await waitUntilGone('LS502300086')
  await tap('重试')
  await see('LS502320086')
})

it('redirects to a list if a page is opened without an order', async () => {
  await openApp(detail)
  await waitForPage('/addon/shop/pages/order/list')
  await openApp(evaluate)
  await waitForPage('/addon/shop/pages/order/list?status=5')
  await openApp(`${evaluate}_view`)
  await waitForPage('/addon/shop/pages/evaluate/list')
})

it('filters the reviews of goods by rating', async () => {
  await openApp('/addon/shop/pages/evaluate/list?goods_id=101')
  await see('青**茶')
  await tap([...document.querySelectorAll('[role=tab]')].at(-1)!)
  await see('等了五天才发货')
  await waitUntilGone('送长辈很合适')
})

it('leads from the points mall to an exchange, and to earlier exchange orders', async () => {
  await openApp('/addon/shop/pages/point/index')
  await tap('岚山高山云雾绿茶 250g')
  await waitForPage('/addon/shop/pages/point/detail?id=2')
  await see('300积分+38.00元')
  await tap(document.querySelector('.van-stepper__plus')!)
  await tap('立即兑换')
  await waitForPage('/addon/shop/pages/point/payment')
  expect(localStorage.getItem('app:orderCreateData')).toBe(
    '{"sku_data":[{"id":"2","sku_id":1010,"num":2}]}',
  )

  await openApp('/addon/shop/pages/point/order_list?status=3')
  await see(orderNumber(5028))
  await waitUntilGone(orderNumber(5029))
  await waitUntilGone(orderNumber(5003))
  await tap('草莓味软糖礼盒')
  await waitForPage(`${detail}?order_id=5028`)
})

it('sorts and searches the goods in the points mall', async () => {
  const asked = listen('shop/exchange')
  await openApp('/addon/shop/pages/point/list')
  await see('已兑')
  for (const column of ['价格', '价格', '价格', '销量']) await tap(column)
  await type('请搜索您想要的商品', '绿茶')
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  await see('岚山高山云雾绿茶')
  await waitUntilGone('手绘真丝折扇')
  expect(asked.map(({ names, order, sort }) => [names, order, sort].join())).toEqual([
    ',,',
    ',price,asc',
    ',price,desc',
    ',price,asc',
    ',total_exchange_num,asc',
    '绿茶,all,asc',
  ])
  expect(currentPage()).toBe('/addon/shop/pages/point/list')
})
