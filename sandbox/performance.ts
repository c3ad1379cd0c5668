/*
 * Offers a catalogue of shows and sells tickets for them as partner orders on channel 21. The
 * catalogue is built once by crossing the venues with the programme, while dates, sessions and
 * prices are worked out from it on each request. An order walks the same path as the buyer: show,
 * session, seat tier, then an offer for a number of tickets, whose price must match the amount
 * sent. The show id, state and ticket details are kept in the order's `more`, from which the order
 * page is put together again.
 */
import type * as api from '../src/addon/performance/api'
import { formatMoney } from '../src/utils/money'
import { answer } from './answer'
import { dateInDays, demand, refuse } from './basics'
import { picture } from './pictures'
import { checkSmsCode } from './state/members'
import { orders } from './state/orders'
import {
  addChannel,
  addPartnerOrder,
  partnerOrderItem,
  changeLater,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
} from './state/partner-orders'
import { ownPerson } from './state/persons'

answer<typeof api.getChannelInfo>(
  'GET /cps/ht/channelInfo',
  () => ({ service_phone: '400-800-3456' }),
  { visitor: true },
)

/**
 * The order counts: a category's type is its position plus one, and the programme refers to it by
 * that number. A new entry in the middle would shift the types after it, so add at the end.
 */
const categories = Object.entries({
  演唱会: '🎤',
  话剧: '🎭',
  音乐会: '🎻',
  脱口秀: '😂',
  亲子: '🧸',
  舞蹈: '🩰',
  体育: '🏀',
  展览: '🖼️',
  戏曲: '🏮',
  音乐节: '🎸',
})
answer<typeof api.getPerformanceCategories>(
  'GET /cps/perform/cate_list',
  () =>
    categories.map(([name, emoji], index) => ({
      name,
      icon: picture('icon', emoji),
      type: index + 1,
    })),
  { visitor: true },
)

const venues = [
  {
    city: '杭州',
    code: '330100',
    venue: '杭州湖畔大剧院',
    venueAddress: '西湖区曙光路 18 号',
    longitude: 120.139,
    latitude: 30.263,
  },
  {
    city: '上海',
    code: '310100',
    venue: '上海浦江艺术中心',
    venueAddress: '黄浦区人民大道 66 号',
    longitude: 121.473,
    latitude: 31.23,
  },
  {
    city: '成都',
    code: '510100',
    venue: '成都锦官剧场',
    venueAddress: '锦江区东大街 99 号',
    longitude: 104.083,
    latitude: 30.651,
  },
]
/**
 * The third value is a category type, counted from 1, and a row without a status is ON_SALE.
 */
const programme: [
  title: string,
  kind: string,
  type: number,
  price: number,
  status?: api.PerformanceQuery['status'],
][] = [
  ['星河漫游', '巡回演唱会', 1, 380],
  ['南方来信', '年度话剧', 2, 120],
  ['四季之声', '交响音乐会', 3, 100],
  ['周末笑一笑', '脱口秀专场', 4, 80],
  ['小熊找月亮', '亲子音乐剧', 5, 60],
  ['水墨江南', '原创舞剧', 6, 180],
  ['城市之巅', '篮球邀请赛', 7, 90],
  ['光影千年', '沉浸艺术展', 8, 68],
  ['游园惊梦', '昆曲折子戏', 9, 80],
  ['山野回响', '户外音乐节', 10, 260],
  ['夏夜晚风', '民谣演唱会', 1, 280, 'PRE_SALE'],
  ['明日序曲', '跨年演唱会', 1, 480, 'WAIT_SALE'],
]
/**
 * The id joins town and row: the first show in 杭州 is 101, the third in 上海 is 203 and the last in
 * 成都 is 312. Ids stay unique while the programme has at most 99 rows. Days grow by two per row,
 * from 7 for the first to 29 for the twelfth.
 */
const shows = venues.flatMap(({ city, code, ...venue }, town) =>
  programme.map(([title, kind, type, price, status = 'ON_SALE'], index) => ({
    code,
    type,
    price,
    status,
    days: 7 + index * 2,
    detail: {
      ...venue,
      id: (town + 1) * 100 + index + 1,
      name: `《${title}》${kind}·${city}站`,
      posterUrl: picture('cover', categories[type - 1][1], title, kind),
      venueTemplate: venue.venue,
      detail: `<p>《${title}》${kind}首次来到${city}，全场约 120 分钟，含中场休息 15 分钟。</p><p><img src="${picture('frame', categories[type - 1][1])}" alt=""></p>`,
      enterRule: '一人一票，凭本人身份证和电子票入场',
      refundRule: '票品为有价证券，售出后不支持退换',
      childrenRule: '1.2 米以上儿童凭票入场',
      forbiddenGoods: '食品、饮料、专业摄录设备及易燃易爆物品',
    },
  })),
)
type Show = (typeof shows)[number]
const showOf = (id: unknown) =>
  shows.find(({ detail }) => detail.id === Number(id)) ?? refuse('演出不存在')
