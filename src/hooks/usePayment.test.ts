import { expect, it, vi } from 'vitest'
import { runOnPage, flushPromises } from '../../tests/hook'
import { messageState } from '@/platform/messages'
import { payByUnionPay } from '@/platform/unionpay'
import { usePayment } from './usePayment'

vi.mock('@/platform/unionpay', () => ({ hasUnionPay: async () => true, payByUnionPay: vi.fn() }))

const ways = [
  { type: 'balancepay', pwdpay: 1 },
  { type: 'propmoneypay', pwdpay: 1 },
  { type: 'huijubankpay' },
  { type: 'plainpay' },
]
const accept = (data: unknown, msg = '') => Promise.resolve(Response.json({ code: 1, data, msg }))
const fail = (how: string) =>
  how === 'lost'
    ? Promise.reject(new TypeError('Failed to fetch'))
    : Promise.resolve(Response.json({ code: 0, msg: how }))

/** Opens the payment of an order of 168.00 yuan, which costs 176.40 with "propmoneypay". */
async function open(way: string, isPaid = false) {
  const sent: Record<string, unknown>[] = []
  const server = {
    amount: (url: string) => accept(url.includes('propmoneypay') ? '176.40' : '168.00'),
    pay: () => accept('tn', '已受理'),
  }
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    if (url.includes('getPayType')) return accept(ways)
    if (url.includes('getOrderPayMoney')) return server.amount(url)
    if (url.includes('voucher')) return accept(null)
    sent.push(JSON.parse(String(init.body)))
    return server.pay()
  })
  const host = {
    onPaid: vi.fn(),
    onUnconfirmed: vi.fn(),
    onAccepted: vi.fn(),
    markPending: () => () => {},
  }
  const payment = runOnPage(() =>
    usePayment({ ...host, checkPaid: async () => isPaid, noMethodMessage: '' }),
  )
  const trade = () => ({ trade_type: 'cps', money: payment.money })
  const start = (order_no: string) =>
    payment.loadMethods({ order_no, money: '168.00', methodsQuery: { trade_type: 1 }, trade })
  await start('LX1')
  await payment.selectMethod(way)
  const give = (text: string) => ((payment.typed = text), payment.submitStep())
  return { payment, start, give, server, sent, ...host }
}

it.each([
  ['accepted but got no response', 'lost', true, 1, ''],
  ['neither accepted nor answered', 'lost', false, 0, ''],
  ['refused although the order is paid', '请勿重复提交', true, 1, ''],
  ['refused because the order is paid', '订单已支付', false, 1, ''],
  ['refused because the order is paid or closed', '订单已支付或已关闭', false, 0, 'password'],
  ['refused', '支付密码错误', false, 0, 'password'],
])(
  'finds out whether the order is paid after a payment was %s',
  async (_, answer, isPaid, timesPaid, step) => {
    const { payment, give, server, sent, onPaid } = await open('balancepay', isPaid)
    server.pay = () => fail(answer)
    await payment.confirm()
    // A double tap must pay only once.
    await Promise.all([give('123456'), give('123456')])
    expect([sent.length, onPaid.mock.calls.length]).toEqual([1, timesPaid])
    expect([payment.step, payment.typed, payment.busy]).toEqual([step, '', false])
  },
)

it.each([
  ['支付密码错误', 'password'],
  ['授权码错误', 'voucher'],
])(
  'asks again for the password or the voucher code, whichever was wrong: %s',
  async (refusal, step) => {
    const { payment, give, server } = await open('propmoneypay')
    server.pay = () => fail(refusal)
    await payment.confirm()
    await give('123456')
    await give('1234')
    expect(payment.step).toBe(step)
  },
)

it.each([
  ['refused', '金额查询失败', undefined, ['168.00']],
  ['never received', 'lost', undefined, []],
  ['received on the second request', 'lost', '168.00', ['168.00']],
  ['different from the displayed one on the second request', 'lost', '170.00', []],
])(
  "never shows or sends the previous payment method's amount if the new one is %s",
  async (_, first, second, paid) => {
    const { payment, server, sent } = await open('propmoneypay')
    expect(payment.money).toBe('176.40')
    server.amount = () => fail(first)
    await payment.selectMethod('plainpay')
    expect(payment.money).toBe('168.00')
    if (second) server.amount = () => accept(second)
    await payment.confirm()
    expect(sent.map(one => one.money)).toEqual(paid)
    expect(payment.money).toBe(second ?? '168.00')
  },
)

it('keeps the payment method and its amount during a payment', async () => {
  const { payment, give, sent } = await open('balancepay')
  await Promise.all([payment.confirm(), payment.selectMethod('propmoneypay')])
  await payment.selectMethod('propmoneypay')
  await give('123456')
  expect(sent).toMatchObject([{ type: 'balancepay', money: '168.00' }])
  expect(payment.selectedType).toBe('balancepay')
})

it('never pays an order with the method selected for the previous order', async () => {
  const { payment, start, sent } = await open('plainpay')
  const started = start('LX2')
  await payment.confirm()
  await started
  await payment.confirm()
  expect(sent).toEqual([])
  await payment.selectMethod('plainpay')
  await payment.confirm()
  expect(sent).toMatchObject([{ order_no: 'LX2', type: 'plainpay' }])
})

it.each([true, false])(
  'relies only on the UnionPay app for whether the member has paid there: %s',
  async isPaid => {
    vi.mocked(payByUnionPay).mockResolvedValue(isPaid)
    messageState.toast = null
    const { payment, onPaid } = await open('huijubankpay')
    vi.useFakeTimers()
    const begun = payment.confirm()
    await vi.advanceTimersByTimeAsync(2000)
    vi.useRealTimers()
    await begun
    await flushPromises()
    expect(onPaid.mock.calls).toEqual(isPaid ? [['unionpay']] : [])
    expect(messageState).toMatchObject({ toast: isPaid ? null : { title: '银联支付失败' } })
  },
)
