import { expect, it, vi } from 'vitest'
import { onScreen, settle } from '../../tests/hook'
import type { OrderCalculation } from '@/api/checkout'
import { emit, topPage } from '@/platform/pages'
import { useCheckout } from './useCheckout'

it('repeats an order whose answer was lost under its key, so that the server makes it once', async () => {
  let calculations = 0
  /** The server's orders by their key. */
  const orders = new Map<string, { order_id: number }>()
  const pay = vi.fn()
  const checkout = onScreen(() =>
    useCheckout({
      orderPage: '/addon/shop/pages/order/detail',
      pay,
      calculate: async () =>
        ({
          order_key: `key${++calculations}`,
          goods_data: {},
          basic: { goods_money: '20.00', delivery_money: '0.00', order_money: '20.00', has_goods_types: [] },
          delivery: { delivery_type: 'express', delivery_type_list: {}, take_address: {}, take_store: {} },
        }) as OrderCalculation,
      async create({ order_key }) {
        const isLost = !orders.size
        if (!orders.has(order_key)) orders.set(order_key, { order_id: orders.size + 1 })
        if (isLost) throw { errMsg: 'request:fail' }
        return orders.get(order_key)
      },
    }),
  )
  await checkout.start()
  await checkout.submit()
  expect(pay).not.toHaveBeenCalled()
  // The member looks at another app before trying again.
  emit(topPage()!, 'show')
  await settle()
  await Promise.all([checkout.submit(), checkout.submit()])
  expect([...orders.keys()]).toEqual(['key1'])
  expect(pay).toHaveBeenCalledExactlyOnceWith({ order_id: 1 }, checkout.data)
})
