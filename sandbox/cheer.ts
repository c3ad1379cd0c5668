/*
 * Imitates a refuelling partner with two ways to pay: an order at a chosen station and pump, or a
 * prepaid payment code that the attendant scans. Both are orders of the `refuelling` channel, told
 * apart by `productList`, which only station orders have. A station order is priced by `quote` and
 * completes by itself after payment. A code order gets `is_pay_auth` once it is paid and keeps it
 * until the code page is submitted or the order is returned. Before members can buy a code, their
 * entry in `payCodeStatuses` has to reach 6.
 */
import type * as api from '../src/addon/cheer/api'
import type {
  getCpsOrderList,
  getCpsOrderStatusList,
  getGasStationList,
  unionPayAuth,
} from '../src/api/cps'
import { fromFen, toFen } from '../src/utils/money'
import { answer, server } from './answer'
import { dateText, daysAgo, demand, refuse, seeded } from './basics'
import { distanceBetween, towns } from './map'
import { page as outsidePage } from './outside'
import { picture } from './pictures'
import { type Member, seedMember } from './state/members'
import { orders, ownOrder } from './state/orders'
import {
  addChannel,
  addPartnerOrder,
  cancelPartnerOrder,
  channelOrders,
  changeLater,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
  channelTabs,
} from './state/partner-orders'
import { isVerified } from './state/realNames'

// ---- petrol stations around three cities ----

const grades = [
  { oilId: 92, oilName: '92#', oilGunNoList: [1, 2, 5, 6] },
  { oilId: 95, oilName: '95#', oilGunNoList: [3, 4, 7] },
  { oilId: 98, oilName: '98#', oilGunNoList: [8] },
]
/**
 * The position in this list determines a station's ID, prices, grades and place, so reordering
 * changes the stations that the seeded orders refer to.
 */
const brands = ['畅行', '青禾', '远驰', '通途', '顺达', '星程', '安捷', '长风']
function makeStation(
  town: (typeof towns)[number],
  townIndex: number,
  brand: string,
  index: number,
) {
  // Locations are written as longitude, then latitude.
  const [longitude, latitude] = town.location.split(',').map(Number)
  // Alternates the sides, so that the stations spread around the town instead of lining up in one
  // direction.
  const eastOrWest = index % 2 ? 1 : -1
  /** Price of the cheapest grade, in fen. */
  const lowestPrice = 712 + ((index * 7) % 10) * 5
  // Each step up in grade adds 50 fen. The member's price never exceeds the station price: the
  // first station sells 92# at 7.12 against 7.50, while the fifth charges 7.52 for both and gives
  // no discount. Stations with an odd index lack 98#, and every fourth has no logo, which clients
  // must cope with.
  return {
    id: townIndex * 100 + index + 1,
    stationId: `YZ${townIndex + 1}0${index + 1}`,
    stationName: `${brand}加油站（${town.street}站）`,
    address: `${town.district}${town.street} ${120 + index * 86} 号`,
    logo: index % 4 === 3 ? '' : picture('icon', ['🚗', '🛢️', '🚙'][index % 4]),
    min_price: fromFen(lowestPrice),
    longitude: (longitude + (index + 1) * 0.008 * eastOrWest).toFixed(3),
    latitude: (latitude + index * 0.006).toFixed(3),
    oilList: grades.slice(0, index % 2 ? 2 : 3).map((grade, step) => ({
      ...grade,
      price: fromFen(lowestPrice + step * 50),
      stationPrice: fromFen(Math.max(lowestPrice, 750) + step * 50),
      officialPrice: fromFen(768 + step * 50),
    })),
  }
}
const stations = towns.flatMap((town, townIndex) =>
  brands.map((brand, index) => makeStation(town, townIndex, brand, index)),
)

