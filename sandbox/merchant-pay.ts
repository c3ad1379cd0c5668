/*
 * Serves payment endpoints in two reply styles that share the same orders and payments. An order
 * is either paid at once or parked in `payments.pending` under a random key, which the client
 * receives and uses in the next step. Card payments are finished by `POST /voskshop/orderpay/pay`,
 * which checks the SMS code before paying. For WeChat, the member's `wx_openid` must be stored
 * before a payment can start.
 */
import type { Context } from 'hono'
import type * as api from '../src/addon/merchant/api'
import { answer, readParams, server } from './answer'
import { demand, randomKey, Refusal } from './basics'
import { picture } from './pictures'
import {
  addMember,
  memberByMobile,
  isValidCode,
  type Member,
  memberByToken,
  signIn,
} from './state/members'
import { addOrder, ownOrder, type Order } from './state/orders'
import { payments, pendingPayment, payOrder } from './state/payment'

// ---- older payment service ----

type Asked = { params: Record<string, any>; member?: Member; c: Context }
/**
 * Adds an endpoint of the older service. Its replies have a `status` instead of a `code`: 0 means
 * success, except for the list of payment methods (1).
 */
function answerOlder(
  route: string,
  handle: (asked: Asked) => unknown,
  { message = '操作成功', success = 0 } = {},
) {
  // The route has the form "METHOD path" without a leading slash: 'GET goods-order/localpayconf'
  // is served at /v1/goods-order/localpayconf.
  const [method, path] = route.split(' ')
  server.on(method, `/v1/${path}`, async c => {
    try {
      // A request without a known token still reaches the handler, so handlers that need an
      // account must demand `member` themselves. The handler's result is not awaited, so it has to
      // be synchronous.
      const member = memberByToken(c.req.header('access-token') ?? '')
      return c.json({
        status: success,
        message,
        data: handle({ params: await readParams(c), member, c }) ?? null,
      })
    } catch (error) {
      // Only refusals become replies; other errors go on to the server. A refusal without a code
      // gets 2, which differs from both success values, 0 and 1.
      if (!(error instanceof Refusal)) throw error
      return c.json({ status: error.code || 2, message: error.message, data: null })
    }
  })
}

/**
 * Payment types of the card methods, by method number. These payments must be confirmed by SMS
 * code.
 */
const cardTypes: Record<string, string | undefined> = {
  6: 'PAY_WAY_BANK',
  8: 'PAY_WAY_KUAIPAY_BANK',
}
const paymentMethod = (
  type: number,
  name: string,
  emoji: string,
  num?: string,
): api.LocalLifeMethod => ({
  type,
  name,
  img: picture('icon', emoji),
  num,
})
// This is the list whose success status is 1. The numbers given here come back as `orderType` when
// the order is created.
answerOlder(
  'GET goods-order/localpayconf',
  ({ member }) => {
    demand(member, '请先登录', 1000)
    return {
      pay_way: [
        paymentMethod(3, '余额支付', '👛', member.balance),
        paymentMethod(5, '积分支付', '🪙', String(member.point)),
        paymentMethod(2, '支付宝', '💠'),
        paymentMethod(7, '微信支付', '💚'),
        paymentMethod(6, '银行卡支付', '💳'),
        paymentMethod(8, '银行卡快捷支付', '⚡'),
        paymentMethod(9, '微信小程序', '💚'),
      ],
    }
  },
  { success: 1 },
)

