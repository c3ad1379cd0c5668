import type { PayTypeItem } from '../../src/api/payment'
import { fromFen, toFen } from '../../src/utils/money'
import { demand, refuse, seeded } from '../basics'
import type { Member } from './members'
import { demandUnpaid, markPaid, type Order, ownOrder } from './orders'

export const payments = seeded(() => ({
  /** Payments that an SMS code confirms, by the number that the app sends back. */
  pending: {} as Record<string, { order: Order; type: string }>,
  /** Orders paid outside the app, which the server hears of late: it reports "not yet" once. */
  late: [] as number[],
  /** Orders that a friend may pay, by the share's own id. */
  shares: {} as Record<string, Order>,
}))

// One way for each course that a payment can take.
export const payWays: (Pick<PayTypeItem, 'type' | 'name' | 'pwdpay' | 'is_bind'> & { emoji: string })[] = [
  { type: 'balancepay', name: '余额支付', emoji: '👛', pwdpay: 1 },
  { type: 'PAY_WAY_DCP_AND_TOKEN', name: 'DCP+TOKEN支付', emoji: '🪙', pwdpay: 1 },
  { type: 'propmoneypay', name: '通证支付', emoji: '💎', pwdpay: 1 },
  { type: 'planetpay', name: '星球授权支付', emoji: '🪐', pwdpay: 3 },
  { type: 'PAY_WAY_BANK', name: '银行卡支付（尾号6688）', emoji: '💳', is_bind: 1 },
  { type: 'PAY_WAY_DCP_AND_BANK', name: 'DCP+银行卡支付', emoji: '💰', pwdpay: 3 },
  { type: 'PAY_WAY_HUIPAY_BANK', name: '银行卡快捷支付', emoji: '🏦' },
  { type: 'PAY_WAY_KUAIPAY_BANK', name: '银行卡快捷支付二', emoji: '⚡' },
  { type: 'PAY_WAY_SAVINGS_BANK', name: '储蓄卡支付', emoji: '🐷', is_bind: 0 },
  { type: 'PAY_WAY_HUIPAY_WECHAT', name: '微信支付', emoji: '💬' },
  { type: 'alipay', name: '支付宝', emoji: '💠', pwdpay: 2 },
  { type: 'huijubankpay', name: '云闪付', emoji: '📲' },
  { type: 'friendspay', name: '找朋友帮忙付', emoji: '🤝' },
]
export const findWay = (type: string) => payWays.find(way => way.type === type) ?? refuse('支付方式不可用')

export function settle(order: Order, type: string, payer?: Member) {
  demandUnpaid(order)
  if (type === 'balancepay' && payer) {
    const left = toFen(payer.balance) - toFen(order.order_money)
    demand(left >= 0, '余额不足')
    payer.balance = fromFen(left)
  }
  markPaid(order, type, findWay(type).name)
}

/** A share is a trade of its own, which anybody may pay; any other trade is the member's order. */
export const findTrade = (member: Member, type: string, id: string) =>
  type === 'friendspay' ? (payments.shares[id] ?? refuse('订单不存在')) : ownOrder(member, id)