answer<typeof getGasStationList>(
  'GET /cps/gas_station/station_list',
  ({
    params: { longitude, latitude, stationId, stationName = '', oilId, filterDistance },
    page,
  }) => {
    // Without a complete position, distances are measured from the first town.
    const from = longitude && latitude ? `${longitude},${latitude}` : towns[0].location
    // Rounds to one decimal: 1234 metres become 1.2 kilometres.
    const kilometresTo = (station: (typeof stations)[number]) =>
      Math.round(distanceBetween(from, `${station.longitude},${station.latitude}`) / 100) / 10
    // A station ID takes precedence over the name, while grade and distance narrow the result in
    // both cases. Each station is copied, so distances for one request do not end up in the shared
    // list.
    const matchingStations = stations
      .map(station => ({ ...station, distance: kilometresTo(station) }))
      .filter(station =>
        stationId ? station.stationId === stationId : station.stationName.includes(stationName),
      )
      .filter(station => !oilId || station.oilList.some(oil => String(oil.oilId) === oilId))
      .filter(station => !filterDistance || station.distance <= Number(filterDistance))
    // Sorted before paging, so that the first page holds the nearest stations.
    return page(matchingStations.sort((a, b) => a.distance - b.distance))
  },
  { visitor: true },
)
// The first choice has no value, which the station list treats as no filter.
answer<typeof api.getOilChoices>(
  'GET /cps/gas_station/ild_map',
  () => [
    { name: '全部', value: '' },
    ...grades.map(({ oilId, oilName }) => ({ name: oilName, value: oilId })),
  ],
  { visitor: true },
)

// ---- orders ----

const [unpaid, usable, completed, refunded] = [1, 2, 3, 4]
// Only a paid, unused order can be cancelled, and cancelling leads to the refunded state.
addChannel('refuelling', {
  states: [
    [unpaid, '待付款', '请尽快完成支付'],
    [usable, '待使用', '请向加油员出示订单或付款码'],
    [completed, '已完成', '感谢您的使用，祝您一路平安'],
    [refunded, '已退款', '款项已原路退回'],
  ],
  unpaid,
  paid: usable,
  cancelled: refunded,
  cancellable: [usable],
  // An order from a station completes after a while. A code order stays usable, since it is
  // finished only by a scan or a return.
  afterPaying(order) {
    if (order.more.productList?.station_name) changeLater(order, 15, { status: completed })
    else order.more.is_pay_auth = 1
  },
})

/**
 * Used for both the price preview and the order, so the two cannot differ. The amount is what the
 * pump shows at the station price; the member pays for the same litres at the lower price. For 200
 * yuan of 92# at YZ101 that is 20000 / 750 = 26.67 litres, 189.87 payable and 10.13 off.
 */
function quote(stationId: string, oilId: unknown, amount: unknown) {
  const station = stations.find(station => station.stationId === stationId) ?? refuse('油站不存在')
  const oil = station.oilList.find(oil => oil.oilId === Number(oilId)) ?? refuse('油号不存在')
  const fen = toFen(String(amount))
  // Also refuses zero, negative amounts and anything that is not a number, as comparisons with
  // `NaN` are false.
  demand(fen > 0 && fen <= 200000, '加油金额须在2000元以内')
  const litres = fen / toFen(oil.stationPrice)
  // Calculates with the unrounded litres; with 26.67 the result would be 189.89 instead of 189.87.
  const payable = Math.round(litres * toFen(oil.price))
  const price = {
    discountAmount: fromFen(fen - payable),
    payableAmount: fromFen(payable),
    couponAmount: '0.00',
    totalLitre: litres.toFixed(2),
  }
  const productList = {
    station_name: station.stationName,
    total_litre: price.totalLitre,
    orderAmount: fromFen(fen),
  }
  return { oil, price, productList }
}
answer<typeof api.getGasOrderPrice>(
  'GET /cps/gas_station/order_price',
  ({ params }) => quote(params.station_id, params.oilId, params.amount).price,
  {
    visitor: true,
  },
)
answer<typeof api.createStationOrder>(
  'POST /cps/gas_station/order_create',
  ({ member, params }) => {
    const { oil, price, productList } = quote(params.stationId, params.oilId, params.orderAmount)
    // A pump belongs to one grade: number 3 delivers 95# and is refused for 92#.
    demand(oil.oilGunNoList.includes(Number(params.oilGun)), '油枪不存在')
    const { order_no } = addPartnerOrder(member, price.payableAmount, {
      channelId: 'refuelling',
      productList,
    })
    return { orderNo: order_no }
  },
)

