/*
 * Answers the requests of the home-service pages: the catalogue, the bookable time slots and the
 * orders on channel 23. A text table becomes `services` at load, and the detail and order requests
 * find their entry there through findService. An order occupies a slot through its goodsBid and
 * `booked` fields. bookingDays reads these back from the shared order list, both to show the slots
 * and to check the chosen one before an order is added.
 */
import type * as api from '../src/addon/housewifery/api'
import type { MemberAddress } from '../src/api/address'
import { formatMoney } from '../src/utils/money'
import { answer } from './answer'
import { dateInDays, demand, parseTable, refuse } from './basics'
import { picture } from './pictures'
import { addresses, ownAddress } from './state/addresses'
import { orders } from './state/orders'
import {
  addChannel,
  addPartnerOrder,
  cancelPartnerOrder,
  changeLater,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
} from './state/partner-orders'

// Columns: emoji, category ID, name, description, variants with their prices in yuan.
const table = `
  🧹|1|日常清洁|地面、桌面和厨卫表面，自带工具|2 小时:99 3 小时:139 4 小时:179
  🧽|1|深度清洁|厨房油污和卫生间水垢一次清走|60㎡ 以内:299 100㎡ 以内:429
  🪟|1|玻璃清洁|内外双面，含窗框和纱窗|10㎡:129 20㎡:229
  🍳|2|上门做饭|家常菜，做完收拾灶台|四菜一汤:88 六菜一汤:128
  🥘|2|家宴做饭|提前商定菜单，可代买食材|八人桌:368
  ❄️|3|空调清洁|拆洗滤网，高温蒸汽除菌|挂机:89 柜机:129
  🧺|3|洗衣机清洁|拆洗内筒，除垢除味|波轮:109 滚筒:169
  👕|4|衣橱整理|按季节分类收纳|3 小时:199
  🔧|5|管道疏通|马桶、地漏和水槽|一处:79
`
const services = parseTable(table).map(
  ([emoji, category_id, goodsName, goodsDesc, sizes], index) => {
    // Follows the row's place, so a row inserted in the middle changes the IDs of the services
    // after it.
    const id = 2301 + index
    // Each match skips one leading space and takes the shortest text up to a colon and digits, so
    // names may contain spaces: "2 小时:99 3 小时:139" gives 2 小时 at 99 and 3 小时 at 139. Prices must
    // be whole yuan. Number is needed for the market price, as adding 30 to text would append it.
    const goodsAttributeVOList = [...sizes.matchAll(/ ?(.+?):(\d+)/g)].map(
      ([, specDesc, price], size) => ({
        goodsAttributeId: id * 10 + size,
        specDesc,
        salePrice: formatMoney(price),
        marketPrice: formatMoney(Number(price) + 30),
      }),
    )
    // The list sends these entries whole, with the data of the detail page already in `details`.
    return {
      goodsBid: `JZ${id}`,
      category_id,
      goodsName,
      goodsDesc,
      details: {
        id,
        goodsName,
        goodsDesc,
        iconUrl: picture('goods', emoji),
        goodsAttributeVOList,
        goodsBannerList: [
          { imageUrl: picture('goods', emoji) },
          { imageUrl: picture('goods', '🏠') },
        ],
        serveDetailInfo: `<p>${goodsDesc}。服务人员均经过培训，持证上门。</p><img alt="" src="${picture('banner', emoji, goodsName, '不满意可返工')}">`,
        serviceDescription: '<p>请提前一天预约；服务开始前可免费取消。</p>',
      },
    }
  },
)

answer<typeof api.getHousekeepingGoodsPage>(
  'GET /cps/housekeeping/get_base_goods_page',
  ({ params: { category_id, goods_name = '' }, page }) => {
    // Categories are compared as text, the form they have in the table. Without a category or a
    // name that condition lets each service through.
    const { data, total } = page(
      services.filter(
        service =>
          (!category_id || service.category_id === category_id) &&
          service.goodsName.includes(goods_name),
      ),
    )
    // This endpoint's reply calls the rows `records`, so the page's `data` is renamed.
    return { records: data, total }
  },
  { visitor: true },
)

/**
 * The ID is the place in this list and must agree with the category column of the table, where 1
 * is cleaning and 5 is repairs. The name must not contain a space, since only the second part is
 * kept.
 */
const categories = ['🧹 保洁', '🍳 做饭', '❄️ 家电清洗', '👕 收纳', '🔧 维修'].map((row, index) => {
  const [emoji, name] = row.split(' ')
  return { id: index + 1, name, icon: picture('icon', emoji) }
})
/**
 * Accepts either form of the key, JZ2301 or 2301, as text or as a number.
 */
const findService = (key: unknown) =>
  services.find(({ goodsBid, details }) => [goodsBid, String(details.id)].includes(String(key))) ??
  refuse('服务不存在')
const visitor = { visitor: true } as const
answer<typeof api.getHousekeepingCategoryTree>(
  'GET /cps/housekeeping/category_tree',
  () => categories,
  visitor,
)
answer<typeof api.getHotServices>(
  'GET /cps/housekeeping/get_hot_list',
  () => ({ hotList: services.slice(0, 6) }),
  visitor,
)
answer<typeof api.getHousekeepingGoodsInfo>(
  'GET /cps/housekeeping/get_goods_info',
  ({ params }) => findService(params.goodsId),
  visitor,
)

