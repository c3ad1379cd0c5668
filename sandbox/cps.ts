import type * as pages from '../src/addon/cps/api'
import type * as api from '../src/api/cps'
import { toFen } from '../src/utils/money'
import { answer, readParams, server } from './answer'
import { demand, randomKey, refuse } from './basics'
import { openConsultation } from './doctor'
import { page } from './outside'
import { picture } from './pictures'
import { type Member, memberByToken } from './state/members'
import { orders, ownOrder } from './state/orders'
import {
  addPartnerOrder,
  channelOrders,
  partnerOrderItem,
  ownPartnerOrder,
  type PartnerOrder,
  partnerOrderReply,
  channelTabs,
} from './state/partner-orders'
import { ownPerson, persons, personsOf, savePerson } from './state/persons'
import { isVerified } from './state/realNames'

// ---- endpoints of all partner services; state/partner-orders.ts shows how to add a service ----

answer<typeof api.getCpsOrderStatusList>('GET /cps/order_status', ({ params }) =>
  channelTabs(params.channelId),
)
answer<typeof api.getCpsOrderList>('GET /cps/order_list', ({ member, params, page }) =>
  page(channelOrders(member, params.channelId, params.status)),
)
answer<typeof api.getCpsOrderInfo>('GET /cps/order_info', ({ member, params }) =>
  partnerOrderReply(ownPartnerOrder(member, params.orderId)),
)

const configs: Record<string, { mobile: string; banner: string[] } | undefined> = {
  cps_dry_cleaning: {
    mobile: '400-800-1234',
    banner: [picture('banner', '🧥👟', '衣鞋精洗', '上门取件，免费邮寄')],
  },
  cps_flower: {
    mobile: '400-800-5678',
    banner: [picture('banner', '💐🌷', '鲜花速递', '同城当日送达')],
  },
  cps_ticket: {
    mobile: '400-800-9012',
    banner: ['🏞️', '🎡', '🏯'].map(emoji => picture('goods', emoji)),
  },
}
answer<typeof api.getCpsConfig>(
  'GET /cps/config',
  ({ params }) => ({ value: configs[params.channel] ?? refuse('渠道不存在') }),
  {
    visitor: true,
  },
)

// ---- saved persons ----

answer<typeof api.getCpsMemberList>('GET /cps/member/list', ({ member, params }) =>
  personsOf(member, params.channel_id),
)
answer<typeof api.getCpsMemberInfo>('GET /cps/member/info', ({ member, params }) =>
  ownPerson(member, params.channel_id, params.id),
)
answer<typeof api.saveCpsMember>(
  'POST /cps/member/modify',
  ({ member, params }) => savePerson(member, params as api.CpsMemberForm),
  {
    msg: '保存成功',
  },
)
answer<typeof api.deleteCpsMember>(
  'POST /cps/member/del',
  ({ member, params }) => {
    const person = ownPerson(member, params.channel_id, params.id)
    persons.list = persons.list.filter(other => other !== person)
  },
  { msg: '删除成功' },
)

// ---- payment page ----

answer<typeof api.getCpsPayOrder>('POST /cps/getOrder', ({ member, params, origin }) => {
  const { order_no, order_money } =
    params.orderNo === 'CONSULT' ? openConsultation(member) : ownOrder(member, params.orderNo)
  return {
    orderNo: order_no,
    payAmount: order_money,
    resultPageUrl: `${origin}/partner/order/${order_no}`,
  }
})
answer<typeof api.createSlOrder>('POST /cps/sl/createOrder', ({ member, params, origin }) => {
  const { title, name, emoji } = offerOf('travel')
  const { order_no } = addPartnerOrder(member, params.pay_amount, {
    channelId: 0,
    items: [partnerOrderItem(9, name, params.pay_amount, emoji, title)],
  })
  return {
    orderNo: order_no,
    detailUrl: `${origin}/partner/order/${order_no}`,
    pay_type: 'balancepay',
  }
})
answer<typeof api.getConsultationUrl>('POST /cps/cy/xAccess', ({ origin }) => ({
  code: 1,
  data: `${origin}/partner/doctor`,
}))
answer<typeof api.notifyChargingPilePay>('POST /cps/charging_station/order_pay_notify', () => null)
// An older service with its own reply format: `status` and `message` instead of `code` and `msg`.
server.post('/api/cps/hdz/create_order', async c => {
  const member = memberByToken(c.req.header('token') ?? '')
  if (!member) return c.json({ code: 401, msg: '请先登录', data: null })
  const { bizNo, totalGoodsAmount } = await readParams(c)
  if (!bizNo || !Number(totalGoodsAmount))
    return c.json({ status: 1, message: '订单信息有误', data: null })
  return c.json({
    status: 0,
    message: '',
    data: allianceOrder(member, bizNo, Number(totalGoodsAmount).toFixed(2)),
  })
})
server.get('/api/cps/hdz/get_login_url', c => {
  const member = memberByToken(c.req.header('token') ?? '')
  if (!member) return c.json({ code: 401, msg: '请先登录', data: null })
  return c.json({
    status: 0,
    message: '',
    data: {
      url: `${new URL(c.req.url).origin}/partner/shop/mall/${member.member_id}`,
      jutuike_pub_id: '1001',
    },
  })
})
answer<typeof pages.getTravelUrl>('POST /cps/sl/xAccess', ({ member, origin }) => {
  demand(isVerified(member), '请先完成实名认证', 1002)
  return `${origin}/partner/shop/travel/${member.member_id}`
})
answer<typeof pages.getChannelUrl>(
  'GET /cps/ht/channelUrl',
  ({ member, origin }) => `${origin}/partner/shop/charging/${member.member_id}`,
)