answerOlder(
  'POST local-life/create-order',
  ({ params, member, c }) => {
    demand(member, '请先登录', 1000)
    demand(Number(params.tradeAmount) > 0, '请输入付款金额')
    demand(params.password === undefined || params.password === member.pay_password, '支付密码错误')
    // Amounts are kept as text with two decimals, so 12.5 is stored as "12.50".
    const money = Number(params.tradeAmount).toFixed(2)
    const order: Order = addOrder({
      member_id: member.member_id,
      trade_type: 'locallife',
      goods: [],
      goods_money: money,
      delivery_money: '0.00',
      discount_money: '0.00',
      order_money: money,
      more: { merchant: params.merchantName },
    })
    // The reply's shape depends on the method: a cashier URL for 2, an order number for 7, mini
    // program data for 9 and a payment key for the card methods 6 and 8. Other numbers are paid
    // immediately as 'balancepay'.
    const type = Number(params.orderType)
    if (type === 2) return `${new URL(c.req.url).origin}/cashier/${order.order_no}`
    if (type === 7) return { order_no: order.order_no }
    if (type === 9)
      return {
        appid: 'wx0000',
        path: 'pages/pay/index',
        order_no: order.order_no,
        type: 1,
        goods_money: money,
      }
    const cardType = cardTypes[type]
    if (!cardType) return payOrder(order, 'balancepay', member)
    const key = randomKey()
    // The order stays unpaid here. The entry keeps the payment type with the order, so that the
    // confirming step can pass both on to `payOrder`.
    payments.pending[key] = { order, type: cardType }
    return key
  },
  { message: '支付成功' },
)

// Replies 2 for a number that has an account and 1 for one that doesn't.
answerOlder('POST account/in-verify', ({ params }) => (memberByMobile(params.login_name) ? 2 : 1))
for (const path of ['sms/login-code', 'sms/register-code'])
  answerOlder(`PUT ${path}`, () => null, { message: '验证码已发送' })
answerOlder('POST account/in-quick', ({ params: { login_name, code } }) => {
  // The code is checked first, so a wrong one neither creates an account nor signs anyone in. An
  // unknown number with a valid code gets a new account.
  demand(isValidCode(code), '验证码错误')
  const token = signIn(memberByMobile(login_name) ?? addMember(login_name))
  return { sass_token: token, access_token: token, login_name }
})

// ---- card payments of the older service, requested through the newer API ----

answer<typeof api.getProtocolCards>('POST /voskshop/protocol/userbanklist', ({ member }) =>
  payments.cards.filter(card => card.member_id === member.member_id && card.firm === 'yinsheng'),
)
answer<typeof api.sendCardCode>(
  'POST /voskshop/orderpay/joinpay/send_bank_pay_sms',
  ({ params }) => {
    pendingPayment(params.order_no, cardTypes[8]!)
  },
  { msg: '验证码已发送' },
)
answer<typeof api.confirmCard>(
  'POST /voskshop/orderpay/pay',
  ({ params }) => {
    const { order, type } = pendingPayment(params.orderNo, cardTypes[8]!)
    // `extends` is JSON text, not an object, and holds the SMS code. A wrong code is refused
    // before `payOrder`, which leaves the order unpaid.
    demand(isValidCode(JSON.parse(params.extends).smsCode), '验证码错误')
    payOrder(order, type)
  },
  { msg: '支付成功' },
)

// ---- payment in WeChat's own browser ----

answer<typeof api.storeWechatCode>('GET /voskshop/getOpenId', ({ member, params }) => {
  // The ID is derived from the code, so code "abc" gives "openid-abc". Starting a WeChat payment
  // depends on this field.
  member.wx_openid = `openid-${params.code}`
  return null
})
answer<typeof api.startWechatPay>('POST /voskshop/joinPay', ({ member, params }) => {
  demand(member.wx_openid, '请先授权微信')
  const prepayId = randomKey()
  // `ownOrder` runs before the entry is written, so if it throws, no pending payment is left
  // behind. The key travels to the client inside `package`.
  payments.pending[prepayId] = { order: ownOrder(member, params.orderNo), type: 'wechatpay' }
  // The reply is JSON text, so the client has to parse it.
  return JSON.stringify({
    appId: 'wx0000',
    timeStamp: '0',
    nonceStr: randomKey(),
    package: `prepay_id=${prepayId}`,
    signType: 'RSA',
    paySign: '',
  })
})
