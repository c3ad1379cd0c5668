import type * as shopCoupons from '../src/addon/shop/api/coupon'
import type * as members from '../src/addon/shop/api/member'
import type * as carts from '../src/api/cart'
import type * as checkouts from '../src/api/checkout'
import type * as couponApi from '../src/api/coupon'
import type * as goodsApi from '../src/api/goods'
import type * as api from '../src/api/order'
import { endpoints } from '../src/config/endpoints'
import { answer } from './answer'
import { dateText, daysAgo, demand, refuse, seeded } from './basics'
import { picture } from './pictures'
import { addToCart, cartLines, checkNumber, removeCartLines, totalOf } from './state/cart'
import { calculate, calculations, couponRefusal, stores } from './state/checkout'
import { copiesOf, type CouponKind, coupons, factsOf, holdsFor, rangeOf, takeCoupon, usableCoupons } from './state/coupons'
import { listedOrder, orders, ownOrder, parcelsOf, statusNames } from './state/orders'

// ---- goods ----

type Told = [goods_id: number, days: number, scores: number, member_name: string, face: string, content: string, pictures?: string[], explain_first?: string]
const evaluation = (...[goods_id, days, scores, member_name, face, content, pictures = [], explain_first = '']: Told) => ({
  goods_id, scores, member_name, content, explain_first, image_mid: pictures, images: pictures,
  member_head: face && picture('avatar', face), create_time: dateText(daysAgo(days)),
})
/** The newest first. */
export const evaluations = seeded(() => ({
  list: [
    evaluation(101, 1, 5, '青**茶', '👩', '汤色清亮，回甘很明显，包装也精致，送长辈很合适。', [picture('goods', '🍵', 2), picture('goods', '🍃')], '感谢喜欢，欢迎再来！'),
    evaluation(101, 6, 4, '阿**禾', '👨', '味道不错，物流快。'),
    evaluation(102, 3, 5, 'L**n', '🧔', '降噪效果很好，戴一天也不夹头。', [picture('goods', '🎧', 3)]),
    evaluation(108, 4, 5, '小**鱼', '👧', '保温一整天，颜色也好看。', [picture('goods', '☕', 2)]),
    evaluation(101, 12, 2, '匿名用户', '', '罐子有点磕碰。'),
  ],
}))
answer<typeof goodsApi.getGoodsEvaluateList>('GET /shop/goods/evaluate/list', ({ params }) => {
  const found = evaluations.list.filter(one => one.goods_id === Number(params.goods_id))
  return { count: found.length, list: found.slice(0, 3) }
}, { visitor: true })
answer<typeof api.getEvaluateConfig>('GET /shop/goods/evaluate/config', () => ({ evaluate_is_show: 1, is_evaluate: 1 }), { visitor: true })

// ---- coupons ----

const offer = (kind: CouponKind, member_id?: number) => {
  const member_receive_count = copiesOf(member_id, kind.id)
  return { ...kind, ...factsOf(kind), member_receive_count, is_receive: member_receive_count > 0 }
}
answer<typeof couponApi.getCouponList>('GET /shop/coupon', ({ member, params: { goods_id, type, order, sort }, page }) => {
  const found = coupons.kinds.filter(one => !one.is_given && (!goods_id || holdsFor(one, goods_id)) && (!type || one.type === Number(type)))
  const value = ({ id, price }: CouponKind) => (order === 'price' ? Number(price) : id)
  if (sort) found.sort((a, b) => (value(a) - value(b)) * (sort === 'asc' ? 1 : -1))
  return page(found.map(one => offer(one, member?.member_id)))
}, { visitor: true })
answer<typeof shopCoupons.getCouponDetail>(`GET /${endpoints.couponDetail}`, ({ member, params }) => {
  const found = coupons.kinds.find(({ id }) => id === Number(params.coupon_id)) ?? refuse('优惠券不存在')
  return { ...offer(found, member?.member_id), range_text: rangeOf(found) }
}, { visitor: true })
answer<typeof couponApi.receiveCoupon>('POST /shop/coupon', ({ member, params }) => takeCoupon(member.member_id, Number(params.coupon_id)), { msg: '领取成功' })

// ---- the cart ----