seedMember(1460, '未实名车主')
/**
 * This member has an active payment code but is always refused with code 2001 when buying one,
 * which makes that error reproducible.
 */
const rushHourMember = seedMember(1461, '高峰期车主')
/**
 * Starts with one unused code and one used code that was partly refunded.
 */
const codeMember = seedMember(1462, '支付码车主')
const codeMark = '中石油/中石化支付码加油'
/**
 * `days` sets how long ago the refund happened; by default it is now.
 */
const refund = (refund_money: string, refund_reason: string, days = 0) => ({
  refund_money,
  refund_reason,
  refundtime: dateText(daysAgo(days)),
})
/** Returns the fields of an order for petrol worth the given amount. */
function refuelFields(stationId: string, amount: number) {
  // Prices seeded orders like real ones, always for 92#, which every station sells.
  const { price, productList } = quote(stationId, 92, amount)
  return { money: price.payableAmount, productList }
}
// Covers the completed, refunded and usable states. Order 6611 carries `is_pay_auth`, so its
// owner's status check reports 5.
seedPartnerOrders('refuelling', () => [
  { id: 6601, status: completed, days: 3, ...refuelFields('YZ101', 200) },
  { id: 6602, status: completed, days: 16, ...refuelFields('YZ104', 300) },
  {
    id: 6603,
    status: refunded,
    days: 30,
    ...refuelFields('YZ101', 400),
    ...refund(refuelFields('YZ101', 400).money, '油枪维护', 30),
  },
  {
    id: 6611,
    member_id: codeMember.member_id,
    status: usable,
    money: '300.00',
    mark: codeMark,
    is_pay_auth: 1,
  },
  {
    id: 6612,
    member_id: codeMember.member_id,
    status: completed,
    days: 9,
    money: '400.00',
    mark: codeMark,
    ...refund('36.50', '未用完的金额', 9),
  },
])

answer<typeof getCpsOrderStatusList>('GET /cps/union_pay/order_status', () =>
  channelTabs('refuelling'),
)
// The list delivers `productList` as JSON text, so clients have to parse it. Code orders have
// none, and the field is left out for them.
answer<typeof getCpsOrderList>('GET /cps/union_pay/order_list', ({ member, params, page }) =>
  page(
    channelOrders(member, 'refuelling', params.status).map(order => ({
      ...order,
      productList: JSON.stringify(order.productList),
    })),
  ),
)
answer<typeof api.getRefuelOrder>('GET /cps/union_pay/order_info', ({ member, params }) => ({
  order: partnerOrderReply(ownPartnerOrder(member, params.order_id, 'refuelling')),
}))

// ---- payment code for refuelling ----

/**
 * Status of the payment code, by member ID. 1 (default): no account; 2: account is being created;
 * 3: account is ready, but has no quota; 6: payment code can be used.
 */
export const payCodeStatuses = seeded<Record<number, number>>(() => ({
  [rushHourMember.member_id]: 6,
  [codeMember.member_id]: 6,
}))
/**
 * In yuan, and both bounds are allowed.
 */
const limits = { min: 100, max: 500 }
/**
 * Members without an entry have no account yet.
 */
const statusOf = ({ member_id }: Member) => payCodeStatuses[member_id] ?? 1

