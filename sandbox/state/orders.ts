/**
 * Seeded orders have fixed IDs, so that links and tests can refer to them. Each area has its own
 * range. Orders created while the sandbox runs get IDs from 20001.
 *
 *   5000–5999 shop, supply chain   6000–6099 dry cleaning, flowers   6100–6199 movies
 *   6200–6299 shows                6300–6399 scenic spots            6400–6499 bills
 *   6500–6599 top-up               6600–6699 refuelling              6700–6799 home services
 *   6800–6899 dental               6900–6999 doctor                  7000–7099 cakes
 *   7100–7199 parcels              7200–7299 flash sales             7300–7399 wheel
 *   7400–7499 promotion            7500–7599 suppliers, stores       7600–7699 merchants, agency
 *   8000–8199 AI packages
 *
 * An area seeds its orders in its own file: with `seedOrders(() => [order, …])`, or with
 * `seedPartnerOrders` from partner-orders.ts.
 */
import type {
  OrderDetail,
  OrderParcel,
  OrderReceiver,
  OrderStatus,
  ShopOrder,
  ShopOrderGoods,
} from '../../src/api/order'
import { addSeed, dateText, dateInDays, daysAgo, orderNumber, refuse, seeded } from '../basics'
import { picture } from '../pictures'
import { findSku, priceOf } from './goods'
import type { Member } from './members'

/** An order of any area. Areas add their own fields under `more`. */
export interface Order {
  order_id: number
  order_no: string
  member_id: number
  /**
   * Type of the order in payment requests. Orders of shop goods have "supply" or "shop", depending
   * on their checkout.
   */
  trade_type: string
  status: OrderStatus
  goods: ShopOrderGoods[]
  goods_money: string
  delivery_money: string
  discount_money: string
  order_money: string
  create_time: string
  pay?: { type: string; type_name: string; pay_time: string }
  more: Record<string, any>
}

export const statusNames: Record<OrderStatus, string> = {
  1: '待付款',
  2: '待发货',
  3: '待收货',
  5: '已完成',
  '-1': '已关闭',
}

