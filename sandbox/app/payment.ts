import type * as api from '../../src/api/payment'
import { endpoints } from '../../src/config/endpoints'
import { fromFen, toFen } from '../../src/utils/money'
import { answer } from '../answer'
import { demand, randomKey, refuse } from '../basics'
import { picture } from '../pictures'
import { isValidCode, memberById } from '../state/members'
import { demandPayable, type Order, ownOrder } from '../state/orders'
import {
  cashierUrl,
  findOrderToPay,
  findMethod,
  hasRequiredCard,
  payments,
  paymentMethods,
  pendingPayment,
  requirements,
  payOrder,
  sortMethods,
} from '../state/payment'

// ---- aggregated payment, requested through the partner API client ----

answer<typeof api.getPayType>('POST /v2/aggregate_payment/pay/getPayType', ({ member, params }) => {
  const order = ownOrder(member, params.order_no)
  demandPayable(order)
  const isForGoods = order.trade_type === 'supply'
  const offered = paymentMethods.filter(method => isForGoods || !method.isForGoods)
  const methods = sortMethods(offered, member, order).map((method): api.PayTypeItem => {
    const { type, name, pwdpay, emoji } = method
    return {
      type,
      name,
      pwdpay,
      img: picture('icon', emoji),
      pay_type: 'pay',
      is_bind: Number(hasRequiredCard(member, method)),
      balance: type === 'balancepay' ? member.balance : undefined,
    }
  })
  const card: api.PayTypeItem = {
    type: 'PAY_WAY_LOMIRA_PAY',
    name: '沐禾卡',
    img: picture('icon', '🎫'),
    pay_type: 'mix_pay',
    is_bind: Number(member.member_id in payments.storedValue),
    balance: payments.storedValue[member.member_id] ?? '0.00',
  }
  return isForGoods ? methods : [...methods, card]
})
/** Returns the amount to pay, in yuan. The payment method `propmoneypay` adds a fee of 5 %. */
const amountDue = (order: Order, type: string) =>
  fromFen(toFen(order.order_money) * (type === 'propmoneypay' ? 1.05 : 1))
answer<typeof api.getOrderPayMoney>(
  'GET /saas_supply_chain/order/getOrderPayMoney',
  ({ member, params: { order_no, pay_type } }) => amountDue(ownOrder(member, order_no), pay_type),
)

/** Whether a payment must be confirmed with an authorisation code. */
const needsCode = (type: string) =>
  type === 'propmoneypay' || findMethod(type).pwdpay === requirements.authorisationCode

answer<typeof api.aggregatePay>(
  'POST /aggregate_payment/pay',
  ({ member, params: { type, order_no, pay_password, authCode, money, mix_type }, origin }) => {
    const order = ownOrder(member, order_no)
    const method = findMethod(type)
    demandPayable(order)
    demand(hasRequiredCard(member, method), '请先绑定银行卡')
    const isAmountCurrent = money === undefined || toFen(money) === toFen(amountDue(order, type))
    demand(isAmountCurrent, '支付金额已变化，请重新支付')
    const needsPassword = method.pwdpay === requirements.payPassword
    demand(!needsPassword || pay_password === member.pay_password, '支付密码错误')
    demand(!needsCode(type) || isValidCode(authCode), '授权码错误')

    if (!method.next) {
      payOrder(order, type, member, mix_type)
      return null
    }
    const key = randomKey()
    payments.pending[key] = { order, type }
    return method.next(order, key, origin)
  },
  { msg: '支付成功' },
)
answer<typeof api.sendVoucherCode>(
  'POST /aggregate_payment/voucher/sendVerificationCode',
  () => null,
  { msg: '授权码已发送' },
)