answer<typeof api.unionPayCheckStatus>('POST /cps/union_pay/check_status', ({ member }) => {
  // Read before the update, so the check that moves the account from 2 to 3 still answers 2.
  const status = statusOf(member)
  // An account that is being created (2) is ready (3) at the next check.
  if (status === 2) payCodeStatuses[member.member_id] = 3
  const hasUnused = channelOrders<api.RefuelOrder>(member, 'refuelling').some(
    order => order.is_pay_auth,
  )
  // Status 5 is never stored. It replaces 6 in the reply while the member holds a paid code that
  // has not been used, and returns to 6 once that code is used or returned.
  return {
    status: status === 6 && hasUnused ? 5 : status,
    ...limits,
    is_show_model: status === 6 && !hasUnused,
  }
})
answer<typeof api.createPayCodeUser>('POST /cps/union_pay/create_user', ({ member }) => {
  // Repeating the request does nothing, so an account that is further along is not set back to 2.
  if (statusOf(member) !== 1) return
  demand(isVerified(member), '请先完成实名认证', 1002)
  payCodeStatuses[member.member_id] = 2
})
answer<typeof api.unionPayApplyQuota>('POST /cps/union_pay/apply_quota', ({ member }) => {
  // The quota is available only in status 3, so the member must have checked the status after
  // creating the account.
  demand(statusOf(member) === 3, '当前无法申请额度')
  payCodeStatuses[member.member_id] = 6
})
answer<typeof api.createPayCodeOrder>(
  'POST /cps/union_pay/create_order',
  ({ member, params: { money, mark } }) => {
    // Comes first, so that this member gets the congestion error whatever the amount.
    demand(member.member_id !== rushHourMember.member_id, '当前支付通道较为拥挤', 2001)
    demand(statusOf(member) === 6, '请先开通支付码')
    demand(money >= limits.min && money <= limits.max, '金额超出限额')
    const { order_no } = addPartnerOrder(member, fromFen(toFen(money)), {
      channelId: 'refuelling',
      mark: mark || codeMark,
    })
    return { orderNo: order_no }
  },
)
answer<typeof unionPayAuth>('POST /cps/union_pay/pay_auth', ({ member, params, origin }) => {
  const { status, order_no } = ownOrder(member, params.order_no)
  // The page behind the returned address shows the code, so it is handed out only after payment.
  demand(status !== '1', '订单尚未支付')
  return { gatewayUrl: `${origin}/partner/fuel/${order_no}` }
})
answer<typeof api.returnPayCodeOrder>('POST /cps/union_pay/order_return', ({ member, params }) => {
  const { more, order_no, order_money } = ownPartnerOrder(member, params.order_number)
  // A code that was used or returned before is left alone, so a second request cannot refund it
  // again. Clearing the flag also makes the code page show its end notice.
  if (more.is_pay_auth)
    cancelPartnerOrder(member, order_no, 'refuelling', {
      is_pay_auth: 0,
      ...refund(order_money, '付款码未使用'),
    })
})

// Plays the partner's side: GET shows the code, and POST acts as the scan at the station.
server.on(['GET', 'POST'], '/partner/fuel/:order_no', c => {
  const { more, order_no, order_money } =
    orders.list.find(order => order.order_no === c.req.param('order_no')) ?? refuse('订单不存在')
  // The flag must still be set, otherwise a late scan would turn a refunded order into a completed
  // one. After the change, the same response already shows the end notice.
  if (c.req.method === 'POST' && more.is_pay_auth)
    Object.assign(more, { is_pay_auth: 0, status: completed })
  // Decorative stripes, identical for every order; the order number appears as text below them.
  const bars =
    'repeating-linear-gradient(90deg,#222 0 2px,#fff 0 5px,#222 0 9px,#fff 0 11px,#222 0 12px,#fff 0 17px)'
  const code = `<h2>请向加油员出示</h2><div style="height:96px;background:${bars}"></div><p>${order_no}<br>可用金额：￥${order_money}</p>
    <form method="post"><button>模拟加油站扫码</button></form>`
  const endNotice = `<h2>${more.status === completed ? '加油完成' : '付款码已失效'}</h2>`
  return c.html(
    outsidePage(
      '付款码',
      `<main style="text-align:center">${more.is_pay_auth ? code : endNotice}</main>`,
    ),
  )
})
