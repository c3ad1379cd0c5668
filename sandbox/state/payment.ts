import type { PayTypeItem } from '../../src/api/payment'
import { fromFen, toFen } from '../../src/utils/money'
import { dateText, daysAgo, demand, refuse, seeded } from '../basics'
import { moveMoney } from './ledger'
import type { Member } from './members'
import { demandUnpaid, markPaid, type Order, ownOrder, orders } from './orders'

export interface BankCard {
  id: number
  member_id: number
  /** The payment firm's key. */
  firm: string
  payer_bank_account_no: string
  bank_name: string
  created_at: string
  is_default: number
}
const card = (
  id: number,
  firm: string,
  end: string,
  bank_name: string,
  is_default: number,
): BankCard => ({
  id,
  member_id: 1001,
  firm,
  payer_bank_account_no: `6222 **** **** ${end}`,
  bank_name,
  created_at: dateText(daysAgo(id * 9)),
  is_default,
})

export const payments = seeded(() => ({
  /** Payments that an SMS code confirms, by the number that the app sends back. */
  pending: {} as Record<string, { order: Order; type: string }>,
  /** Orders paid outside the app, which the server hears of late: it reports "not yet" once. */
  late: [] as number[],
  /** Orders that a friend may pay, by the share's own id. */
  shares: { demo: orders.list.find(({ order_id }) => order_id === 5001)! } as Record<string, Order>,
  cards: [
    card(1, 'yinsheng', '6688', '招商银行', 1),
    card(2, 'yinsheng', '1024', '中国工商银行', 0),
    card(3, 'joinpay', '7319', '中国建设银行', 1),
  ],
  /** What is left on the members' stored-value cards. Whoever has none gets an empty one with a card of 万事达. */
  storedValue: { 1001: '20.00' } as Record<number, string>,
}))

/** Each way confirms its own payments only. */
export const pendingPayment = (key: string, ...types: string[]) =>
  [payments.pending[key]].find(one => types.includes(one?.type)) ?? refuse('支付单不存在')

// One way for each course that a payment can take.
interface PayWay extends Pick<PayTypeItem, 'type' | 'name' | 'pwdpay'> {
  emoji: string
  /** The payment firm that must know a card of the member. */
  firm?: string
  /** Offered for the shop's goods only. */
  isForGoods?: boolean
  /** What the payment goes on with: a code by SMS, another app, a page outside. Without it the order is paid at once. */
  next?(order: Order, key: string, origin: string): unknown
}
const byKey: PayWay['next'] = (_, key) => key
const byDateAndKey: PayWay['next'] = ({ create_time }, key) => ({
  req_date: create_time.slice(0, 10).replaceAll('-', ''),
  req_seq_id: key,
})
/** A page outside the app, where the member pays the order by a tap. */
export const cashier = (origin: string, order: Order) => `${origin}/cashier/${order.order_no}`
export const payWays: PayWay[] = [
  { type: 'balancepay', name: '余额支付', emoji: '👛', pwdpay: 1 },
  {
    type: 'alipay',
    name: '支付宝',
    emoji: '💠',
    pwdpay: 2,
    next: (order, _, origin) => cashier(origin, order),
  },
  {
    type: 'PAY_WAY_HUIPAY_WECHAT',
    name: '微信支付',
    emoji: '💚',
    next: (order, _, origin) => JSON.stringify({ scheme_code: cashier(origin, order) }),
  },
  {
    type: 'PAY_WAY_DCP_AND_TOKEN',
    name: 'DCP+TOKEN支付',
    emoji: '🪙',
    pwdpay: 1,
    isForGoods: true,
  },
  { type: 'propmoneypay', name: '通证支付', emoji: '💎', pwdpay: 1 },
  { type: 'planetpay', name: '星球授权支付', emoji: '🪐', pwdpay: 3 },
  { type: 'PAY_WAY_BANK', name: '银行卡支付', emoji: '💳', firm: 'yinsheng', next: byKey },
  {
    type: 'PAY_WAY_DCP_AND_BANK',
    name: 'DCP+银行卡支付',
    emoji: '💰',
    pwdpay: 3,
    isForGoods: true,
    next: byKey,
  },
  {
    type: 'PAY_WAY_HUIPAY_BANK',
    name: '银行卡快捷支付',
    emoji: '🏦',
    firm: 'huifu',
    next: byDateAndKey,
  },
  { type: 'PAY_WAY_KUAIPAY_BANK', name: '银行卡快捷支付二', emoji: '⚡', next: byDateAndKey },
  { type: 'huijubankpay', name: '云闪付', emoji: '📲', next: byKey },
  { type: 'friendspay', name: '找朋友帮忙付', emoji: '🤝', isForGoods: true },
]
/** The app ticks the first way: the balance, which leads either list, comes last where it does not cover the order. */
export const waysFor = <Way>([balance, ...others]: Way[], member: Member, order: Order) =>
  toFen(member.balance) < toFen(order.order_money) ? [...others, balance] : [balance, ...others]
export const findWay = (type: string) =>
  payWays.find(way => way.type === type) ?? refuse('支付方式不可用')

export const hasCard = (member: Member, { firm }: PayWay) =>
  !firm || payments.cards.some(card => card.firm === firm && card.member_id === member.member_id)

/** A stored-value card pays as much as is left on it, the chosen way the rest. */
export function settle(order: Order, type: string, payer?: Member, mix = '') {
  demandUnpaid(order)
  const stored = mix && payer ? toFen(payments.storedValue[payer.member_id]) : 0
  const fromCard = Math.min(stored, toFen(order.order_money))
  if (type === 'balancepay' && payer) {
    const due = toFen(order.order_money) - fromCard
    demand(due <= toFen(payer.balance), '余额不足')
    moveMoney(payer, 'balance', '余额支付', -due)
  }
  if (fromCard) payments.storedValue[payer!.member_id] = fromFen(stored - fromCard)
  markPaid(order, type, findWay(type).name + (fromCard ? '+沐禾卡' : ''))
}

/** A share is a trade of its own, which anybody may pay; any other trade is the member's order. */
export const findTrade = (member: Member, type: string, id: string) =>
  type === 'friendspay' ? (payments.shares[id] ?? refuse('订单不存在')) : ownOrder(member, id)
