import type { OrderDetail, OrderGoods, OrderStatus, ShopOrder } from '@/api/order'
import { pageUrl } from '@/platform/urls'

const states = { 1: 'unpaid', 2: 'paid', 3: 'shipped', 5: 'completed', '-1': 'closed' } as const

/** An order's status in words; the same whether a server sends text or a number. */
export const orderState = ({ status }: { status: OrderStatus }) => states[status]

/** One piece costs what a newcomer pays; of several a note tells both prices. */
export const piecePrice = ({ price, num, extend }: Pick<OrderGoods, 'price' | 'num' | 'extend'>) =>
  extend?.is_newcomer && Number(num) === 1 ? (extend.newcomer_price ?? price) : price

/** What the payment popup needs to know of an order. */
export const tradeOf = ({ order_type, order_id, order_no }: ShopOrder, zone: string) => ({
  trade_type: order_type,
  trade_id: order_id,
  order_no,
  zone,
  back: pageUrl('/addon/saas_supply_chain/pages/payment/detail', { order_id }),
})

/** Such an order has a page and a payment of its own; all others are the shop's. */
export const isSupplyOrder = ({ order_type }: ShopOrder) => order_type === 'supply'

/** For `trade-pay`. */
export const shopTrade = ({ order_type, order_id }: ShopOrder) =>
  [order_type, order_id, pageUrl('/addon/shop/pages/order/detail', { order_id })] as const

/** Whoever brings a local delivery, once it is on its way. */
export const courierOf = (order: OrderDetail) =>
  order.delivery_type === 'local_delivery' && !['unpaid', 'paid'].includes(orderState(order))
    ? order.order_delivery?.[0]
    : undefined
