import { expect, it, vi } from 'vitest'
import { payByUnionPay } from './unionpay'

const pay = vi.hoisted(() => vi.fn())
vi.mock('./system', () => ({ isAndroid: true }))
vi.mock('@capacitor/core', () => ({
  Capacitor: { isPluginAvailable: () => true },
  registerPlugin: () => ({ pay }),
}))

it.each([
  ['success', true],
  ['cancel', false],
  ['fail', false],
])('counts the outcome "%s" as paid: %s', async (pay_result, isPaid) => {
  pay.mockResolvedValue({ pay_result })
  expect(await payByUnionPay('tn')).toBe(isPaid)
})