/**
 * Dates are worked out per request, so a show stays the same number of days ahead however long the
 * server runs. The end, two days after the start, falls on the day of the third session.
 */
const detailOf = ({ detail, days }: Show) => ({
  ...detail,
  startTime: dateInDays(days),
  endTime: dateInDays(days + 2),
})

/**
 * Returns the sessions of a show, or an empty list if ticket sales have not started. In an order,
 * each ticket after the first costs ten yuan less.
 */
const sessionsOf = ({ status, days, price }: Show) =>
  (status === 'WAIT_SALE' ? [] : ['首场', '第二场', '末场']).map((name, index) => ({
    id: index + 1,
    name,
    sessionTime: `${dateInDays(days + index)} 19:30`,
    enableQuotationDtoList: [index === 2 ? 1 : 0],
    ticketFaceList: ['看台', '内场', '前排'].map((seats, tier) => {
      // Each tier costs 100 more than the one before, so a show at 380 has faces of 380, 480 and
      // 580.
      const facePrice = price + tier * 100
      // Better seats sell in smaller lots: up to 4 tickets in the first tier, 3 in the second and
      // 2 in the third. Two tickets at 380 come to 760 - 10 = 750, and three to 1140 - 20 = 1120.
      const quantities = [1, 2, 3, 4].slice(0, 4 - tier)
      return {
        id: tier + 1,
        name: `${seats} ${facePrice}元`,
        facePrice: formatMoney(facePrice),
        sellInfoList: quantities.map(qty => ({
          qty,
          payAmount: formatMoney(facePrice * qty - 10 * (qty - 1)),
          quotationId: `Q${qty}`,
          issuanceType: 2,
        })),
      }
    }),
  }))

answer<typeof api.getPerformanceList>(
  'GET /cps/perform/performance_list',
  ({ params: { city_code, show_name = '', status, project_type }, page }) => {
    // An empty filter lets every show through. Comparing as text makes a type of 1 equal to the
    // '1' of a query string.
    const matches = (filter: unknown, value: unknown) => !filter || String(filter) === String(value)
    const { data, total } = page(
      shows.filter(
        show =>
          matches(city_code, show.code) &&
          matches(status, show.status) &&
          matches(project_type, show.type) &&
          show.detail.name.includes(show_name),
      ),
    )
    const records = data.map(show => {
      const { name, posterUrl, venue } = show.detail
      return {
        name,
        posterUrl,
        venue,
        minSellPrice: formatMoney(show.price),
        detail: detailOf(show),
      }
    })
    return { records, total }
  },
  { visitor: true },
)
answer<typeof api.getPerformanceInfo>(
  'GET /cps/perform/performance_info',
  ({ params }) => detailOf(showOf(params.id)),
  { visitor: true },
)
answer<typeof api.getPerformanceTickLine>(
  'GET /cps/perform/performance_tick_line',
  ({ params }) => ({ sessionList: sessionsOf(showOf(params.id)) }),
  {
    visitor: true,
  },
)

// ---- orders ----

addChannel(21, {
  states: [
    [0, '待付款', '请尽快完成支付'],
    [1, '待出票', '正在为您出票，请耐心等待'],
    [2, '已出票', '请凭取票信息按时入场'],
    [3, '退款中', '款项将原路退回'],
    [4, '已退款', '订单已取消，款项已退回'],
  ],
  tabs: [1, 2, 3, 4],
  unpaid: 0,
  paid: 1,
  cancelled: 4,
  // Payment puts the order in state 1, and this later change to 2 is what makes order_info hand
  // out the ticket codes.
  afterPaying: order => changeLater(order, 10, { status: 2 }),
})

/**
 * Builds the part of an order that seeds and real purchases share, with one item per ticket. The
 * default recipient serves the seeds, which pass none.
 */
