/*
 * Serves the agreement pages and stands in for the payment services, with routes set directly on
 * the server. A payment arrives either by a tap on the cashier page or by a WeChat call that names
 * a pending payment. Both act only while the order's status is '1', so a repeated payment changes
 * nothing.
 */
import { server } from './answer'
import { refuse } from './basics'
import { markPaid, orders } from './state/orders'
import { payments, payOrder } from './state/payment'

// External pages and services, which the real API server does not provide.

export const page = (
  title: string,
  body: string,
) => `<!doctype html><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title>
<style>
  html { background: #f6f6f6 }
  body { margin: 12px; padding: 8px 20px 20px; border-radius: 8px; background: #fff; color: #333; font: 15px/1.7 sans-serif }
  h1, h2 { font-size: 18px }
  p, li { color: #666 }
  a { color: #d92b0d }
  button { padding: 10px 32px; border: 0; border-radius: 99px; background: #d92b0d; color: #fff; font: inherit }
</style><body>${body}`

for (const [path, title] of [
  ['consumer', '用户协议'],
  ['privcy-tovn', '隐私政策'],
]) {
  server.get(`/xieyi/${path}.html`, c =>
    c.html(page(title, `<h1>${title}</h1><p>这是演示环境的${title}。</p>`)),
  )
}

// ---- demo payment page, where a tap pays the order ----

const payButton = (amount: string) =>
  `<h2>￥${amount}</h2><form method="post"><button>确认付款</button></form>`
const paidNotice = '<h2>已支付</h2><p>请回到岚栖优选查看结果。</p>'

const findOrder = (order_no: string) =>
  orders.list.find(order => order.order_no === order_no) ?? refuse('订单不存在')
server.get('/cashier/:order_no', c => {
  const { status, order_money } = findOrder(c.req.param('order_no'))
  const content = status === '1' ? payButton(order_money) : paidNotice
  return c.html(
    page('演示收银台', `<div style="text-align:center;padding:10vh 0">${content}</div>`),
  )
})
server.post('/cashier/:order_no', c => {
  const order = findOrder(c.req.param('order_no'))
  // A second tap, or a tap on an order that is no longer open, skips the payment and only shows
  // the page again.
  if (order.status === '1') {
    payOrder(order, 'alipay')
    payments.reportedLate.push(order.order_id)
  }
  // The redirect makes the browser load the page with GET, so reloading it does not send the form
  // again.
  return c.redirect(c.req.url)
})
/** WeChat accepts a payment at once, but notifies the API server a moment later. */
server.post('/wechat/:prepayid', c => {
  const { order, type } = payments.pending[c.req.param('prepayid')] ?? refuse('支付单不存在')
  // The status is read when the timer fires, because the order may have been paid or closed during
  // the wait.
  const notifyServer = () => {
    if (order.status === '1') markPaid(order, type, '微信支付')
  }
  // Even a delay of 0 lets this handler return its answer before the order is marked paid.
  setTimeout(notifyServer, process.env.VITEST ? 0 : 1000)
  return c.json({})
})
