import type * as pages from '../src/addon/cps/api'
import type * as api from '../src/api/cps'
import { answer, readParams, server } from './answer'
import { demand, randomKey, refuse, seeded } from './basics'
import { page } from './outside'
import { picture } from './pictures'
import { type Member, memberOf } from './state/members'
import { addOrder, type Order, orders, ownOrder } from './state/orders'

// ---- orders of partner services, in the one order table ----

/** What such an order holds under `more`; a service adds the fields of `CpsOrder` that are its own. */
export interface PartnerOrder extends Partial<api.CpsOrder> {
  channelId: api.CpsChannelId
  /** The partner's own number. */
  bizNo?: string
  items: api.CpsOrderItem[]
}
export const addPartnerOrder = (member: Pick<Member, 'member_id'>, order_money: string, more: PartnerOrder) =>
  addOrder({
    member_id: member.member_id,
    trade_type: 'cps',
    goods: [],
    goods_money: order_money,
    delivery_money: '0.00',
    discount_money: '0.00',
    order_money,
    more,
  })

const states = {
  1: ['待付款', '请尽快完成支付'],
  2: ['待服务', '商家正在为您安排'],
  3: ['服务中', '商家正在为您服务'],
  5: ['已完成', '感谢您的使用'],
  '-1': ['已取消', '订单已取消'],
}

const item = (productId: number, productName: string, price: string, emoji: string, categoryName: string): api.CpsOrderItem => ({
  productId,
  productName,
  price,
  discountPrice: price,
  count: 1,
  categoryName,
  image: picture('goods', emoji),
  url: picture('goods', emoji),
})
const samples: [api.CpsChannelId, Order['status'], string, api.CpsOrderItem[]][] = [
  [15, '1', '168.00', [item(1, '粉玫瑰花束 19 枝', '168.00', '💐', '花束')]],
  [14, '1', '59.00', [item(2, '羽绒服精洗', '59.00', '🧥', '冬装')]],
  [15, '2', '99.00', [item(3, '向日葵花束', '99.00', '🌻', '花束')]],
  [14, '3', '78.00', [item(4, '西装套装', '48.00', '🤵', '正装'), item(5, '衬衫', '30.00', '👔', '正装')]],
  [15, '5', '258.00', [item(6, '蝴蝶兰盆栽', '258.00', '🌸', '绿植')]],
  [14, '5', '39.00', [item(7, '运动鞋清洗', '39.00', '👟', '鞋靴')]],
  [14, '-1', '29.00', [item(8, '羊毛围巾', '29.00', '🧣', '配饰')]],
]
seeded(() => {
  samples.forEach(([channelId, status, money, items], index) => {
    const order = addPartnerOrder({ member_id: 1001 }, money, { channelId, items })
    const pay = ['2', '3', '5'].includes(status) ? { type: 'balancepay', type_name: '余额支付', pay_time: order.create_time } : undefined
    Object.assign(order, { order_id: 6001 + index, order_no: `CPS${6001 + index}`, status, pay })
  })
  return {}
})

function shown(order: Order): api.CpsOrder {
  const { items, ...more } = order.more as PartnerOrder
  const [name, description] = states[order.status]
  return {
    id: order.order_id,
    orderNo: order.order_no,
    tradeNo: `T${order.order_no}`,
    status: Number(order.status),
    statusName: { name, description },
    payAmount: order.order_money,
    cost_price: String(items[0]?.price ?? order.order_money),
    number: items.length,
    createtime: order.create_time,
    paytime: order.pay?.pay_time,
    payTypeName: order.pay?.type_name,
    payTypeIcon: order.pay && picture('icon', '👛'),
    jsonExtension: JSON.stringify({ orderItems: items, recAddressId: 1, sendAddressId: 1 }),
    ...more,
  }
}

answer<typeof api.getCpsOrderStatusList>('GET /cps/order_status', () =>
  Object.entries(states).map(([id, [name]]) => ({ id: Number(id), name })),
)
answer<typeof api.getCpsOrderList>('GET /cps/order_list', ({ member, params: { channelId, status = '' }, page }) => {
  const wanted = String(status).split(',')
  return page(
    orders.list
      .filter(one => one.member_id === member.member_id && one.more.channelId === Number(channelId) && wanted.includes(one.status))
      .map(shown),
  )
})
answer<typeof api.getCpsOrderInfo>('GET /cps/order_info', ({ member, params }) => shown(ownOrder(member, params.orderId)))
for (const service of ['dry_cleaning', 'flower']) {
  answer<typeof api.cancelFlowerOrder>(
    `POST /cps/${service}/order_cancel`,
    ({ member, params }) => {
      const order = ownOrder(member, params.order_id)
      demand(['1', '2'].includes(order.status), '订单已开始服务，无法取消')
      order.status = '-1'
    },
    { msg: '取消成功' },
  )
}
answer<typeof api.getCpsConfig>('GET /cps/config', () => ({ value: { mobile: '400-800-1234' } }), { visitor: true })