function orderFields(
  { detail }: Show,
  price: number | string,
  count: number,
  { takerName = '岚小栖', takerPhone = '13800138000', quotationSourceType = 0 } = {},
) {
  const { id, name, posterUrl } = detail
  return {
    showId: id,
    items: Array.from({ length: count }, () =>
      partnerOrderItem(id, name, formatMoney(price), '🎫', '演出'),
    ),
    productList: { posterUrl, performanceName: name, quotationSourceType, takerName, takerPhone },
  }
}
// The money follows the discount rule of sessionsOf: two tickets at 380 cost 750.00, although each
// item carries the full face price.
seedPartnerOrders(21, () => [
  { id: 6201, status: 2, money: '750.00', days: 1, ...orderFields(shows[0], 380, 2) },
  { id: 6202, status: 4, money: '100.00', days: 12, ...orderFields(shows[2], 100, 1) },
])

// Creates the order only after every check has passed. Each step searches within the result of the
// one before, so a tier or an offer from another session cannot be mixed in.
answer<typeof api.createShowOrder>('POST /cps/perform/order_create', ({ member, params }) => {
  const { session_id, ticket_id, quotation_id, quantity, money, users, taker_name, taker_phone } =
    params
  const show = showOf(params.performance_id)
  const session =
    sessionsOf(show).find(({ id }) => id === Number(session_id)) ?? refuse('场次不存在')
  const face =
    session.ticketFaceList.find(({ id }) => id === Number(ticket_id)) ?? refuse('票面不存在')
  const offer = face.sellInfoList.find(
    ({ quotationId, qty }) => quotationId === quotation_id && qty === Number(quantity),
  )
  // Both sides go through formatMoney, so 750 and '750.00' agree. An offer that was not found
  // gives undefined here and is refused too, which is why the code below can use offer directly.
  demand(offer?.payAmount === formatMoney(money), '票价已变动，请重新选择')
  // A Set counts a person object once, so naming one viewer twice does not cover two tickets,
  // provided ownPerson gives the same object for the same id.
  const viewers = new Set(users.map(({ id }: { id: number }) => ownPerson(member, 21, id)))
  demand(viewers.size === offer.qty, '每张票需要一位观演人')
  // The key holds show, session and identity card but no tier, so a viewer gets one ticket per
  // session wherever the seat is.
  const seats = users.map(
    ({ id_card }: { id_card: string }) => `${show.detail.id} ${session.id} ${id_card}`,
  )
  // Orders with status '-1' free their seats again, and orders without seats, such as those of
  // other channels, add nothing.
  const takenSeats = orders.list
    .filter(({ status }) => status !== '-1')
    .flatMap(({ more }) => more.seats ?? [])
  demand(!seats.some((seat: string) => takenSeats.includes(seat)), '观演人已有本场演出票')
  // The mobile stands after the spread, so the code is checked against the recipient's phone even
  // if the request has its own mobile field.
  checkSmsCode({ ...params, mobile: taker_phone })
  const ticketRecipient = {
    takerName: taker_name,
    takerPhone: taker_phone,
    quotationSourceType: Number(params.quotation_source_type),
  }
  const order = addPartnerOrder(member, formatMoney(money), {
    channelId: 21,
    seats,
    ...orderFields(show, face.facePrice, offer.qty, ticketRecipient),
  })
  return { orderNo: order.order_no }
})

answer<typeof api.getPerformanceOrderInfo>('GET /cps/perform/order_info', ({ member, params }) => {
  const order = ownPartnerOrder(member, params.order_id, 21)
  const { showId, status, items, productList } = order.more
  const { takerName, takerPhone, ...ticket } = productList
  const { venue, venueAddress } = showOf(showId).detail
  // Each ticket gets its own code: the order number followed by 1, 2 and so on.
  const promiseMsg = items.map(
    (_: unknown, index: number) => `upload/code/${order.order_no}${index + 1}`,
  )
  // This status is the channel's own state from `more`, not order.status. Before state 2 the value
  // is undefined, and JSON leaves it out.
  const orderPromiseInfo =
    status === 2
      ? {
          promiseType: 1,
          promiseJson: { promiseMsg, guideMsg: '请在入口出示电子票二维码和本人身份证' },
        }
      : undefined
  return {
    order: partnerOrderReply(order),
    third: {
      ...ticket,
      issuanceType: 2,
      venue,
      venueAddress,
      electName: takerName,
      electPhone: takerPhone,
      orderPromiseInfo,
    },
  }
})
