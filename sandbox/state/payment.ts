import type { PayTypeItem, QuickPayKeys } from '../../src/api/payment'
import { fromFen, toFen } from '../../src/utils/money'
import { dateText, daysAgo, demand, refuse, seeded } from '../basics'
import { changeBalance } from './ledger'
import type { Member } from './members'
import { demandPayable, markPaid, type Order, ownOrder, orders } from './orders'

export interface BankCard {
  id: number
  member_id: number
  /** Key of the payment provider. */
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
  /**
   * Payments that await confirmation, usually by SMS code. The key is the payment ID that the app
   * sends with the confirmation.
   */
  pending: {} as Record<string, { order: Order; type: string }>,
  /**
   * IDs of orders that were paid outside the app. The next request for the payment status still
   * reports these orders as unpaid, as if the payment provider's notification were late.
   */
  reportedLate: [] as number[],
  /** Orders that a friend may pay, by ID of the shared link. */
  shares: { demo: orders.list.find(({ order_id }) => order_id === 5001)! } as Record<string, Order>,
  cards: [
    card(1, 'yinsheng', '6688', '招商银行', 1),
    card(2, 'yinsheng', '1024', '中国工商银行', 0),
    card(3, 'joinpay', '7319', '中国建设银行', 1),
  ],
  /**
   * Balances of stored-value cards, by member ID. A member without a stored-value card gets an
   * empty one when they bind a bank card of 万事达.
   */
  storedValue: { 1001: '20.00' } as Record<number, string>,
}))

/** Finds a payment to confirm. Each payment method confirms only its own payments. */
export function pendingPayment(key: string, ...types: string[]) {
  const payment = payments.pending[key]
  return types.includes(payment?.type) ? payment : refuse('支付单不存在')
}

// A payment method. `paymentMethods` below contains an example of each payment flow.
interface PaymentMethod extends Pick<PayTypeItem, 'type' | 'name' | 'pwdpay'> {
  emoji: string
  /** Payment provider where the member must have a bound card. */
  firm?: string
  /** Whether the method is only offered for shop goods. */
  isForGoods?: boolean
  /**
   * Returns the data for the next step of the payment: an SMS code, another app or an external
   * page. Without `next`, the order is paid immediately.
   */
  next?(order: Order, key: string, origin: string): string | QuickPayKeys
}
const confirmByKey: PaymentMethod['next'] = (_, key) => key
const confirmByDateAndKey: PaymentMethod['next'] = ({ create_time }, key) => ({
  req_date: create_time.slice(0, 10).replaceAll('-', ''),
  req_seq_id: key,
})
/** Returns the URL of an external page where the member pays the order with a tap. */
export const cashierUrl = (origin: string, order: Order) => `${origin}/cashier/${order.order_no}`
/** Values of `pwdpay`: the confirmation that a payment method requires. */
export const requirements = { payPassword: 1, externalPage: 2, authorisationCode: 3 }
export const paymentMethods: PaymentMethod[] = [
  { type: 'balancepay', name: '余额支付', emoji: '👛', pwdpay: requirements.payPassword },
  {
    type: 'alipay',
    name: '支付宝',
    emoji: '💠',
    pwdpay: requirements.externalPage,
    next: (order, _, origin) => cashierUrl(origin, order),
  },
  {
    type: 'PAY_WAY_HUIPAY_WECHAT',
    name: '微信支付',
    emoji: '💚',
    next: (order, _, origin) => JSON.stringify({ scheme_code: cashierUrl(origin, order) }),
  },
  {
    type: 'PAY_WAY_DCP_AND_TOKEN',
    name: 'DCP+TOKEN支付',
    emoji: '🪙',
    pwdpay: requirements.payPassword,
    isForGoods: true,
  },
  { type: 'propmoneypay', name: '通证支付', emoji: '💎', pwdpay: requirements.payPassword },
  { type: 'planetpay', name: '星球授权支付', emoji: '🪐', pwdpay: requirements.authorisationCode },
  { type: 'PAY_WAY_BANK', name: '银行卡支付', emoji: '💳', firm: 'yinsheng', next: confirmByKey },
  {
    type: 'PAY_WAY_DCP_AND_BANK',
    name: 'DCP+银行卡支付',
    emoji: '💰',
    pwdpay: requirements.authorisationCode,
    isForGoods: true,
    next: confirmByKey,
  },
  {
    type: 'PAY_WAY_HUIPAY_BANK',
    name: '银行卡快捷支付',
    emoji: '🏦',
    firm: 'huifu',
    next: confirmByDateAndKey,
  },
  {
    type: 'PAY_WAY_KUAIPAY_BANK',
    name: '银行卡快捷支付二',
    emoji: '⚡',
    next: confirmByDateAndKey,
  },
  { type: 'huijubankpay', name: '云闪付', emoji: '📲', next: confirmByKey },
  { type: 'friendspay', name: '找朋友帮忙付', emoji: '🤝', isForGoods: true },
]
/**
 * Sorts the payment methods. The app preselects the first one, so the balance moves from the first
 * to the last place if it does not cover the order.
 */
export function sortMethods<Method>(
  [balance, ...others]: Method[],
  member: Member,
  order: Order,
): Method[] {
  const isCovered = toFen(member.balance) >= toFen(order.order_money)
  return isCovered ? [balance, ...others] : [...others, balance]
}
export const findMethod = (type: string) =>
  paymentMethods.find(method => method.type === type) ?? refuse('支付方式不可用')

export const hasRequiredCard = (member: Member, { firm }: PaymentMethod) =>
  !firm || payments.cards.some(card => card.firm === firm && card.member_id === member.member_id)

/**
 * Pays an order. With `mix`, a stored-value card pays as much as it can, and the chosen method pays
 * the rest.
 */
export function payOrder(order: Order, type: string, payer?: Member, mix = '') {
  demandPayable(order)
  const price = toFen(order.order_money)
  const cardBalance = mix && payer ? toFen(payments.storedValue[payer.member_id]) : 0
  const paidByCard = Math.min(cardBalance, price)
  if (type === 'balancepay' && payer) {
    const rest = price - paidByCard
    demand(rest <= toFen(payer.balance), '余额不足')
    changeBalance(payer, 'balance', '余额支付', -rest)
  }
  if (paidByCard) payments.storedValue[payer!.member_id] = fromFen(cardBalance - paidByCard)
  markPaid(order, type, findMethod(type).name + (paidByCard ? '+沐禾卡' : ''))
}

/**
 * Finds the order to pay: any order that was shared for payment by a friend, otherwise only the
 * member's own.
 */
export const findOrderToPay = (member: Member, type: string, id: string) =>
  type === 'friendspay' ? (payments.shares[id] ?? refuse('订单不存在')) : ownOrder(member, id)
