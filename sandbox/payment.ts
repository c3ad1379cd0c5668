/*
 * Plays the payment side for an order, from the list of ways to the final status. A payment starts
 * at one of two pay routes, which check the order and then either settle it at once or hand back
 * what the next step needs, such as a key for an SMS confirmation or a cashier address. The
 * immediate payments, the SMS confirmations and the cashier tap all end in settle, which marks the
 * order paid. The shared state links these requests: pending joins a key to its order, shares
 * joins a share id to its order, and unsettled delays the paid status.
 */
import type { Context } from 'hono'
import type { FriendsPay, PayInfo, PayTypeItem } from '../src/api/payment'
import { endpoints } from '../src/config/endpoints'
import { fromFen, toFen } from '../src/utils/money'
import { api, demand, ok, params, picture, refuse, seeded } from './core'
import { accounts, type Member, randomKey, signedInMember } from './member'
import { markPaid, type Order, orders, ownOrder } from './orders'

const state = seeded(() => ({
  /** Payments that an SMS code confirms, by the number that the app sends back. */
  pending: {} as Record<string, { order: Order; type: string }>,
  /** A fresh payment reports "not yet" this many times more. */
  unsettled: {} as Record<number, number>,
  /** Orders that a friend may pay, by the share's own id. */
  shares: {} as Record<string, Order>,
}))

// One way for each course that a payment can take.
const ways: (Pick<PayTypeItem, 'type' | 'name' | 'pwdpay' | 'is_bind'> & { icon: string })[] = [
  { type: 'balancepay', name: '余额支付', icon: 'wallet', pwdpay: 1 },
  { type: 'PAY_WAY_DCP_AND_TOKEN', name: 'DCP+TOKEN支付', icon: 'coins', pwdpay: 1 },
  { type: 'propmoneypay', name: '通证支付', icon: 'diamond', pwdpay: 1 },
  { type: 'planetpay', name: '星球授权支付', icon: 'planet', pwdpay: 3 },
  { type: 'PAY_WAY_BANK', name: '银行卡支付（尾号6688）', icon: 'credit-card' },
  { type: 'PAY_WAY_DCP_AND_BANK', name: 'DCP+银行卡支付', icon: 'credit-card-pay', pwdpay: 3 },
  { type: 'PAY_WAY_HUIPAY_BANK', name: '银行卡快捷支付', icon: 'building-bank' },
  { type: 'PAY_WAY_KUAIPAY_BANK', name: '银行卡快捷支付二', icon: 'bolt' },
  { type: 'PAY_WAY_SAVINGS_BANK', name: '储蓄卡支付', icon: 'pig-money', is_bind: 0 },
  { type: 'PAY_WAY_HUIPAY_WECHAT', name: '微信支付', icon: 'brand-wechat' },
  { type: 'alipay', name: '支付宝', icon: 'brand-alipay', pwdpay: 2 },
  { type: 'huijubankpay', name: '云闪付', icon: 'nfc' },
  { type: 'friendspay', name: '找朋友帮忙付', icon: 'friends' },
]
const nameOf = (type: string) => ways.find(way => way.type === type)?.name ?? refuse('支付方式不可用')
/** This way takes a fee of 5 %. */
const amountWith = (order: Order, type: string) => fromFen(toFen(order.order_money) * (type === 'propmoneypay' ? 1.05 : 1))

/**
 * Takes money from a balance only for balancepay with a payer, and only while the order is open.
 * With a balance of 50.00 and an order of 30.00, 5000 - 3000 leaves 2000 fen, or 20.00. The demand
 * stands before the first write, so a balance that is too low leaves both member and order
 * unchanged.
 */
function settle(order: Order, type: string, payer?: Member) {
  const isBalance = type === 'balancepay' && payer
  if (isBalance && order.status === '1') {
    const left = toFen(payer.balance) - toFen(order.order_money)
    demand(left >= 0, '余额不足')
    payer.balance = fromFen(left)
  }
  markPaid(order, type, nameOf(type))
  // The next query of the trade still reports status 1 and uses up this count; the one after it
  // reports 2.
  state.unsettled[order.order_id] = 1
}

// ---- the aggregate payment calls, on the partner road ----

