import { expect, it, vi } from 'vitest'
import { payByUnionPay } from './unionpay'

const pay = vi.hoisted(() => vi.fn())
vi.mock('./system', () => ({ isAndroid: true }))
vi.mock('@capacitor/core', () => ({
  Capacitor: { isPluginAvailable: () => true },
  registerPlugin: () => ({ pay }),
}))

it.each([
  { pay_result: 'success', isPaid: true },
  { pay_result: 'cancel', isPaid: false },
  { pay_result: 'fail', isPaid: false },
])(
  'counts a payment as paid only if UnionPay reports success: $pay_result',
  async ({ pay_result, isPaid }) => {
    pay.mockResolvedValue({ pay_result })
    expect(await payByUnionPay('transaction number')).toBe(isPaid)
  },
)
