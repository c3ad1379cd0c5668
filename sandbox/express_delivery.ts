/*
 * Answers the requests of the parcel shipping pages, from the courier list and the price to
 * ordering, cancelling and tracking. Orders are kept in the shared partner-order state under
 * channel 17, whose states are registered here before its sample orders are seeded. The price
 * request and order creation both go through quote, so the price shown and the price charged
 * follow the same checks and the same rule. orderFields gives sample and new orders one shape,
 * which the details request later reads back from the order's `more`.
 */
import type * as api from '../src/addon/express_delivery/api'
import type { MemberAddress } from '../src/api/address'
import { fromFen } from '../src/utils/money'
import { answer, server } from './answer'
import { dateText, daysAgo, demand, refuse } from './basics'
import { page } from './outside'
import { addresses, ownAddress } from './state/addresses'
import type { Member } from './state/members'
import {
  addChannel,
  addPartnerOrder,
  cancelPartnerOrder,
  changeLater,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
} from './state/partner-orders'

/** Couriers by code. The prices are those of the first and of each further kilogram, in fen. */
const companies: Record<string, { name: string; firstKilo: number; furtherKilo: number }> = {
  LS: { name: '岚山速运', firstKilo: 1200, furtherKilo: 200 },
  QY: { name: '栖云快递', firstKilo: 800, furtherKilo: 150 },
  YT: { name: '远途物流', firstKilo: 1000, furtherKilo: 100 },
}
/**
 * A function and not a constant, so the end time is worked out anew when an order is seeded or
 * paid. The slice keeps the first 16 characters of the text.
 */
const pickupFields = () => ({
  courierMobile: '13700002222',
  pickupEndTime: dateText(daysAgo(0) + 7200).slice(0, 16),
})

// unpaid, paid and cancelled must name codes from the list of states, and the numbers used further
// down (2 in afterPaying, 2 and 3 in isCollected) refer to the same list.
addChannel(17, {
  states: [
    [0, '待付款', '请尽快完成支付'],
    [1, '待取件', '快递员即将上门，请保持电话畅通'],
    [2, '运输中', '包裹正在路上'],
    [3, '已签收', '感谢您的使用'],
    [4, '已取消', '订单已取消，已付款项将原路退回'],
  ],
  unpaid: 0,
  paid: 1,
  cancelled: 4,
  cancellable: [1],
  // Payment adds the courier's phone and the pickup end time, which the details request passes on,
  // and then asks for a later move to status 2. From that status on, isCollected holds and a
  // waybill number and a track appear.
  afterPaying(order) {
    Object.assign(order.more, pickupFields())
    changeLater(order, 30, { status: 2 })
  },
})

function contactFields({
  name,
  mobile,
  full_address,
  area = '',
}: MemberAddress): api.ExpressManInfo {
  // Takes the shortest run ending in 市 that contains neither 省 nor 区, so 浙江省杭州市西湖区 gives 杭州市. An
  // area without 市 is used whole, and an absent one gives an empty name.
  const cityName = area.match(/[^省区]+?市/)?.[0] ?? area
  return { name, mobile, address: full_address, address_city: { city: { name: cityName } } }
}
/**
 * The courier code must be known already, since reading the name of an unknown one throws; quote
 * refuses such codes before order creation gets here. Cargo and weight go into extension, where
 * the details request looks for them.
 */
function orderFields(
  from: MemberAddress,
  to: MemberAddress,
  exp_code: string,
  cargo: string,
  weight: number,
) {
  const productList = { sendManInfo: contactFields(from), recManInfo: contactFields(to) }
  return {
    productList,
    extension: { ...productList, cargo, weight },
    expressName: companies[exp_code].name,
  }
}
// The first two addresses serve as the two ends, so the address list must hold at least two. The
// amounts follow the tariff without surcharge: 3 kg with LS is 1200 + 2 × 200 = 1600 fen, hence
// 16.00.
seedPartnerOrders(17, () => {
  const [home, otherAddress] = addresses.list
  return [
    {
      id: 7101,
      status: 1,
      money: '8.00',
      ...orderFields(home, otherAddress, 'QY', '文件', 1),
      ...pickupFields(),
    },
    {
      id: 7102,
      status: 2,
      days: 1,
      money: '16.00',
      ...orderFields(otherAddress, home, 'LS', '服饰鞋帽', 3),
      courierMobile: '13700002222',
    },
    {
      id: 7103,
      status: 4,
      days: 2,
      money: '10.00',
      ...orderFields(home, otherAddress, 'YT', '普货', 1),
    },
  ]
})

