/*
 * Answers the sandbox's requests for orders, store codes, barcode pictures, customer reviews and
 * goods bought with points. Handlers registered with `answer` receive the member, the parameters
 * and a `page` helper, and change the imported state objects in place, so later requests see the
 * result. A member's orders are reached through `ownOrder` or `ordersOf`, which tie each lookup to
 * that member. Status links the handlers: closing takes an order from '1' to '-1', finishing takes
 * it from '3' to '5', and only '5' admits a review.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { prepareZXingModule, writeBarcode } from 'zxing-wasm/writer'
import type * as exchanges from '../../src/addon/shop/api/exchange'
import type * as members from '../../src/addon/shop/api/member'
import type * as evaluating from '../../src/api/evaluation'
import type * as goodsApi from '../../src/api/goods'
import type * as api from '../../src/api/order'
import type * as codes from '../../src/api/verify'
import { endpoints } from '../../src/config/endpoints'
import { answer, server } from '../answer'
import { registerCode } from '../app/verify'
import { dateText, daysAgo, demand } from '../basics'
import { coupons } from '../state/coupons'
import { evaluations } from '../state/evaluations'
import { exchange, findExchangeGoods, exchangeGoodsEntry } from '../state/exchange'
import {
  orderEntry,
  ordersOf,
  ownOrder,
  parcelsOf,
  statusNames,
  orderDetail,
} from '../state/orders'
import { changePoints } from '../state/points'

// ---- orders ----

answer<typeof api.getShopOrderStatus>('GET /shop/order/status', () =>
  Object.fromEntries(
    Object.entries(statusNames).map(([status, name]) => [
      status,
      { name, status: status as api.OrderStatus },
    ]),
  ),
)
// An absent or empty filter lets every order through, so a request without parameters lists all of
// the member's orders.
answer<typeof api.getShopOrderList>(
  'GET /shop/order',
  ({ member, params: { status, activity_type }, page }) =>
    page(
      ordersOf(member)
        .filter(
          order =>
            (!status || order.status === status) &&
            (!activity_type || order.more.activity_type === activity_type),
        )
        .map(orderEntry),
    ),
)
// Order statuses are strings while the status of a goods line is a number, so the strict
// comparisons must keep their types. `refund` counts lines, not orders: one order with two lines
// in status 2 adds 2. `evaluate` drops an order as soon as `is_evaluate` is set on it.
answer<typeof members.getShopOrderNum>('GET /shop/order/num', ({ member }) => {
  const ownOrders = ordersOf(member)
  const count = (status: string) => ownOrders.filter(order => order.status === status).length
  return {
    wait_pay: count('1'),
    wait_shipping: count('2'),
    wait_take: count('3'),
    evaluate: ownOrders.filter(order => order.status === '5' && !order.more.is_evaluate).length,
    refund: ownOrders.flatMap(order => order.goods).filter(line => line.status === 2).length,
  }
})
// The pattern admits digits only, which keeps paths such as `/shop/order/num` and
// `/shop/order/logistics` from being read as order ids.
answer<typeof api.getShopOrderDetail>('GET /shop/order/:id{[0-9]+}', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  // The defaults give orders without a discount a money text instead of a missing field.
  const {
    relate_id,
    form_record_id,
    coupon_money = '0.00',
    manjian_discount_money = '0.00',
  } = order.more
  // `order_goods` stands after the spread so that the lines from `orderEntry` win over a field of
  // the same name in the detail.
  return {
    ...orderDetail(order),
    order_goods: orderEntry(order).order_goods,
    relate_id,
    form_record_id,
    coupon_money,
    manjian_discount_money,
  }
})
// The status check has to precede the changes. Once the order is '-1' a second close is refused,
// so the points are changed only once. The coupon is found by the order that used it and becomes
// usable again.
answer<typeof api.closeShopOrder>('PUT /shop/order/close/:id', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  demand(order.status === '1', '只有待付款的订单可以关闭')
  order.status = '-1'
  if (order.more.point) changePoints(member, 'exchange', order.more.point)
  const coupon = coupons.claimed.find(coupon => coupon.order_id === order.order_id)
  if (coupon) coupon.is_used = false
})
answer<typeof api.finishShopOrder>('PUT /shop/order/finish/:id', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  demand(order.status === '3', '订单尚未发货')
  order.status = '5'
})
// A parcel id carries its order: dropping the last digit gives the order id, so parcel 1232 is
// looked up in order 123. The parcel must then really be among that order's parcels, since the
// division alone accepts any last digit.
answer<typeof api.getOrderLogistics>('GET /shop/order/logistics', ({ member, params }) => {
  const id = Number(params.id)
  const order = ownOrder(member, Math.floor(id / 10))
  const parcel = parcelsOf(order).find(parcel => parcel.id === id)
  demand(parcel, '包裹不存在')
  const isExpress = parcel.sub_delivery_type === 'express'
  // The steps run from newest to oldest, and the times below rely on that order. Parcels of other
  // delivery types get an empty list and `success` 0.
  const steps = isExpress
    ? ['快件正在派送，派送员 小岚', '快件到达 杭州西湖营业部', '快件离开 杭州转运中心', '已揽收']
    : []
  // The payment time is text without a zone, so it is read as UTC+8 whatever zone the server runs
  // in. The division turns milliseconds into the seconds that `daysAgo` uses. The assertion relies
  // on an order with parcels having been paid.
  const paidAt = Date.parse(`${order.pay!.pay_time.replace(' ', 'T')}+08:00`) / 1000
  // Spread the steps over the time since the payment, at most two days.
  const duration = Math.min(2 * 86400, daysAgo(0) - paidAt)
  // Each step lies a quarter of the duration before the previous one. With the full 172800 seconds
  // the four steps fall 172800, 129600, 86400 and 43200 seconds after the payment, so none
  // coincides with the payment itself. The divisor 4 must match the number of steps.
  return {
    sub_delivery_type: parcel.sub_delivery_type,
    company: { company_name: isExpress ? '岚山速运' : '' },
    express_number: isExpress ? `LS${id}0086` : '',
    traces: {
      success: isExpress ? 1 : 0,
      list: steps.map((remark, step) => ({
        remark,
        datetime: dateText(paidAt + Math.round(duration * (1 - step / 4))),
      })),
    },
  }
})

// ---- codes that members show in a store ----

answer<typeof codes.getVerifyCodes>(
  `GET /${endpoints.verifyCodes}`,
  ({ member, params: { order_id, order_goods_id } }) => {
    // Without an order id, the order is found through one of its goods lines, searching the
    // member's own orders only. A line id that matches nothing leaves `order` undefined.
    const order = order_id
      ? ownOrder(member, order_id)
      : ordersOf(member).find(({ goods }) =>
          goods.some(line => line.order_goods_id === Number(order_goods_id)),
        )
    // Covers both a missing order and an unpaid one, so the code below can use `order` without
    // another check.
    demand(order?.pay, '订单尚未支付')
    // The code is derived from the order id, so asking again gives the same one: order 57 becomes
    // 20000057.
    return [
      registerCode(
        member,
        order,
        String(20000000 + order.order_id),
        order_id ? '门店自提' : '服务核销',
      ),
    ]
  },
)
/**
 * Holds the promise rather than its result, so requests that arrive during loading wait for the
 * same load.
 */
