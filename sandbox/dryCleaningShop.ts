/*
 * Simulates the dry cleaning shop: its catalogue, orders, cancellation and parcel tracking. Orders
 * are kept by the shared partner order state under channel 14, whose states and transitions are
 * declared here first. The endpoints check the request against the member's data or the catalogue
 * and leave storing to that state.
 */
import type * as orders from '../src/addon/cps/api'
import type * as api from '../src/addon/dryCleaningShop/api'
import type { cancelDryCleaningOrder } from '../src/api/cps'
import { formatMoney } from '../src/utils/money'
import { answer } from './answer'
import { dateInDays } from './basics'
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
 * Derives the tracking number from the order id, so it is stable: order 6004 gets LK66006004.
 */
const parcel = (id: number) => ({ logisticName: '岚山快递', logisticNo: `LK${66000000 + id}` })

addChannel(14, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '待取件', '快递员将按预约时间上门取件'],
    [3, '清洗中', '洗好后将为您免费寄回'],
    [5, '已完成', '感谢您的使用'],
    [6, '已取消', '订单已取消，已付款项将原路退回'],
  ],
  unpaid: 1,
  paid: 2,
  cancelled: 6,
  cancellable: [1, 2],
  // Paying moves the order to `paid` (2). The parcel data is added at this point, so unpaid orders
  // have none, and `changeLater` takes the order on to cleaning (3).
  afterPaying(order) {
    Object.assign(order.more, parcel(order.order_id))
    changeLater(order, 120, { status: 3 })
  },
})

const extension = { recAddressId: 1, sendAddressId: 2 }
/**
 * The prices add up to the 78.00 of order 6004 below.
 */
const suit = [
  partnerOrderItem(4, '西装套装', '48.00', '🤵', '正装'),
  partnerOrderItem(5, '衬衫', '30.00', '👔', '衣服'),
]
seedPartnerOrders(14, () => [
  {
    id: 6002,
    status: 1,
    money: '59.00',
    extension,
    items: [partnerOrderItem(2, '羽绒服精洗', '59.00', '🧥', '冬装')],
  },
  { id: 6004, status: 3, days: 2, money: '78.00', extension, items: suit, ...parcel(6004) },
  {
    id: 6006,
    status: 5,
    days: 12,
    money: '39.00',
    extension,
    items: [partnerOrderItem(7, '运动鞋清洗', '39.00', '👟', '鞋子')],
    ...parcel(6006),
  },
  {
    id: 6007,
    status: 6,
    days: 20,
    money: '29.00',
    extension,
    items: [partnerOrderItem(8, '羊毛围巾', '29.00', '🧣', '配饰')],
  },
])

answer<typeof cancelDryCleaningOrder>(
  'POST /cps/dry_cleaning/order_cancel',
  ({ member, params }) => cancelPartnerOrder(member, params.order_id, 14),
  { msg: '取消成功' },
)

const groups = ['衣服', '鞋子'].map((groupName, index) => ({ groupId: index + 1, groupName }))
/**
 * Product ids follow the position in the list, starting at 101, so new rows belong at the end. The
 * `categoryId` must agree with the `groupId` in `groups`. The original price is 20 higher, for
 * example 49.9 for 29.9.
 */
const goods = (
  [
    ['衣服', '羽绒服精洗', 59],
    ['衣服', '大衣 / 风衣', 49],
    ['衣服', '毛衣 / 针织衫', 29.9],
    ['衣服', '衬衫', 19.9],
    ['鞋子', '运动鞋清洗', 39],
    ['鞋子', '小白鞋去黄', 45],
  ] as const
).map(([categoryName, productName, price], index) => ({
  productId: 101 + index,
  productName,
  categoryName,
  categoryId: categoryName === '衣服' ? 1 : 2,
  discountPrice: formatMoney(price),
  originPrice: formatMoney(price + 20),
}))
answer<typeof api.getLaundryGroups>('GET /cps/dry_cleaning/cate_list', () => groups, {
  visitor: true,
})
// A missing `cate_id` becomes NaN, which equals no category, so the list is empty.
answer<typeof api.getLaundry>(
  'GET /cps/dry_cleaning/list',
  ({ params }) => goods.filter(item => item.categoryId === Number(params.cate_id)),
  { visitor: true },
)
// The flower shop uses this endpoint, too.
answer<typeof orders.getServiceWindow>(
  'GET /cps/timeBox',
  () => ({ date: { start: dateInDays(0), end: '' }, time: { start: 8, end: 20 } }),
  {
    visitor: true,
  },
)
answer<typeof orders.createDryCleaningOrder>(
  'POST /cps/dry_cleaning/createOrder',
  ({ member, params: { orderItems: items, ...extension } }) => {
    // Both addresses are looked up before the order is added, so an error here leaves no order
    // behind.
    for (const id of [extension.sendAddressId, extension.recAddressId]) ownAddress(member, id)
    // The total is calculated from the catalogue prices in `goods`.
    const { order_no } = addPartnerOrder(member, basketTotal(items, goods), {
      channelId: 14,
      items,
      extension,
    })
    return { orderNo: order_no }
  },
)
answer<typeof orders.getParcelTrace>(
  'POST /cps/dry_cleaning/order_logistics',
  ({ member, params }) => parcelTrace(member, params),
)