// ---- the partners' own pages ----

/** The product that each partner sells. */
const offers: Record<
  string,
  { title: string; name: string; price: string; emoji: string } | undefined
> = {
  mall: { title: '联盟商城', name: '芝士葡萄一杯', price: '26.80', emoji: '🛍️' },
  travel: { title: '商旅出行', name: '杭州—上海 高铁二等座', price: '73.00', emoji: '🚄' },
  charging: { title: '充电桩', name: '文三路充电站 快充 20 度', price: '24.00', emoji: '🔌' },
}
const offerOf = (kind: string) => offers[kind] ?? refuse('页面不存在')

/**
 * Creates an order for a partner. If the partner sends the same order again, returns the existing
 * order.
 */
function allianceOrder(
  member: Pick<Member, 'member_id'>,
  bizNo: string,
  money: string,
  { title, name, emoji } = offerOf('mall'),
) {
  const createOrder = () =>
    addPartnerOrder(member, money, {
      channelId: 0,
      tradeNo: bizNo,
      bizNo,
      items: [partnerOrderItem(10, name, money, emoji, title)],
    })
  const existingOrder = orders.list.find(order => order.more.bizNo === bizNo)
  const { order_no } = existingOrder ?? createOrder()
  return { orderNo: order_no, tradeNo: bizNo }
}
server.post('/partner/shop/:kind/:member_id', c => {
  const { kind, member_id } = c.req.param()
  const offer = offerOf(kind)
  // The app's payment page creates travel orders, so send it the order data without creating an
  // order here.
  const travelOrder = () => ({
    product: 'train',
    action: 'pay',
    orderId: randomKey(),
    amount: String(toFen(offer.price)),
  })
  const order =
    kind === 'travel'
      ? travelOrder()
      : allianceOrder({ member_id: Number(member_id) }, `HDZ${randomKey()}`, offer.price, offer)
  const message = JSON.stringify({ type: 'pay', queryString: String(new URLSearchParams(order)) })
  return c.html(
    page(
      offer.title,
      `<h2>订单已提交</h2><script>const message = ${message}
    if (window.mobileApp) mobileApp.postMessage({ detail: message }); else parent.postMessage(message, '*')</script>`,
    ),
  )
})
server.get('/partner/shop/:kind/:member_id', c => {
  const { title, name, price } = offerOf(c.req.param('kind'))
  return c.html(
    page(
      title,
      `<h2>${title}</h2><p>${name}</p><form method="post"><button>￥${price} 立即购买</button></form>`,
    ),
  )
})

server.get('/partner/order/:order_no', c => {
  const { order_no, order_money, status, more } =
    orders.list.find(order => order.order_no === c.req.param('order_no')) ?? refuse('订单不存在')
  const productName = (more as PartnerOrder).items?.[0]?.productName ?? ''
  const statusName = status === '1' ? '待付款' : '已支付'
  return c.html(
    page(
      '订单详情',
      `<h2>${statusName}</h2><p>${productName}</p><p>订单号：${order_no}<br>金额：￥${order_money}</p>`,
    ),
  )
})
server.get('/partner/doctor', c =>
  c.html(page('在线问诊', '<h2>您好，我是值班医生</h2><p>请描述您的症状。</p>')),
)
