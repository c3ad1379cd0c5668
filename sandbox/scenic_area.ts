/*
 * Answers the requests of a ticket shop for scenic spots: searching for spots, reading ticket
 * prices and time slots, managing visitors, and ordering. Spots and tickets come from constant
 * tables, and the slots of a date are computed from its distance to today, so none of these are
 * stored. What changes is kept in the shared lists of persons and orders. Placing an order
 * computes the slots of the chosen date again, checks the visitor's ID card against `bookedOn`,
 * and then calls `addPartnerOrder`. The rules registered for channel 16 describe what follows
 * payment or cancellation.
 */
import dayjs from 'dayjs'
import type * as api from '../src/addon/scenic_area/api'
import type { CpsMemberChannel, CpsMemberForm } from '../src/api/cps'
import { formatMoney } from '../src/utils/money'
import { answer } from './answer'
import { dateInDays, demand, refuse } from './basics'
import { distanceBetween } from './map'
import { picture } from './pictures'
import { orders } from './state/orders'
import {
  addChannel,
  addPartnerOrder,
  cancelPartnerOrder,
  changeLater,
  seedPartnerOrders,
} from './state/partner-orders'
import { ownPerson, persons, personsOf, savePerson, seedPerson } from './state/persons'

const hotCities = ['北京', '上海', '杭州', '成都', '西安', '南京', '厦门', '三亚'].map(
  cityName => ({ cityName }),
)
answer<typeof api.getHotCities>('GET /cps/ticket/city_list', () => hotCities, { visitor: true })

/**
 * The position gives the ID, and the fourth column of `spots` refers to it: 2 stands for 主题乐园. Add
 * new groups at the end, or the spots change category.
 */
const categories = ['自然风光', '主题乐园', '人文古迹'].map((groupName, index) => ({
  groupName,
  groupExtra: { id: index + 1 },
}))
answer<typeof api.getProductCategories>('GET /cps/ticket/product_cate', () => categories, {
  visitor: true,
})

/**
 * Used both in the table and in the availability check, which compares names, so the two can't
 * drift apart.
 */
const soldOut = '钱塘夜游'
const spots = (
  [
    ['云栖湿地公园', '杭州', '🏞️', 1, 80, 4.8, '西湖区天目山路 518 号', '120.063,30.266'],
    ['湖滨欢乐世界', '杭州', '🎡', 2, 199, 4.6, '萧山区风情大道 255 号', '120.237,30.153'],
    ['南山古寺', '杭州', '🏯', 3, 45, 4.9, '西湖区南山路 15 号', '120.149,30.231'],
    ['龙井茶园', '杭州', '🍵', 1, 0, 4.5, '西湖区龙井路 88 号', '120.112,30.224'],
    [soldOut, '杭州', '🛳️', 1, 128, 4, '上城区之江路 1 号', '120.212,30.241'],
    ['富春山居古村', '杭州', '🏡', 3, 60, 4.4, '富阳区江滨东大道', ''],
    ['浦江海洋馆', '上海', '🐬', 2, 160, 4.7, '浦东新区滨江大道 300 号', '121.502,31.24'],
    ['竹海熊猫谷', '成都', '🐼', 1, 55, 4.9, '成华区熊猫大道 75 号', '104.146,30.733'],
    ['故宫博物院', '北京', '🏛️', 3, 60, 5, '东城区景山前街 4 号', '116.397,39.918'],
    ['古城墙', '西安', '🏰', 3, 54, 4.7, '碑林区南大街 2 号', '108.947,34.251'],
    ['梅花山', '南京', '🌸', 1, 70, 4.6, '玄武区石象路 7 号', '118.84,32.05'],
    ['海上花园', '厦门', '🌺', 1, 35, 4.5, '思明区环岛南路 9 号', '118.11,24.43'],
    ['椰风湾', '三亚', '🏝️', 1, 136, 4.8, '海棠区海棠南路 6 号', '109.73,18.31'],
  ] as const
).map(([poiName, cityName, emoji, category, displayPrice, rating, address, location], index) => ({
  id: index + 1,
  poiName,
  cityName,
  category,
  displayPrice,
  rating,
  location,
  poiAddress: `${cityName}市${address}`,
  pictures: [picture('frame', emoji), picture('goods', emoji, 2), picture('goods', emoji, 3)],
}))
type Spot = (typeof spots)[number]
/**
 * Accepts an ID as text or number. Unknown IDs end in `refuse`, so callers can use the result
 * without checking it.
 */