// The codes do not rise with progress: an order goes from 5 through 1 and 2 to 4. Code must
// therefore not compare them by size.
addChannel(23, {
  states: [
    [5, '待付款', '请尽快完成支付'],
    [1, '待接单', '正在为您安排服务人员'],
    [2, '待服务', '服务人员将按时上门'],
    [4, '已完成', '感谢您的使用'],
    [7, '已取消', '订单已取消，已付款项将原路退回'],
  ],
  unpaid: 5,
  paid: 1,
  cancelled: 7,
  cancellable: [1, 2, 5],
  // The paid order waits in status 1 until the later change to 2.
  afterPaying: order => changeLater(order, 20, { status: 2 }),
})
/**
 * The price is passed in because it depends on the chosen variant. Name, phone and address are
 * copied as text, so the order keeps them if the address entry is edited later.
 */
function orderFields(
  { goodsName, goodsDesc, details }: (typeof services)[number],
  salePrice: string,
  address: MemberAddress,
) {
  const productList = { imageUrl: details.iconUrl, goodsName, goodsDesc, salePrice }
  return {
    productList,
    order_product_count: 1,
    receiverName: address.name,
    receiverTel: address.mobile,
    receiverAddress: address.full_address,
  }
}
// The samples carry no goodsBid or `booked`, so they occupy no time slot.
seedPartnerOrders(23, () => [
  {
    id: 6701,
    status: 2,
    money: '99.00',
    ...orderFields(services[0], '99.00', addresses.list[0]),
    buyerRemark: '家里有猫',
  },
  {
    id: 6702,
    status: 4,
    days: 15,
    money: '89.00',
    ...orderFields(services[5], '89.00', addresses.list[0]),
  },
])

/**
 * Returns the time slots of the next seven days. One order fills a slot; the third day is always
 * fully booked.
 */
function bookingDays(goodsBid: string) {
  // Looks at the orders of all members, since a slot is shared. An order with status -1 no longer
  // holds its slot, and orders of other kinds drop out because their goodsBid does not match.
  const bookedSlots = orders.list
    .filter(({ status, more }) => status !== '-1' && more.goodsBid === goodsBid)
    .map(({ more }) => more.booked)
  // Starts at 1, so today cannot be booked.
  return [1, 2, 3, 4, 5, 6, 7].map(daysAhead => {
    const day = dateInDays(daysAhead)
    // The lookup text is the day, a space and the period from 1 to 3. It must be built exactly as
    // order creation writes `booked`, or taken slots would appear free.
    const planList = ['08:00-12:00', '13:00-17:00', '18:00-21:00'].map((hours, index) => {
      const [startTime, endTime] = hours.split('-')
      return {
        startTime,
        endTime,
        type: index + 1,
        planStatus: daysAhead === 3 || bookedSlots.includes(`${day} ${index + 1}`),
      }
    })
    // Here planStatus true means full, and a day is full only when its three periods are.
    return { dateText: day, planStatus: planList.every(({ planStatus }) => planStatus), planList }
  })
}
// Without a longitude, that is before a place is chosen, there are no days to offer.
answer<typeof api.getBookingDays>('GET /cps/housekeeping/get_month_list', ({ params }) =>
  params.longitude ? bookingDays(params.goodsBid) : [],
)
answer<typeof api.createHomeServiceOrder>(
  'POST /cps/housekeeping/order_create',
  ({ member, params }) => {
    const service = findService(params.goodsId)
    const spec =
      service.details.goodsAttributeVOList.find(
        attribute => attribute.goodsAttributeId === Number(params.attributeBid),
      ) ?? refuse('规格不存在')
    // Only the first chosen time is used, and there must be at least one.
    const [{ day, dayPeriodCode }] = params.timeSources
    // The slots are worked out afresh, so one taken since the page was loaded is refused. A day
    // outside the next seven or an unknown period leaves `slot` undefined and is refused as well.
    // The period is compared strictly and must be a number.
    const slot = bookingDays(service.goodsBid)
      .find(bookingDay => bookingDay.dateText === day)
      ?.planList.find(({ type }) => type === dayPeriodCode)
    demand(slot && !slot.planStatus, '该时间段已约满')
    // The price is that of the variant found above, not one from the request. Storing goodsBid and
    // `booked` is what makes bookingDays report the slot as full from now on.
    const order = addPartnerOrder(member, spec.salePrice, {
      channelId: 23,
      ...orderFields(service, spec.salePrice, ownAddress(member, params.recAddressId)),
      buyerRemark: params.buyerRemark,
      goodsBid: service.goodsBid,
      booked: `${day} ${dayPeriodCode}`,
    })
    return { orderNo: order.order_no }
  },
)
answer<typeof api.getHomeServiceOrder>('GET /cps/housekeeping/order_info', ({ member, params }) =>
  partnerOrderReply(ownPartnerOrder(member, params.orderId, 23)),
)
answer<typeof api.cancelHomeServiceOrder>(
  'POST /cps/housekeeping/cancelOrder',
  ({ member, params }) => cancelPartnerOrder(member, params.order_id, 23),
  {
    msg: '取消成功',
  },
)