/**
 * Checks the request and prices it in fen. The first kilogram has its own price, so weight - 1
 * kilograms are charged at the further rate: LS with 3 kg to another province costs 1200 + 200 × 2
 * + 600 = 2200 fen.
 */
function quote(
  member: Member,
  { weight, exp_code, send_address_id, rec_address_id }: Record<string, any>,
) {
  const { firstKilo, furtherKilo } = companies[exp_code] ?? refuse('请选择快递公司')
  demand(weight > 0, '请选择预估重量')
  demand(send_address_id !== rec_address_id, '寄件地址与收件地址不能相同')
  const from = ownAddress(member, send_address_id)
  const to = ownAddress(member, rec_address_id)
  // The first two characters of the full address stand for the province, which is enough to tell
  // 浙江省 from 江苏省. Addresses must therefore begin with the province, or the surcharge is decided on
  // other text.
  const isSameProvince = from.full_address.slice(0, 2) === to.full_address.slice(0, 2)
  const surcharge = isSameProvince ? 0 : 600
  return { from, to, price: fromFen(firstKilo + furtherKilo * (weight - 1) + surcharge) }
}
answer<typeof api.getExpressCompanyMap>('GET /cps/express/express_company_map', () =>
  Object.fromEntries(Object.entries(companies).map(([code, { name }]) => [code, name])),
)
answer<typeof api.getExpressPrice>('POST /cps/express/express_price', ({ member, params }) => ({
  price: quote(member, params).price,
}))
answer<typeof api.createExpressOrder>('POST /cps/express/order_create', ({ member, params }) => {
  // The price is worked out again from the parcel's data, so a price sent along with the request
  // has no effect.
  const { from, to, price } = quote(member, params)
  const { order_no } = addPartnerOrder(member, price, {
    channelId: 17,
    ...orderFields(from, to, params.exp_code, params.cargo, params.weight),
  })
  return { orderNo: order_no }
})
answer<typeof api.cancelExpressOrder>(
  'POST /cps/express/order_cancel',
  ({ member, params: { order_id, reason } }) => {
    demand(reason, '请输入取消原因')
    cancelPartnerOrder(member, order_id, 17, { reason })
  },
  { msg: '取消成功' },
)

/**
 * Number lets the test take a status kept as text or as a number. Cancelled orders (4) do not
 * count as collected.
 */
const isCollected = (status: unknown) => [2, 3].includes(Number(status))
answer<typeof api.getExpressOrderInfo>('GET /cps/express/order_info', ({ member, params }) => {
  const storedOrder = ownPartnerOrder(member, params.order_id, 17)
  // Number, times and courier phone are taken from the reply form of the order, while extension
  // and expressName are read from the stored order.
  const order = partnerOrderReply(storedOrder)
  const { orderNo: orderCode, courierMobile, pickupEndTime, createtime, paytime } = order
  const { extension, expressName } = storedOrder.more
  // The waybill number is derived from the order ID, so it stays the same on each request: order
  // 7102 gives LS77007102. Before collection it is empty.
  const expNo = isCollected(order.status) ? `LS${77000000 + order.id}` : ''
  const third = {
    serviceType: '标准快递',
    cargo: extension.cargo,
    weight: extension.weight,
    orderCode,
    expNo,
    expressName,
  }
  // While `pay` is falsy, third takes that falsy value in place of the shipping details.
  return {
    order,
    third: storedOrder.pay && { ...third, courierMobile, pickupEndTime, createtime, paytime },
  }
})
answer<typeof api.getExpressTrack>(
  'GET /cps/express/order_map_log',
  ({ member, params, origin }) => {
    const { more } = ownPartnerOrder(member, params.order_id, 17)
    // Until collection the URL is null. Afterwards it leads to the page below, with the request's
    // origin put in front to make it absolute.
    return { data: { trailUrl: isCollected(more.status) ? `${origin}/partner/parcel` : null } }
  },
)
// The page takes nothing from the request, so each order shows the same three steps. The reversed
// list counts down from 3, with the latest step on top.
server.get('/partner/parcel', c =>
  c.html(
    page(
      '物流轨迹',
      '<h2>运输中</h2><ol reversed><li>快件已发往目的地分拨中心<li>快件已到达始发地分拨中心<li>快递员已上门取件</ol>',
    ),
  ),
)