const spotOf = (id: unknown) => spots.find(spot => spot.id === Number(id)) ?? refuse('景点不存在')

const notes = {
  instruction:
    '<p><b>入园方式：</b>凭入园码或本人身份证直接入园。</p><p><b>开放时间：</b>08:30 至 17:00，16:30 停止入园。</p>',
  attention:
    '<p>门票仅限所选日期和场次使用，每个身份证每天限购一张。</p><p>1.2 米以下儿童须由成人陪同。</p>',
  refundDescription: '<p>未使用的门票可随时取消，款项原路退回。</p>',
}
/** Returns the tickets of a spot. A ticket's ID is the spot's ID followed by a digit. */
const ticketsOf = ({ id, displayPrice, pictures }: Spot) =>
  ['成人票', '成人票（含观光车和讲解）'].map((name, index) => ({
    productID: id * 10 + index + 1,
    name,
    deductPrice: formatMoney(displayPrice + index * 30),
    imageList: [{ imageUrl: pictures[0] }],
    ...notes,
  }))
/**
 * Builds the tickets of all spots and picks one by ID. For example, 12 is the second ticket of
 * spot 1, at 80 + 30 = 110.
 */
const ticketOf = (id: unknown) =>
  spots.flatMap(ticketsOf).find(({ productID }) => productID === Number(id)) ?? refuse('门票不存在')

/**
 * Gives the distance divided by 1000, with one decimal. The result is undefined if the request has
 * no coordinates or the spot has an empty `location`, as 富春山居古村 does.
 */
const distanceOf = ({ location }: Spot, { longitude, latitude }: Record<string, string>) =>
  location && longitude && latitude
    ? Number((distanceBetween(location, `${longitude},${latitude}`) / 1000).toFixed(1))
    : undefined
/** Returns the value by which spots are sorted, in ascending order. */
function rankOf(spot: Spot, params: Record<string, string>) {
  const { filtration_star, dm_sort, price_sort } = params
  // Ratings are negated because the sort is ascending: 4.9 becomes -4.9 and comes before -4.8.
  // This choice wins if `price_sort` is sent as well.
  if (filtration_star || dm_sort) return -spot.rating
  if (price_sort) return spot.displayPrice
  // Spots without a distance count as 9999 and so go behind nearer ones. If the request has no
  // coordinates, every spot gets 9999, and the stable sort keeps the order of the table.
  return distanceOf(spot, params) ?? 9999
}
function findSpots(params: Record<string, string>) {
  const { city_name, category_id, poi_name = '' } = params
  // `filter` returns a new array, so the sort doesn't reorder `spots` itself, from which the
  // seeded orders pick by index. The requested city may be longer than the name in the table: 杭州市
  // matches 杭州. Filters that are missing or empty let every spot pass.
  return spots
    .filter(
      ({ cityName, category, poiName }) =>
        (!city_name || city_name.startsWith(cityName)) &&
        (!category_id || category === Number(category_id)) &&
        poiName.includes(poi_name),
    )
    .sort((a, b) => rankOf(a, params) - rankOf(b, params))
}
const spotEntry = ({ id, poiName, pictures, rating, displayPrice }: Spot) => ({
  id,
  poiName,
  coverImageUrl: pictures[0],
  rating,
  displayPrice: formatMoney(displayPrice),
})

