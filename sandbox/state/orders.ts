import type { OrderGoods, OrderParcel, OrderStatus, ShopOrder } from '../../src/api/order'
import { dateText, daysAgo, refuse, seeded } from '../basics'
import { findSku, priceOf } from './goods'
import type { Member } from './members'

/** One table for the orders of every area; an area adds fields of its own under `more`. */
export interface Order {
  order_id: number
  order_no: string
  member_id: number
  /** What the payment calls it: "supply" for the shop's goods. */
  trade_type: string
  status: OrderStatus
  goods: OrderGoods[]
  goods_money: string
  delivery_money: string
  discount_money: string
  order_money: string
  create_time: string
  pay?: { type: string; type_name: string; pay_time: string }
  more: Record<string, any>
}

export const statusNames: Record<OrderStatus, string> = { 1: '待付款', 2: '待发货', 3: '待收货', 5: '已完成', '-1': '已关闭' }

let count = 0
export function orderGoods(sku_id: number, num: number): OrderGoods {
  const { sku, goods } = findSku(sku_id) ?? refuse('商品不存在')
  return {
    order_goods_id: ++count,
    goods_id: goods.goods_id,
    sku_id,
    sku_image: sku.sku_image,
    goods_name: goods.goods_name,
    sku_name: sku.sku_name,
    price: priceOf(sku),
    goods_money: (Number(priceOf(sku)) * num).toFixed(2),
    num,
    unit: goods.unit,
    status: 1,
    is_enable_refund: 0,
  }
}

const address = {
  delivery_type: 'express',
  taker_name: '岚小栖',
  taker_mobile: '13800138000',
  taker_full_address: '浙江省杭州市西湖区文三路 100 号 2 幢 301',
  taker_address: '文三路 100 号 2 幢 301',
}
function past(order_id: number, days: number, status: OrderStatus, lines: [sku: number, num: number][], more = {}): Order {
  const goods = lines.map(([sku, num]) => orderGoods(sku, num))
  const total = goods.reduce((sum, line) => sum + Number(line.goods_money), 0).toFixed(2)
  const time = dateText(daysAgo(days))
  return {
    order_id,
    order_no: `LX${20260000 + order_id}`,
    member_id: 1001,
    trade_type: 'supply',
    status,
    goods,
    goods_money: total,
    delivery_money: '0.00',
    discount_money: '0.00',
    order_money: total,
    create_time: time,
    pay: ['2', '3', '5'].includes(status) ? { type: 'balancepay', type_name: '余额支付', pay_time: time } : undefined,
    more: { ...address, ...more },
  }
}

export const orders = seeded(() => ({
  list: [
    past(5001, 1, '1', [[1010, 2]]),
    past(5002, 2, '2', [[1040, 1], [1080, 1]], { send_points: 50 }),
    past(5003, 4, '3', [[1070, 1]], { parcels: 2 }),
    past(5004, 20, '5', [[1030, 2]], { is_evaluate: 0 }),
    past(5005, 30, '5', [[1110, 1]], { is_evaluate: 1 }),
    past(5006, 31, '-1', [[1090, 1]]),
    past(5007, 40, '5', [[1080, 2]], {
      is_evaluate: 1,
      delivery_type: 'store',
      store: { store_logo: '', store_name: '岚栖优选文三路店', trade_time: '每天 09:00-21:00', full_address: '浙江省杭州市西湖区文三路 88 号' },
      lmk_detail: { deduct: '10', nickname: '岚小栖', username: '13800138000', rebate_amount: '1.80', pay_time: dateText(daysAgo(40)), settlement_time: dateText(daysAgo(33)), refund_time: '' },
    }),
    past(5008, 41, '5', [[1210, 1]], { is_evaluate: 1, delivery_type: 'local_delivery', taker_latitude: '30.275', taker_longitude: '120.130' }),
    past(5009, 42, '5', [[1320, 3]], { is_evaluate: 1, delivery_type: 'virtual', line: { extend: { is_newcomer: 1, newcomer_price: '0.01' } } }),
    { ...past(5010, 43, '5', [[1150, 1]], { is_evaluate: 1, activity_type: 'exchange', activity_type_name: '积分兑换', point: 300, line: { price: '0.00' } }), goods_money: '0.00', order_money: '0.00' },
    { ...past(5900, 3, '1', [[1010, 1]]), member_id: 1002 },
  ] as Order[],
}))

/** The member's own order, by id or number; another member's does not exist for them. */
export function ownOrder(member: Member, key: unknown): Order {
  const found = orders.list.find(order => order.member_id === member.member_id && [String(order.order_id), order.order_no].includes(String(key)))
  return found ?? refuse('订单不存在')
}

export function addOrder(order: Omit<Order, 'order_id' | 'order_no' | 'create_time' | 'status'>): Order {
  const order_id = Math.max(...orders.list.map(one => one.order_id)) + 1
  const added: Order = { ...order, order_id, order_no: `LX${20260000 + order_id}`, create_time: dateText(daysAgo(0)), status: '1' }
  orders.list.unshift(added)
  return added
}

/** Refuses an order that nobody can pay any more. */
export function demandUnpaid({ status }: Order) {
  if (status !== '1') refuse(status === '-1' ? '订单已关闭' : '订单已支付，请勿重复支付')
}
/** What an order brings as soon as it is paid, by its trade type. */
export const deliver: Record<string, ((order: Order) => void) | undefined> = {}
export function markPaid(order: Order, type: string, type_name: string) {
  demandUnpaid(order)
  order.status = '2'
  order.pay = { type, type_name, pay_time: dateText(daysAgo(0)) }
  deliver[order.trade_type]?.(order)
}

const deliveryNames = { express: '物流配送', store: '门店自提', local_delivery: '同城配送', virtual: '无需配送' }
/** An order as lists show it. */
export function listedOrder(order: Order): ShopOrder {
  const delivery_type: ShopOrder['delivery_type'] = order.more.delivery_type ?? 'express'
  return {
    order_id: order.order_id,
    order_no: order.order_no,
    order_type: order.trade_type,
    status: order.status,
    status_name: { name: statusNames[order.status] },
    close_type_name: order.status === '-1' ? '买家关闭' : '',
    activity_type: order.more.activity_type ?? '',
    activity_type_name: order.more.activity_type_name ?? '',
    create_time: order.create_time,
    order_goods: order.goods.map(line => ({ ...line, ...order.more.line })),
    delivery_type,
    delivery_type_name: deliveryNames[delivery_type],
    delivery_money: order.delivery_money,
    point: order.more.point ?? 0,
    order_money: order.order_money,
    is_evaluate: order.more.is_evaluate ?? 0,
  }
}
/** Shipped orders come in one parcel unless told otherwise; the second needs no courier. */
export function parcelsOf(order: Order): OrderParcel[] {
  if (!['3', '5'].includes(order.status) || listedOrder(order).delivery_type !== 'express') return []
  return Array.from({ length: order.more.parcels ?? 1 }, (_, index) => ({
    id: order.order_id * 10 + index,
    mobile: order.more.taker_mobile,
    sub_delivery_type: index === 1 ? 'none_express' : 'express',
  }))
}