let barcodeWriter: Promise<unknown> | undefined
/**
 * Reads the WebAssembly binary from the installed package, so the library need not fetch it.
 * `createRequire` supplies the path lookup that ES modules lack, and `fireImmediately` makes the
 * call start the module and return a promise instead of only storing the overrides.
 */
function loadBarcodeWriter() {
  const wasmFile = createRequire(import.meta.url).resolve('zxing-wasm/writer/zxing_writer.wasm')
  return prepareZXingModule({
    overrides: { wasmBinary: readFileSync(wasmFile) },
    fireImmediately: true,
  })
}
// Any non-empty `bars` value selects the bar code, even `0`; otherwise a QR code is drawn.
server.get('/upload/code/:code', async c => {
  barcodeWriter ??= loadBarcodeWriter()
  await barcodeWriter
  // No SVG: browsers that darken pages by themselves would make it completely white.
  const { image } = await writeBarcode(c.req.param('code'), {
    format: c.req.query('bars') ? 'Code128' : 'QRCode',
    scale: 8,
  })
  return c.body(await image!.arrayBuffer(), 200, { 'content-type': 'image/png' })
})

// ---- customer reviews ----

answer<typeof api.getEvaluateConfig>(
  'GET /shop/goods/evaluate/config',
  () => ({ evaluate_is_show: 1, is_evaluate: 1 }),
  { visitor: true },
)
// `count` covers all reviews of the goods while `list` holds at most three: 8 reviews give 8 and
// the first 3. New reviews are put at the front, so they show up here.
answer<typeof goodsApi.getGoodsEvaluateSummary>(
  'GET /shop/goods/evaluate/list',
  ({ params }) => {
    const goodsEvaluations = evaluations.list.filter(
      evaluation => evaluation.goods_id === Number(params.goods_id),
    )
    return { count: goodsEvaluations.length, list: goodsEvaluations.slice(0, 3) }
  },
  { visitor: true },
)
answer<typeof evaluating.getGoodsEvaluateList>(
  `GET /${endpoints.goodsEvaluations}`,
  ({ params: { goods_id, scores }, page }) => {
    // `Object.values` accepts an array as well as an object with index keys, so { 0: '4', 1: '5' }
    // becomes [4, 5]. No scores means no restriction.
    const selectedScores = Object.values(scores || {}).map(Number)
    return page(
      evaluations.list.filter(
        evaluation =>
          (!goods_id || evaluation.goods_id === Number(goods_id)) &&
          (!selectedScores.length || selectedScores.includes(evaluation.scores)),
      ),
    )
  },
  { visitor: true },
)
// Follows the order's goods lines, so a line without a review adds nothing and an unreviewed order
// gives an empty list.
answer<typeof evaluating.getOrderEvaluate>(
  `GET /${endpoints.orderEvaluations}/:id`,
  ({ member, params }) =>
    ownOrder(member, params.id).goods.flatMap(line =>
      evaluations.list
        .filter(evaluation => evaluation.order_goods_id === line.order_goods_id)
        .map(evaluation => ({
          ...evaluation,
          order_goods: { ...line, goods_image_thumb_mid: line.sku_image },
        })),
    ),
)
answer<typeof evaluating.addOrderEvaluate>(
  `POST /${endpoints.orderEvaluations}`,
  ({ member, params }) => {
    const entries = Object.values(params.evaluate_array ?? []) as evaluating.EvaluationEntry[]
    demand(entries.length, '请选择要评价的商品')
    // Every entry is checked before anything is stored, so one bad entry leaves the state
    // untouched.
    const newEvaluations = entries.map(
      ({ order_id, order_goods_id, content, images, scores, is_anonymous }) => {
        const order = ownOrder(member, order_id)
        const line = order.goods.find(line => line.order_goods_id === order_goods_id)
        demand(line && order.status === '5', '订单完成后才能评价')
        demand(!order.more.is_evaluate, '该订单已评价')
        demand(content?.trim(), '请输入你的评价')
        const isAnonymous = is_anonymous === '1'
        return {
          order,
          evaluation: {
            goods_id: line.goods_id,
            order_goods_id,
            scores,
            content,
            explain_first: '',
            image_mid: images,
            images,
            create_time: dateText(daysAgo(0)),
            member_name: isAnonymous ? '匿名用户' : member.nickname,
            member_head: isAnonymous ? '' : member.headimg,
          },
        }
      },
    )
    // Orders are marked only after all entries have passed. Marking them during the checks would
    // refuse the second line of the same order within one submission. Afterwards the order accepts
    // no further review, even for lines left out.
    evaluations.list.unshift(...newEvaluations.map(({ evaluation }) => evaluation))
    for (const { order } of newEvaluations) order.more.is_evaluate = 1
  },
  { msg: '评价成功' },
)