answer<typeof api.getScenicList>(
  'GET /cps/ticket/scenic_list',
  ({ params, page }) => {
    const { data, total } = page(findSpots(params))
    return {
      rows: data.map(spot => ({ ...spotEntry(spot), distance: distanceOf(spot, params) })),
      total,
    }
  },
  { visitor: true },
)
answer<typeof api.getTicketProductList>(
  'GET /cps/ticket/product_list',
  ({ params, page }) => {
    const { data, total } = page(findSpots(params))
    return {
      rows: data.map(spot => ({ ...spotEntry(spot), id: ticketsOf(spot)[0].productID })),
      total,
    }
  },
  { visitor: true },
)
answer<typeof api.checkTicketAvailable>(
  'POST /cps/ticket/is_has_ticket',
  ({ params: { type, topic_id } }) => {
    // `topic_id` is the ID of a spot (type 1) or of a ticket. A ticket's ID begins with the spot's
    // ID.
    const spotId = Number(type) === 1 ? topic_id : Math.floor(topic_id / 10)
    // The answer depends on the spot alone, not on a date. Ticket 51 leads to spot 5, which is the
    // sold-out one, while days without stock show up only in `slotsOf`.
    return { is_has: spotOf(spotId).poiName !== soldOut }
  },
  { visitor: true },
)
answer<typeof api.getScenicInfo>(
  'GET /cps/ticket/scenic_info',
  ({ params }) => {
    const spot = spotOf(params.scenic_id)
    const { poiName, cityName, poiAddress, pictures, location, category } = spot
    // An empty `location` splits into a single empty string, so the longitude is then empty and
    // the latitude undefined.
    const [longitude, latitude] = location.split(',')
    // `coverImageUrl` must come after the spread, because it replaces the single picture from
    // `spotEntry` with all pictures, joined by commas.
    const travelScenicArea = {
      ...spotEntry(spot),
      coverImageUrl: pictures.join(),
      cityName,
      poiAddress,
      longitude,
      latitude,
      distance: distanceOf(spot, params),
      inAdvanceTimeDesc: category === 2 ? '' : '请提前预约入园时段',
      poiDesc: `<p>${poiName}是${cityName}广受欢迎的去处，四季景色各异，适合全家出游，建议游玩 3 至 4 小时。</p>`,
    }
    return { travelScenicArea, productLists: ticketsOf(spot) }
  },
  { visitor: true },
)
answer<typeof api.getTicketInfo>(
  'GET /cps/ticket/ticket_info',
  ({ params }) => [ticketOf(params.product_id)],
  { visitor: true },
)

/**
 * Returns the time slots of a day. In each week from today, the third day is closed and the fourth
 * is sold out. Today's morning is sold out, too.
 */
function slotsOf(productId: unknown, date: string) {
  const { deductPrice } = ticketOf(productId)
  // Both conditions below count from today, so the calendar moves along each day: 2 and 9 days
  // ahead are closed, 3 and 10 days ahead are sold out.
  const daysAhead = dayjs(date).diff(dateInDays(0), 'day')
  const isClosed = daysAhead % 7 === 2
  const isSoldOut = daysAhead % 7 === 3
  // A closed day has no slots at all, whereas a sold-out day keeps both slots with a stock of 0.
  // Ordering relies on this difference to give the right message.
  return (isClosed ? [] : ['08:30-12:00', '12:00-16:30']).map((name, index) => {
    const isThisMorning = daysAhead === 0 && index === 0
    // `packageID` consists of the digits of the date, and `resourceID` is the position of the slot
    // within the day. Together they identify a slot, and an order must send back both. `date`
    // therefore has to be in the form YYYY-MM-DD.
    return {
      name,
      stock: isSoldOut || isThisMorning ? 0 : 50,
      deductPrice,
      packageID: Number(date.replaceAll('-', '')),
      resourceID: index + 1,
      maxQuantity: 5,
    }
  })
}
/** Returns the ID card numbers of all visitors with a ticket for the day, paid or not. */
const bookedOn = (date: string) =>
  orders.list
    .filter(({ status, more }) => status !== '-1' && more.productList?.useDate === date)
    .map(({ more }) => more.id_card)
answer<typeof api.getTicketPrices>(
  'GET /cps/ticket/ticket_price',
  ({ params }) =>
    Array.from({ length: Number(params.day) }, (_, index) => {
      // Index 0 is the requested date itself, so `day` counts it too. Without `day`, the length is
      // NaN and the list is empty.
      const date = dayjs(params.date).add(index, 'day').format('YYYY-MM-DD')
      return { date, time_list: slotsOf(params.product_id, date) }
    }),
  { visitor: true },
)

// ---- visitors: stored with the persons of other services, but with endpoints of their own ----

const channel_id = 16 as CpsMemberChannel
seedPerson(
  { member_id: 1001 },
  { channel_id, name: '岚小栖', id_card: '330106199203150027', phone: '13800138000', gender: 'F' },
)

