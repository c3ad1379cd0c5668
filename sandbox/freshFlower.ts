/*
 * Answers the flower shop's requests: the goods by group, ordering, cancelling and the trace of a
 * delivery. The shelves are turned into groups once at load, and both the catalogue replies and
 * the order total use them, so what is shown and what is charged agree. Orders are kept in the
 * shared partner-order state under channel 15, registered here before its samples are seeded.
 */
import type * as orders from '../src/addon/cps/api'
import type * as api from '../src/addon/freshFlower/api'
import type { cancelFlowerOrder } from '../src/api/cps'
import { formatMoney } from '../src/utils/money'
import { answer } from './answer'
import { picture } from './pictures'
import { ownAddress } from './state/addresses'
import { basketTotal, parcelTrace } from './state/baskets'
import {
  addChannel,
  addPartnerOrder,
  cancelPartnerOrder,
  partnerOrderItem,
  changeLater,
  seedPartnerOrders,
} from './state/partner-orders'

/**
 * The tracking number follows from the order ID, so order 6003 has LS88006003.
 */
const parcel = (id: number) => ({ logisticName: '岚山闪送', logisticNo: `LS${88000000 + id}` })

addChannel(15, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '待配送', '花艺师正在为您包扎'],
    [3, '配送中', '鲜花正在路上，请保持电话畅通'],
    [5, '已完成', '感谢您的使用'],
    [6, '已取消', '订单已取消，已付款项将原路退回'],
  ],
  unpaid: 1,
  paid: 2,
  cancelled: 6,
  cancellable: [1, 2],
  // The tracking number is present as soon as the order is paid, while the status stays 2 until
  // the later change to 3.
  afterPaying(order) {
    Object.assign(order.more, parcel(order.order_id))
    changeLater(order, 120, { status: 3 })
  },
})

/**
 * Has the shape that order creation stores: everything sent besides the order items.
 */
const extension = {
  recAddressId: 1,
  cardInfo: '愿你每天都有好心情',
  buyerRemark: '送到前请先打电话',
}
// The unpaid order has no tracking fields, in line with afterPaying, which adds them on payment.
seedPartnerOrders(15, () => [
  {
    id: 6001,
    status: 1,
    money: '168.00',
    extension,
    items: [partnerOrderItem(1, '粉玫瑰花束 19 枝', '168.00', '💐', '花束')],
  },
  {
    id: 6003,
    status: 2,
    days: 1,
    money: '99.00',
    extension,
    items: [partnerOrderItem(3, '向日葵花束', '99.00', '🌻', '花束')],
    ...parcel(6003),
  },
  {
    id: 6005,
    status: 5,
    days: 9,
    money: '258.00',
    extension,
    items: [partnerOrderItem(6, '蝴蝶兰盆栽', '258.00', '🌸', '绿植')],
    ...parcel(6005),
  },
])

answer<typeof cancelFlowerOrder>(
  'POST /cps/flower/order_cancel',
  ({ member, params }) => cancelPartnerOrder(member, params.order_id, 15),
  {
    msg: '取消成功',
  },
)

/**
 * IDs come from the position of group and row, so inserting one in the middle changes the IDs
 * after it. With `as const` each row is a tuple, which gives the price the type of a number for
 * the sum below.
 */
const shelves = {
  花束: [
    ['粉玫瑰花束 19 枝', '💐', 168],
    ['向日葵花束', '🌻', 99],
    ['红玫瑰 11 枝', '🌹', 129],
    ['郁金香花束', '🌷', 139],
  ],
  绿植: [
    ['蝴蝶兰盆栽', '🌸', 258],
    ['琴叶榕', '🪴', 89],
    ['仙人掌小盆', '🌵', 19.9],
  ],
  礼盒: [
    ['永生花礼盒', '🎁', 199],
    ['雏菊小花篮', '🌼', 79],
  ],
} as const
/**
 * The product ID is 200 plus ten per group plus the row: 仙人掌小盆, third in the second group, has
 * 212. A group can hold ten goods before its IDs run into those of the next.
 */
const groups = Object.entries(shelves).map(([groupName, rows], group) => ({
  groupId: group + 1,
  groupName,
  goods_list: rows.map(([productName, emoji, price], index) => ({
    productId: 200 + group * 10 + index,
    productName,
    productClassifyName: groupName,
    productImage: { url: picture('goods', emoji) },
    discountPrice: formatMoney(price),
    originalPrice: formatMoney(price + 30),
  })),
}))
answer<typeof api.getFlowerGroups>(
  'GET /cps/flower/cate_list',
  () => groups.map(({ groupId, groupName }) => ({ groupId, groupName })),
  {
    visitor: true,
  },
)
answer<typeof api.getFlowers>('GET /cps/flower/list_with_cate', () => groups, { visitor: true })
answer<typeof orders.createFlowerOrder>(
  'POST /cps/flower/createOrder',
  ({ member, params: { orderItems: items, ...extension } }) => {
    // Called for its check alone; the order keeps the address ID within extension.
    ownAddress(member, extension.recAddressId)
    // The total is worked out with the shop's own goods, flattened into one list across the
    // groups.
    const money = basketTotal(
      items,
      groups.flatMap(({ goods_list }) => goods_list),
    )
    const { order_no } = addPartnerOrder(member, money, { channelId: 15, items, extension })
    return { orderNo: order_no }
  },
)
answer<typeof orders.getParcelTrace>('POST /cps/flower/order_logistics', ({ member, params }) =>
  parcelTrace(member, params),
)