api.post('/v2/aggregate_payment/pay/getPayType', async c => {
  const member = signedInMember(c)
  // Called only for its check that the order belongs to the member; the result is not used.
  ownOrder(member, (await params(c)).order_no)
  // The icon name is turned into img and left out of the reply. For ways other than balancepay the
  // balance is undefined, so JSON omits it.
  const list = ways.map(({ icon, ...way }) => ({ ...way, img: picture('icon', icon), pay_type: 'pay', balance: way.type === 'balancepay' ? member.balance : undefined }))
  return ok(c, list as PayTypeItem[])
})
// For propmoneypay an order of 100.00 is 10000 fen, times 1.05 gives 10500 fen, or 105.00. Other
// types get the order's own amount.
api.get('/saas_supply_chain/order/getOrderPayMoney', async c => {
  const { order_no, pay_type } = await params(c)
  return ok(c, amountWith(ownOrder(signedInMember(c), order_no), pay_type))
})

/**
 * String() lets a code pass whether it arrives as a number or as text.
 */
const isCode = (code: unknown) => ['1234', '123456'].includes(String(code))
/**
 * propmoneypay is named apart because its pwdpay is 1: it asks for the payment password and the
 * voucher code, while ways with pwdpay 3 ask for the voucher alone.
 */
const asksVoucher = (type: string) => type === 'propmoneypay' || ways.find(way => way.type === type)?.pwdpay === 3

/** A page outside the app, where the member pays the order by a tap. */
const cashier = (c: Context, order: Order) => `${new URL(c.req.url).origin}/api/sandbox/cashier/${order.order_no}`

// Runs every check before it creates a key or settles, so a refused request leaves no trace in the
// state. The type then decides the shape of the reply, which the app needs for its next step.
api.post('/aggregate_payment/pay', async c => {
  const member = signedInMember(c)
  const { type, order_no, pay_password, authCode } = await params(c)
  const order = ownOrder(member, order_no)
  const way = ways.find(one => one.type === type) ?? refuse('支付方式不可用')
  demand(order.status === '1', order.status === '-1' ? '订单已关闭' : '订单已支付，请勿重复支付')
  // Only an explicit 0 refuses. Ways without is_bind count as usable, and PAY_WAY_SAVINGS_BANK
  // always stops here.
  demand(way.is_bind !== 0, '请先绑定银行卡')
  demand(way.pwdpay !== 1 || pay_password === member.pay_password, '支付密码错误')
  demand(!asksVoucher(type) || isCode(authCode), '授权码错误')

  const key = randomKey()
  // The key must be filed before the reply goes out, because confirmBySms later finds the order
  // and the type by nothing else.
  if (type.endsWith('BANK')) state.pending[key] = { order, type }
  switch (type) {
    case 'PAY_WAY_BANK':
    case 'PAY_WAY_DCP_AND_BANK':
    case 'huijubankpay':
      return ok(c, key)
    case 'PAY_WAY_HUIPAY_BANK':
    case 'PAY_WAY_KUAIPAY_BANK':
      // The first ten characters of create_time lose their hyphens, so YYYY-MM-DD becomes
      // YYYYMMDD.
      return ok(c, { req_date: order.create_time.slice(0, 10).replaceAll('-', ''), req_seq_id: key })
    case 'PAY_WAY_HUIPAY_WECHAT':
      return ok(c, JSON.stringify({ scheme_code: cashier(c, order) }))
    case 'alipay':
      return ok(c, cashier(c, order))
    // The remaining ways need no further step. Of these, only balancepay draws on the member's
    // balance.
    default:
      settle(order, type, member)
      return ok(c, null, '支付成功')
  }
})
api.post('/aggregate_payment/voucher/sendVerificationCode', c => {
  signedInMember(c)
  return ok(c, null, '授权码已发送')
})

/**
 * Serves three routes whose requests name the same things differently: paygateBizSn or req_seq_id
 * carries the key from the pay call, and smsCode or sms_code carries the code. ownOrder makes sure
 * that the member who confirms also owns the order. No payer is passed to settle, as the filed
 * types leave the balance alone.
 */
async function confirmBySms(c: Context) {
  const member = signedInMember(c)
  const { paygateBizSn, req_seq_id, smsCode, sms_code } = await params(c)
  const { order, type } = state.pending[paygateBizSn ?? req_seq_id] ?? refuse('支付单不存在')
  ownOrder(member, order.order_no)
  demand(isCode(smsCode ?? sms_code), '验证码错误')
  settle(order, type)
  return ok(c, null, '支付成功')
}
api.post('/voskshop/protocol/protocolpayconfirm', confirmBySms)
api.post('/aggregate_payment/quickPay', confirmBySms)
api.post('/aggregate_payment/common/quickPay', confirmBySms)
api.post('/voskshop/protocol/resendpaySms', async c => {
  demand(state.pending[(await params(c)).paygateBizSn], '支付单不存在')
  return ok(c, null, '验证码已发送')
})

