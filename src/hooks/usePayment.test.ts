import { expect, it, vi } from 'vitest'
import { onScreen } from '../../tests/hook'
import { usePayment } from './usePayment'

it.each([
  ['taken, but its answer was lost', 'lost', true, true],
  ['not taken', 'lost', false, false],
  ['refused, because it is paid already', '订单已支付', true, true],
  ['refused', '支付密码错误', false, false],
])('follows the order when a payment was %s', async (_, answer, isPaid, isDone) => {
  const sent: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    if (url.includes('getPayType')) return Response.json({ code: 1, data: [{ type: 'balancepay', pwdpay: 1 }] })
    if (url.includes('getOrderPayMoney')) return Response.json({ code: 1, data: '20.00' })
    sent.push(url)
    return answer === 'lost' ? Promise.reject(new TypeError('Failed to fetch')) : Response.json({ code: 0, msg: answer })
  })
  const onPaid = vi.fn()
  const payment = onScreen(() => usePayment({ onPaid, isPaid: async () => isPaid, onReturn() {}, choosesFirst: true, noWay: '' }))
  await payment.start({ order_no: 'LX1', money: 20, offer: { trade_type: 1 }, trade: () => ({ trade_type: 'supply' }) })
  await payment.confirm()
  payment.typed = '123456'
  // A double tap pays once.
  await Promise.all([payment.give(), payment.give()])
  expect([sent.length, onPaid.mock.calls.length]).toEqual([1, isDone ? 1 : 0])
  // What was not paid can be tried again.
  expect([payment.step, payment.busy]).toEqual(['password', false])
})