answer<typeof api.touristCalls.list>('GET /cps/ticket/tourist_list', ({ member }) =>
  personsOf(member, channel_id),
)
answer<typeof api.touristCalls.info>('GET /cps/ticket/tourist_info', ({ member, params }) =>
  ownPerson(member, channel_id, params.id),
)
// `channel_id` comes last, so a value in the request can't move the visitor to another channel.
answer<typeof api.touristCalls.save>(
  'POST /cps/ticket/tourist_modify',
  ({ member, params }) => savePerson(member, { ...params, channel_id } as CpsMemberForm),
  { msg: '保存成功' },
)
answer<typeof api.touristCalls.remove>(
  'POST /cps/ticket/tourist_del',
  ({ member, params }) => {
    // The filter below compares object identity, so it depends on `ownPerson` returning the stored
    // object and not a copy.
    const tourist = ownPerson(member, channel_id, params.id)
    persons.list = persons.list.filter(person => person !== tourist)
  },
  { msg: '删除成功' },
)

// ---- orders ----

addChannel(16, {
  states: [
    [0, '待付款'],
    [1, '待出票'],
    [2, '待使用'],
    [3, '退款中'],
    [4, '已退款'],
    [5, '已完成'],
  ],
  tabs: [1, 2, 3, 4, 5],
  unpaid: 0,
  paid: 1,
  cancelled: 3,
  cancellable: [1, 2],
  // Copies the existing `productList` and adds the code to it. The copy keeps `useDate`, which
  // `bookedOn` needs to find the ticket after the change.
  afterPaying: order =>
    changeLater(order, 10, {
      status: 2,
      productList: { ...order.more.productList, qrcode: `upload/code/${order.order_no}` },
    }),
  // Takes the order on from 退款中 (3), the status set as `cancelled` above, to 已退款 (4).
  afterCancelling: order => changeLater(order, 10, { status: 4 }),
})

/**
 * The date of use is derived from `days` so that it fits the status. Order 6301 with 1 day is for
 * 3 days from today and still 待使用; order 6302 with 20 days was for 16 days ago and is 已完成.
 */
function seed(id: number, status: number, { poiName, pictures, displayPrice }: Spot, days: number) {
  const useDate = dateInDays(4 - days)
  const productList = {
    name: poiName,
    pic: pictures[0],
    explanation: notes.instruction,
    useDate,
    endDate: useDate,
    qrcode: `upload/code/CPS${id}`,
  }
  return { id, status, days, money: formatMoney(displayPrice), productList }
}
seedPartnerOrders(16, () => [seed(6301, 2, spots[1], 1), seed(6302, 5, spots[2], 20)])

answer<typeof api.createScenicOrder>('POST /cps/ticket/order_create', ({ member, params }) => {
  const {
    product_id,
    use_date,
    package_id,
    resource_id,
    deduct_price,
    tourist,
    name,
    pic,
    explanation,
  } = params
  // The slot is computed afresh rather than taken from the request, so stock and price are those
  // that hold now.
  const slot = slotsOf(product_id, use_date).find(
    ({ resourceID }) => resourceID === Number(resource_id),
  )
  // Must be the first check. On a closed day `slot` is undefined, which fails here; the stock
  // check would otherwise report the slot as fully booked. It also catches a `package_id` that
  // belongs to another date.
  demand(slot?.packageID === Number(package_id), '该场次不在所选日期')
  demand(slot?.stock, '该场次已约满')
  // The price that the client sends must still be that of the ticket. Both sides are formatted by
  // `formatMoney` before they are compared.
  demand(slot.deductPrice === formatMoney(deduct_price), '票价已变动，请重新选择')
  const { id_card } = ownPerson(member, channel_id, tourist[0]?.id)
  // `bookedOn` doesn't look at the spot, so the limit is one ticket per ID card and day across all
  // spots.
  demand(!bookedOn(use_date).includes(id_card), '该游客当天已有门票')
  // There is no `qrcode` yet, since `afterPaying` adds it. `useDate` here and `id_card` below are
  // what `bookedOn` reads when the same visitor orders again.
  const productList = { name, pic, explanation, useDate: use_date, endDate: use_date }
  const { order_no } = addPartnerOrder(member, formatMoney(deduct_price), {
    channelId: 16,
    productList,
    id_card,
    resource_id,
  })
  return { orderNo: order_no }
})
answer<typeof api.cancelScenicOrder>(
  'POST /cps/ticket/order_cancel',
  ({ member, params }) => cancelPartnerOrder(member, params.order_code, 16),
  {
    msg: '取消成功',
  },
)