let lastLineId = 0
/** Returns a new order line for the given number of pieces. */
export function orderLine(sku_id: number, num: number): ShopOrderGoods {
  const { sku, goods } = findSku(sku_id) ?? refuse('商品不存在')
  lastLineId++
  return {
    order_goods_id: lastLineId,
    goods_id: goods.goods_id,
    sku_id,
    sku_image: sku.sku_image,
    goods_image_thumb_small: sku.sku_image,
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
type SeedLine = [sku: number, num: number, overrides?: Partial<ShopOrderGoods>]
/** Returns an order from the supply chain's checkout, created the given number of days ago. */
function pastOrder(
  order_id: number,
  days: number,
  status: OrderStatus,
  lines: SeedLine[],
  extra: Order['more'] = {},
): Order {
  const goods = lines.map(([sku, num, overrides]) => ({ ...orderLine(sku, num), ...overrides }))
  const goodsMoney = goods.reduce((sum, line) => sum + Number(line.goods_money), 0).toFixed(2)
  const { coupon_money = 0, manjian_discount_money = 0, lmk_detail } = extra
  const discounts = [coupon_money, manjian_discount_money, lmk_detail?.deduct ?? 0].map(Number)
  const orderMoney = discounts.reduce((rest, discount) => rest - discount, Number(goodsMoney))
  const time = dateText(daysAgo(days))
  const isPaid = ['2', '3', '5'].includes(status)
  return {
    order_id,
    order_no: orderNumber(order_id),
    member_id: 1001,
    trade_type: 'supply',
    status,
    goods,
    goods_money: goodsMoney,
    delivery_money: '0.00',
    discount_money: '0.00',
    order_money: orderMoney.toFixed(2),
    create_time: time,
    pay: isPaid ? { type: 'balancepay', type_name: '余额支付', pay_time: time } : undefined,
    more: { ...address, ...extra },
  }
}

/** Returns an order from the shop's own checkout. */
const shopOrder = (...args: Parameters<typeof pastOrder>): Order => ({
  ...pastOrder(...args),
  trade_type: 'shop',
})
/** Returns an order that was paid with points, and optionally with some money. */
function exchangeOrder(
  order_id: number,
  days: number,
  status: OrderStatus,
  sku: number,
  price: { point: number; money: string },
  extra: Order['more'],
): Order {
  const { point, money } = price
  const line: SeedLine = [sku, 1, { extend: { point }, price: money }]
  const order = shopOrder(order_id, days, status, [line], {
    activity_type: 'exchange',
    activity_type_name: '积分兑换',
    point,
    ...extra,
  })
  return { ...order, goods_money: money, order_money: money }
}
const store = {
  store_logo: picture('icon', '🏪'),
  store_name: '岚栖优选文三路店',
  trade_time: '每天 09:00-21:00',
  full_address: '浙江省杭州市西湖区文三路 88 号',
}
const localDelivery = {
  delivery_type: 'local_delivery',
  taker_latitude: '30.275',
  taker_longitude: '120.130',
}

export const orders = seeded(() => ({
  list: [
    shopOrder(
      5021,
      0,
      '1',
      [
        [
          1030,
          2,
          {
            manjian_info: {
              manjian_name: '满 100 减 10',
              condition_type: 'over_n_yuan',
              rule: { limit: 100, is_discount: 1, discount_type: 1, discount_money: 10 },
            },
          },
        ],
        [1440, 1, { is_gift: 1, price: '0.00', goods_money: '0.00' }],
      ],
      { coupon_money: '5.00', manjian_discount_money: '10.00', member_remark: '请尽快发货，谢谢' },
    ),
    pastOrder(5001, 1, '1', [[1010, 2]]),
    shopOrder(5022, 1, '2', [[1080, 1]], {
      delivery_type: 'store',
      store,
      buyer_ask_delivery_time: `${dateInDays(1)} 10:00-11:00`,
    }),
    pastOrder(
      5002,
      2,
      '2',
      [
        [1040, 1],
        [1080, 1],
      ],
      { send_points: 50 },
    ),
    exchangeOrder(5028, 2, '3', 1150, { point: 300, money: '0.00' }, { relate_id: 4 }),
    shopOrder(
      5023,
      3,
      '3',
      [
        [1020, 1],
        [1400, 1],
      ],
      { parcels: 3 },
    ),
    pastOrder(5003, 4, '3', [[1070, 1]], { parcels: 2 }),
    shopOrder(5024, 4, '3', [[1640, 1]], {
      ...localDelivery,
      buyer_ask_delivery_time: `${dateInDays(0)} 14:00-15:00`,
    }),
    shopOrder(
      5025,
      5,
      '3',
      [
        [
          1320,
          3,
          {
            goods_name: '上门洗鞋 3 次卡',
            price: '29.00',
            goods_money: '87.00',
            sku_image: picture('goods', '👟'),
            goods_image_thumb_small: picture('goods', '👟'),
            goods_type: 'virtual',
            is_verify: 1,
            delivery_status: 'delivery_finish',
            verify_count: 1,
            verify_expire_time: '',
          },
        ],
      ],
      { delivery_type: 'virtual' },
    ),
    shopOrder(5026, 9, '5', [
      [1090, 1],
      [1390, 3, { extend: { is_newcomer: 1, newcomer_price: '9.90' }, goods_money: '105.90' }],
      [
        1150,
        2,
        {
          extend: { is_impulse_buy: 1 },
          goods_money: '49.80',
          impulse_buy_tips: '第1件，￥19.90/件；第2件，￥29.90/件',
        },
      ],
    ]),
    exchangeOrder(5029, 12, '5', 1010, { point: 300, money: '38.00' }, { relate_id: 2 }),
    pastOrder(5004, 20, '5', [[1030, 2]], { is_evaluate: 0 }),
    shopOrder(
      5027,
      24,
      '5',
      [
        [1610, 1],
        [1440, 2],
      ],
      {
        is_evaluate: 1,
        form_record_id: 701,
        payer: { main_id: 1002, pay_member: '山间客', pay_member_headimg: picture('avatar', '🧔') },
      },
    ),
    pastOrder(5005, 30, '5', [[1110, 1]], { is_evaluate: 1 }),
    pastOrder(5006, 31, '-1', [[1090, 1]]),
    pastOrder(5007, 40, '5', [[1080, 2]], {
      is_evaluate: 1,
      delivery_type: 'store',
      store,
      lmk_detail: {
        deduct: '10',
        nickname: '岚小栖',
        username: '13800138000',
        rebate_amount: '1.80',
        pay_time: dateText(daysAgo(40)),
        settlement_time: dateText(daysAgo(33)),
        refund_time: '',
      },
    }),
    pastOrder(5008, 41, '5', [[1210, 1]], { is_evaluate: 1, ...localDelivery }),
    pastOrder(5009, 42, '5', [[1320, 3, { extend: { is_newcomer: 1, newcomer_price: '0.01' } }]], {
      is_evaluate: 1,
      delivery_type: 'virtual',
    }),
    exchangeOrder(
      5010,
      43,
      '5',
      1150,
      { point: 300, money: '0.00' },
      { is_evaluate: 1, relate_id: 4 },
    ),
    { ...pastOrder(5900, 3, '1', [[1010, 1]]), member_id: 1002 },
  ],
}))

/** Adds orders to the initial data, which every reset restores. */
export function seedOrders(seed: () => Order[]) {
  addSeed(() => {
    for (const order of seed()) {
      if (orders.list.some(other => other.order_id === order.order_id))
        throw new Error(`The sandbox seeds order ${order.order_id} twice`)
      orders.list.push(order)
    }
  })
}

/** Marks an order as shipped if its time has come. */
function shipIfDue(order: Order) {
  if (order.status === '2' && order.more.leaves < Date.now()) order.status = '3'
}
/**
 * Returns the member's orders of the given trade types. The default types are those of shop goods;
 * an empty list returns all orders.
 */
export function ordersOf({ member_id }: Member, tradeTypes = ['supply', 'shop']): Order[] {
  const ownOrders = orders.list.filter(order => order.member_id === member_id)
  const requestedOrders = tradeTypes.length
    ? ownOrders.filter(order => tradeTypes.includes(order.trade_type))
    : ownOrders
  requestedOrders.forEach(shipIfDue)
  return requestedOrders
}

/** Finds an order of the member by ID or order number. Orders of other members count as missing. */
export function ownOrder(member: Member, key: unknown): Order {
  const order = ordersOf(member, []).find(({ order_id, order_no }) =>
    [String(order_id), order_no].includes(String(key)),
  )
  return order ?? refuse('订单不存在')
}

export function addOrder(
  order: Omit<Order, 'order_id' | 'order_no' | 'create_time' | 'status'>,
): Order {
  const order_id = Math.max(20000, ...orders.list.map(order => order.order_id)) + 1
  const added: Order = {
    ...order,
    order_id,
    order_no: orderNumber(order_id),
    create_time: dateText(daysAgo(0)),
    status: '1',
  }
  orders.list.unshift(added)
  return added
}

/** Additional checks before an order is paid, by trade type. */
export const paymentChecks: Record<string, ((order: Order) => void) | undefined> = {}
/** Rejects an order that can no longer be paid. */
export function demandPayable(order: Order) {
  if (order.status !== '1')
    refuse(order.status === '-1' ? '订单已关闭' : '订单已支付，请勿重复支付')
  paymentChecks[order.trade_type]?.(order)
}
/** Callbacks for paid orders, by trade type. They deliver what was bought. */
export const onPaid: Record<string, ((order: Order) => void) | undefined> = {}
export function markPaid(order: Order, type: string, type_name: string) {
  demandPayable(order)
  order.status = '2'
  order.pay = { type, type_name, pay_time: dateText(daysAgo(0)) }
  onPaid[order.trade_type]?.(order)
  // Ship the order after 20 seconds, so that all its stages can be tried out quickly.
  const isShipped =
    ['supply', 'shop'].includes(order.trade_type) && order.more.delivery_type !== 'store'
  if (isShipped) order.more.leaves = Date.now() + 20000
}

const deliveryNames = {
  express: '物流配送',
  store: '门店自提',
  local_delivery: '同城配送',
  virtual: '无需配送',
}
/** Returns the list entry of an order. */
export function orderEntry(order: Order): ShopOrder {
  const canRefund = (line: ShopOrderGoods) => order.pay && line.status === 1 && !line.is_gift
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
    order_goods: order.goods.map(line => ({
      ...line,
      ...order.more.line,
      is_enable_refund: canRefund(line) ? 1 : 0,
    })),
    delivery_type,
    delivery_type_name: deliveryNames[delivery_type],
    delivery_money: order.delivery_money,
    point: order.more.point ?? 0,
    order_money: order.order_money,
    is_evaluate: order.more.is_evaluate ?? 0,
  }
}
/**
 * Returns the parcels of a shipped order. There is one parcel, unless `more.parcels` sets another
 * number. The second parcel has no courier company.
 */
export function parcelsOf(order: Order): OrderParcel[] {
  if (!['3', '5'].includes(order.status)) return []
  const { delivery_type } = orderEntry(order)
  const parcelCounts = {
    express: order.more.parcels ?? 1,
    local_delivery: 1,
    store: 0,
    virtual: 0,
  }
  const courier = {
    third_delivery_name: '岚山闪送',
    third_delivery_info: {
      transporter_name: '陈师傅',
      transporter_phone: '13600136000',
      status_name: order.status === '3' ? '配送中' : '已送达',
    },
  }
  return Array.from({ length: parcelCounts[delivery_type] }, (_, index) => ({
    id: order.order_id * 10 + index,
    mobile: order.more.taker_mobile,
    delivery_type,
    sub_delivery_type: index === 1 ? 'none_express' : 'express',
    ...(delivery_type === 'local_delivery' && courier),
  }))
}
/** Returns the data for an order's detail page. */
export const orderDetail = (order: Order): OrderDetail => ({
  ...(order.more as OrderReceiver),
  ...orderEntry(order),
  member_id: order.member_id,
  order_delivery: parcelsOf(order),
  out_trade_no: order.pay && `PAY${order.order_no}`,
  pay: order.pay && { ...order.pay, status: 2, main_id: order.member_id, ...order.more.payer },
  goods_money: order.goods_money,
})