const protocolWays = ['PAY_WAY_BANK', 'PAY_WAY_DCP_AND_BANK']
for (const [path, ...types] of [
  ['/voskshop/protocol/protocolpayconfirm', ...protocolWays],
  ['/aggregate_payment/quickPay', 'PAY_WAY_HUIPAY_BANK'],
  ['/aggregate_payment/common/quickPay', 'PAY_WAY_KUAIPAY_BANK'],
]) {
  answer(
    `POST ${path}`,
    ({ member, params: { paygateBizSn, req_seq_id, smsCode, sms_code } }) => {
      const { order, type } = pendingPayment(paygateBizSn ?? req_seq_id, ...types)
      ownOrder(member, order.order_no)
      demand(isValidCode(smsCode ?? sms_code), '验证码错误')
      payOrder(order, type)
    },
    { msg: '支付成功' },
  )
}
answer<typeof api.resendProtocolPaySms>(
  'POST /voskshop/protocol/resendpaySms',
  ({ params }) => {
    pendingPayment(params.paygateBizSn, ...protocolWays)
  },
  { msg: '验证码已发送' },
)

// ---- payment status and direct payment, for the main and the partner API client ----

answer<typeof api.getPayInfo>('GET /pay/info/:type/:id', ({ member, params: { type, id } }) => {
  const order = findOrderToPay(member, type, id)
  if (order.status === '-1') return null
  const isReportedLate = payments.reportedLate.includes(order.order_id)
  payments.reportedLate = payments.reportedLate.filter(order_id => order_id !== order.order_id)
  const isUnpaid = order.status === '1' || isReportedLate
  const goodsNames = order.goods.map(line => line.goods_name).join('、')
  return {
    trade_type: type,
    trade_id: id,
    money: order.order_money,
    body: goodsNames || order.more.body || '订单支付',
    status: isUnpaid ? 1 : 2,
    pay_type_list: sortMethods(
      [
        { key: 'balancepay', name: `余额支付（${member.balance}）`, icon: picture('icon', '👛') },
        { key: 'alipay', name: '支付宝', icon: picture('icon', '💠') },
        { key: 'wechatpay', name: '微信支付', icon: picture('icon', '💚') },
        { key: 'friendspay', name: '找朋友帮忙付', icon: picture('icon', '🤝') },
      ],
      member,
      order,
    ),
  }
})
answer<typeof api.createPay>(
  'POST /pay',
  ({ member, params: { trade_type, trade_id, type }, origin }) => {
    const order = findOrderToPay(member, trade_type, String(trade_id))
    demandPayable(order)
    if (type === 'wechatpay') {
      const prepayid = randomKey()
      payments.pending[prepayid] = { order, type }
      const timestamp = String(Math.floor(Date.now() / 1000))
      return {
        partnerid: '1900000109',
        prepayid,
        noncestr: randomKey(),
        timestamp,
        package: 'Sign=WXPay',
        sign: randomKey(),
      }
    }
    if (type === 'alipay')
      return {
        url: '/app/pages/pay/browser',
        param: { alipay: cashierUrl(origin, order), trade_type, trade_id },
      }
    demand(type === 'balancepay', '支付方式不可用')
    payOrder(order, type, member)
    return null
  },
)

// ---- payment by a friend ----

/**
 * `status` of a payment by a friend, for unpaid (1) and closed (-1) orders. All other orders have
 * been paid and get 2.
 */
const shareStatuses: Partial<Record<string, api.FriendsPay['status']>> = { 1: 1, '-1': -1 }
function shareReply(id: string, order: Order): api.FriendsPay {
  const { nickname, headimg } = memberById(order.member_id)!
  return {
    id,
    money: order.order_money,
    status: shareStatuses[order.status] ?? 2,
    member: { nickname, headimg },
    goods: order.goods,
  }
}
answer<typeof api.shareForFriendsPay>(`POST /${endpoints.friendsPay}`, ({ member, params }) => {
  const order = ownOrder(member, params.trade_id)
  const existingId = Object.keys(payments.shares).find(key => payments.shares[key] === order)
  const id = existingId ?? randomKey()
  payments.shares[id] = order
  return shareReply(id, order)
})
answer<typeof api.getFriendsPay>(
  `GET /${endpoints.friendsPay}/:id`,
  ({ params: { id } }) => shareReply(id, payments.shares[id] ?? refuse('订单不存在')),
  { visitor: true },
)