const cashierPage = (body: string) => `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>演示收银台</title>
<body style="font:16px sans-serif;text-align:center;padding:15vh 24px">${body}`
api.get('/sandbox/cashier/:order_no', c => {
  const order = orders.list.find(({ order_no }) => order_no === c.req.param('order_no')) ?? refuse('订单不存在')
  return c.html(cashierPage(order.status === '1'
    ? `<h2>￥${order.order_money}</h2><form method="post"><button style="font:inherit;padding:12px 48px">支付成功</button></form>`
    : '<h2>已支付</h2><p>请回到岚栖优选查看结果。</p>'))
})
api.post('/sandbox/cashier/:order_no', c => {
  const order = orders.list.find(({ order_no }) => order_no === c.req.param('order_no')) ?? refuse('订单不存在')
  if (order.status === '1') settle(order, 'alipay')
  return c.redirect(c.req.url)
})

// ---- the trade itself, asked on both roads ----

/** A share is a trade of its own, which anybody may pay; any other trade is the member's order. */
const findTrade = (member: Member, type: string, id: string) =>
  type === 'friendspay' ? (state.shares[id] ?? refuse('订单不存在')) : ownOrder(member, id)

api.get('/pay/info/:type/:id', c => {
  const member = signedInMember(c)
  const { type, id } = c.req.param()
  const order = findTrade(member, type, id)
  // Any status other than open ('1') or closed ('-1') counts as paid, so an order that has moved
  // on after payment still reports as paid.
  const isPaid = !['1', '-1'].includes(order.status)
  const info: PayInfo = {
    trade_type: type,
    trade_id: id,
    money: order.order_money,
    body: order.goods.map(line => line.goods_name).join('、') || '订单支付',
    status: isPaid && !state.unsettled[order.order_id] ? 2 : 1,
    pay_type_list: [
      { key: 'balancepay', name: `余额支付（${member.balance}）`, icon: picture('icon', 'wallet') },
      { key: 'wechatpay', name: '微信支付', icon: picture('icon', 'brand-wechat') },
      { key: 'alipay', name: '支付宝', icon: picture('icon', 'brand-alipay') },
      { key: 'friendspay', name: '找朋友帮忙付', icon: picture('icon', 'friends') },
    ],
  }
  // Counting down after info is built matters: with a count of 1, this reply still says 1 and the
  // next says 2. Counting first would report the payment as done at once.
  if (isPaid && state.unsettled[order.order_id]) state.unsettled[order.order_id]--
  return ok(c, order.status === '-1' ? null : info)
})
api.post('/pay', async c => {
  const member = signedInMember(c)
  const { trade_type, trade_id, type } = await params(c)
  const order = findTrade(member, trade_type, String(trade_id))
  demand(order.status === '1', order.status === '-1' ? '订单已关闭' : '订单已支付，请勿重复支付')
  if (type === 'wechatpay') return ok(c, { prepayid: randomKey(), package: 'Sign=WXPay' })
  if (type === 'alipay') return ok(c, { url: '/app/pages/pay/browser', param: { alipay: cashier(c, order), trade_type, trade_id } })
  demand(type === 'balancepay', '支付方式不可用')
  // The payer is the member who calls, so for a shared order the friend's balance pays and not
  // that of the order's owner.
  settle(order, type, member)
  return ok(c)
})

// ---- a friend pays ----

function shareOf(id: string, order: Order): FriendsPay {
  // The order's member must exist in accounts, since destructuring a missing one would throw.
  const { nickname, headimg } = accounts.members.find(({ member_id }) => member_id === order.member_id)!
  return { id, money: order.order_money, status: order.status === '1' ? 1 : order.status === '-1' ? -1 : 2, member: { nickname, headimg }, goods: order.goods }
}
api.post(`/${endpoints.friendsPay}`, async c => {
  const order = ownOrder(signedInMember(c), (await params(c)).trade_id)
  // Sharing the same order again gives back its first id, so links already sent keep working. The
  // match is by object identity, not by order number.
  const id = Object.keys(state.shares).find(key => state.shares[key] === order) ?? randomKey()
  state.shares[id] = order
  return ok(c, shareOf(id, order))
})
api.get(`/${endpoints.friendsPay}/:id`, c => {
  const id = c.req.param('id')
  return ok(c, shareOf(id, state.shares[id] ?? refuse('订单不存在')))
})