// ---- goods bought with points ----

answer<typeof exchanges.getExchangeGoodsList>(
  'GET /shop/exchange',
  ({ params: { names = '', order, sort }, page }) => {
    const matchingGoods = exchange.goods
      .map(exchangeGoodsEntry)
      .filter(item => item.names.includes(names.trim()))
    // Any `order` other than 'price' sorts by the number exchanged.
    const valueOf = (item: exchanges.ExchangeGoodsItem) =>
      order === 'price' ? item.point : item.total_exchange_num
    const sign = sort === 'asc' ? 1 : -1
    // Without `sort` the stored order stays. Sorting in place is fine because `map` and `filter`
    // have made a new array. Descending, 300 and 500 points give (300 - 500) * -1 = 200, which
    // puts 500 first.
    if (sort) matchingGoods.sort((a, b) => (valueOf(a) - valueOf(b)) * sign)
    return page(matchingGoods)
  },
  { visitor: true },
)
answer<typeof exchanges.getExchangeGoods>(
  `GET /${endpoints.exchangeGoods}`,
  ({ params }) => {
    const offer = findExchangeGoods(params.id)
    // Only the first SKU is offered, so id, name and stock all describe that one.
    const {
      goods,
      skuList: [{ sku_id, sku_name, stock }],
    } = offer.goods.detail
    return {
      ...exchangeGoodsEntry(offer),
      sku_id,
      sku_name,
      stock,
      goods_image: goods.goods_image,
      goods_desc: goods.goods_desc,
    }
  },
  { visitor: true },
)
