import type { OrderStatus, ShopOrder } from '@/api/order'
import { pageUrl } from '@/platform/pages'

const states = { 1: 'unpaid', 2: 'paid', 3: 'shipped', 5: 'completed', '-1': 'closed' } as const

/** An order's status in words; the same whether a server sends text or a number. */
export const orderState = ({ status }: { status: OrderStatus }) => states[status]

/** What the payment popup needs to know of an order. */
export const tradeOf = ({ order_type, order_id, order_no }: ShopOrder, zone: string) => ({
  trade_type: order_type,
  trade_id: order_id,
  order_no,
  zone,
  back: pageUrl('/addon/saas_supply_chain/pages/payment/detail', { order_id }),
})