answer<typeof carts.addCart>('POST /shop/cart', ({ member, params: { sku_id, num } }) => addToCart(member.member_id, Number(sku_id), Number(num)))
answer<typeof carts.editCart>('PUT /shop/cart', ({ member, params: { id, num } }) => {
  const [found] = cartLines(member.member_id, id)
  demand(found, '购物车中没有该商品')
  checkNumber(found.sku_id, Number(num))
  found.num = Number(num)
})
answer<typeof carts.deleteCart>('PUT /shop/cart/delete', ({ member, params }) => removeCartLines(member.member_id, params.ids))
answer<typeof carts.calculateCart>('GET /shop/cart/calculate', ({ params }) => {
  const lines = Object.values(params.sku_ids ?? {}) as { sku_id: string; num: string }[]
  return totalOf(lines.map(({ sku_id, num }) => ({ sku_id: Number(sku_id), num: Number(num) })))
})

// ---- the checkout ----

answer<typeof checkouts.calculateOrder>('GET /shop/order_create/calculate', ({ member, params }) => calculate(member, params).calculation)
answer<typeof checkouts.getOrderCoupons>('GET /shop/order_create/coupon', ({ member, params }) => {
  const goods = calculations[params.order_key] ?? refuse('订单信息已失效')
  return usableCoupons(member.member_id).map(({ own: { id, create_time, expire_time }, ...coupon }) => {
    const error = couponRefusal(coupon, goods)
    return { id, create_time, expire_time, ...coupon, is_normal: !error, error }
  })
})
answer<typeof checkouts.getOrderStores>('GET /shop/order_create/store', ({ params: { latlng } }) =>
  stores.map(store => ({ ...store, distance: Number(latlng?.lat) ? store.distance : undefined })))
answer<typeof checkouts.getInvoiceSettings>(`GET /${endpoints.invoiceSettings}`, () => ({ is_open: 1 }))

// ---- orders ----

answer<typeof api.getShopOrderStatus>('GET /shop/order/status', () =>
  Object.fromEntries(Object.entries(statusNames).map(([status, name]) => [status, { name, status: status as api.OrderStatus }])))
answer<typeof api.getShopOrderList>('GET /shop/order', ({ member: { member_id }, params: { status, activity_type }, page }) =>
  page(orders.list.filter(order =>
    order.member_id === member_id && order.trade_type === 'supply'
    && (!status || order.status === status) && (!activity_type || order.more.activity_type === activity_type)).map(listedOrder)))
answer<typeof members.getShopOrderNum>('GET /shop/order/num', ({ member: { member_id } }) => {
  const own = orders.list.filter(order => order.member_id === member_id && order.trade_type === 'supply')
  const count = (status: string) => own.filter(order => order.status === status).length
  return {
    wait_pay: count('1'),
    wait_shipping: count('2'),
    wait_take: count('3'),
    evaluate: own.filter(order => order.status === '5' && !order.more.is_evaluate).length,
    refund: own.flatMap(order => order.goods).filter(line => line.status !== 1).length,
  }
})
answer<typeof api.closeShopOrder>('PUT /shop/order/close/:id', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  demand(order.status === '1', '只有待付款的订单可以关闭')
  order.status = '-1'
})
answer<typeof api.finishShopOrder>('PUT /shop/order/finish/:id', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  demand(order.status === '3', '订单尚未发货')
  order.status = '5'
})
answer<typeof api.getOrderLogistics>('GET /shop/order/logistics', ({ member, params }) => {
  const id = Number(params.id)
  const parcel = parcelsOf(ownOrder(member, Math.floor(id / 10))).find(one => one.id === id)
  demand(parcel, '包裹不存在')
  const isExpress = parcel.sub_delivery_type === 'express'
  const steps = isExpress ? ['快件正在派送，派送员 小岚', '快件到达 杭州西湖营业部', '快件离开 杭州转运中心', '已揽收'] : []
  return {
    sub_delivery_type: parcel.sub_delivery_type,
    company: { company_name: isExpress ? '岚山速运' : '' },
    express_number: isExpress ? `LS${id}0086` : '',
    traces: { success: isExpress ? 1 : 0, list: steps.map((remark, step) => ({ remark, datetime: dateText(daysAgo(1 + step / 3)) })) },
  }
})