// ---- the checkstand ----

answer<typeof api.getCpsPayOrder>('POST /cps/getOrder', ({ member, params, origin }) => {
  const { order_no, order_money } = ownOrder(member, params.orderNo)
  return { orderNo: order_no, payAmount: order_money, resultPageUrl: `${origin}/partner/order/${order_no}` }
})
answer<typeof api.createSlOrder>('POST /cps/sl/createOrder', ({ member, params, origin }) => {
  const { order_no } = addPartnerOrder(member, params.pay_amount, {
    channelId: 0,
    items: [item(9, '杭州—上海 高铁二等座', params.pay_amount, '🚄', '商旅')],
  })
  return { orderNo: order_no, detailUrl: `${origin}/partner/order/${order_no}`, pay_type: 'balancepay' }
})
answer<typeof api.unionPayAuth>('POST /cps/union_pay/pay_auth', ({ member, params, origin }) => {
  const { status, order_no } = ownOrder(member, params.order_no)
  demand(status !== '1', '订单尚未支付')
  return { gatewayUrl: `${origin}/partner/order/${order_no}` }
})
answer<typeof api.getConsultationUrl>('POST /cps/cy/xAccess', ({ origin }) => ({ code: 1, data: `${origin}/partner/doctor` }))
answer<typeof api.notifyChargingPilePay>('POST /cps/charging_station/order_pay_notify', () => null)
// An older service, with replies of its own.
server.post('/api/cps/hdz/create_order', async c => {
  const member = memberOf(c.req.header('token') ?? '')
  if (!member) return c.json({ code: 401, msg: '请先登录', data: null })
  const { bizNo, totalGoodsAmount } = await readParams(c)
  if (!bizNo || !Number(totalGoodsAmount)) return c.json({ status: 1, message: '订单信息有误', data: null })
  return c.json({ status: 0, message: '', data: allianceOrder(member, bizNo, Number(totalGoodsAmount).toFixed(2)) })
})
server.get('/api/cps/hdz/get_login_url', c => {
  const member = memberOf(c.req.header('token') ?? '')
  if (!member) return c.json({ code: 401, msg: '请先登录', data: null })
  return c.json({
    status: 0,
    message: '',
    data: { url: `${new URL(c.req.url).origin}/partner/shop/${member.member_id}`, jutuike_pub_id: '1001' },
  })
})
answer<typeof pages.getTravelUrl>('POST /cps/sl/xAccess', ({ member, origin }) => `${origin}/partner/shop/${member.member_id}`)
answer<typeof pages.getChannelUrl>('GET /cps/ht/channelUrl', ({ member, origin }) => `${origin}/partner/shop/${member.member_id}`)

// ---- the partners' own pages ----

/** A partner hands an order over once. */
function allianceOrder(member: Pick<Member, 'member_id'>, bizNo: string, money: string) {
  const known = orders.list.find(one => one.more.bizNo === bizNo)
  const { order_no } =
    known ?? addPartnerOrder(member, money, { channelId: 0, tradeNo: bizNo, bizNo, items: [item(10, '联盟商城商品', money, '🛍️', '联盟')] })
  return { orderNo: order_no, tradeNo: bizNo }
}
server.post('/partner/shop/:member_id', c => {
  const order = allianceOrder({ member_id: Number(c.req.param('member_id')) }, `HDZ${randomKey()}`, '26.80')
  const message = JSON.stringify({ type: 'pay', queryString: String(new URLSearchParams(order)) })
  return c.html(
    page(
      '联盟商城',
      `<h2>订单已提交</h2><script>const message = ${message}
    if (window.mobileApp) mobileApp.postMessage({ detail: message }); else parent.postMessage(message, '*')</script>`,
    ),
  )
})
server.get('/partner/shop/:member_id', c =>
  c.html(
    page(
      '联盟商城',
      '<h2>联盟商城</h2><p>芝士葡萄一杯</p><form method="post"><button style="font:inherit;padding:12px 48px">￥26.80 立即购买</button></form>',
    ),
  ),
)

server.get('/partner/order/:order_no', c => {
  const { order_no, order_money, status, more } = orders.list.find(one => one.order_no === c.req.param('order_no')) ?? refuse('订单不存在')
  return c.html(
    page(
      '订单详情',
      `<h2>${status === '1' ? '待付款' : '已支付'}</h2><p>${(more as PartnerOrder).items?.[0]?.productName ?? ''}</p><p>订单号：${order_no}<br>金额：￥${order_money}</p>`,
    ),
  )
})
server.get('/partner/doctor', c => c.html(page('在线问诊', '<h2>您好，我是值班医生</h2><p>请描述您的症状。</p>')))
