import { beforeEach, expect, it, vi } from 'vitest'
import { createManualRequest, runOnPage, flushPromises } from '../../tests/hook'
import {
  getOrderCreateLocal,
  type LocalDeliverySettings,
  type OrderCalculation,
} from '@/api/checkout'
import { confirm } from '@/platform/messages'
import { emit, pageStack, topPage } from '@/platform/pages'
import { openPage } from '@/utils/navigation'
import { useCheckout } from './useCheckout'

vi.mock('@/utils/navigation')
vi.mock('@/platform/messages')
vi.mock('@/api/checkout')
beforeEach(() => void vi.mocked(openPage).mockClear())

const calculation = (order_key: string) =>
  ({
    order_key,
    goods_data: {},
    basic: {
      goods_money: '20.00',
      delivery_money: '0.00',
      order_money: '20.00',
      has_goods_types: [],
    },
    delivery: {
      delivery_type: 'express',
      delivery_type_list: {},
      take_address: {},
      take_store: {},
    },
  }) as OrderCalculation

it('retries an order that got no response with the same key, so that the server creates it only once', async () => {
  let calculations = 0
  let tries = 0
  let isBusy = false
  /** Orders on the server, by `order_key`. */
  const orders = new Map<string, { order_id: number }>()
  const pay = vi.fn()
  const checkout = runOnPage(() =>
    useCheckout({
      orderPage: '/addon/shop/pages/order/detail',
      pay,
      async calculate() {
        if (isBusy) throw { code: 0, msg: '系统繁忙' }
        return calculation(`key${++calculations}`)
      },
      async create({ order_key }) {
        tries++
        if (tries === 2) throw { code: 0, msg: '系统繁忙' }
        if (!orders.has(order_key)) orders.set(order_key, { order_id: orders.size + 1 })
        if (tries === 1) throw { errMsg: 'request:fail' }
        return orders.get(order_key)
      },
    }),
  )
  await checkout.start()
  await checkout.submit()
  expect(pay).not.toHaveBeenCalled()
  isBusy = true
  await checkout.chooseCoupon()
  isBusy = false
  // The member switches to another app and comes back before trying again.
  emit(topPage()!, 'show')
  await flushPromises()
  await checkout.submit()
  await flushPromises()
  await Promise.all([checkout.submit(), checkout.submit()])
  expect([...orders.keys()]).toEqual(['key1'])
  expect(pay).toHaveBeenCalledExactlyOnceWith({ order_id: 1 }, checkout.data)
})

it('creates no order while the price is being recalculated, and never a second one', async () => {
  const { calls, request } = createManualRequest<OrderCalculation>()
  const create = vi.fn(async () => ({ order_id: 1 }))
  const checkout = runOnPage(() =>
    useCheckout({
      orderPage: '/addon/shop/pages/order/detail',
      pay() {},
      calculate: request,
      create,
    }),
  )
  checkout.start()
  await calls[0].resolve(calculation('key1'))
  checkout.chooseCoupon()
  await checkout.submit()
  expect(create).not.toHaveBeenCalled()

  await calls[1].resolve(calculation('key2'))
  await checkout.submit()
  await checkout.submit()
  expect(create).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ order_key: 'key2' }))
  expect(openPage).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ url: '/addon/shop/pages/order/detail', param: { order_id: 1 } }),
  )
})

it.each(['made', 'opened for payment'])(
  'offers to open the order if the member left the page while it was %s',
  async moment => {
    vi.mocked(confirm).mockResolvedValue(true)
    const goBackAt = (now: string) =>
      now === moment && (pageStack.value = pageStack.value.slice(0, -1))
    const pay = async () => goBackAt('opened for payment')
    const create = async () => (goBackAt('made'), { order_id: 7 })
    const checkout = runOnPage(() =>
      useCheckout({
        orderPage: '/addon/shop/pages/order/detail',
        pay,
        calculate: async () => calculation('key'),
        create,
      }),
    )
    pageStack.value = [{ ...topPage()! }, topPage()!]
    await checkout.start()
    await checkout.submit()
    expect(openPage).toHaveBeenLastCalledWith({
      url: '/addon/shop/pages/order/detail',
      mode: 'navigateTo',
      param: { order_id: 7 },
    })
  },
)

it('makes the time picker check the chosen delivery slot again after every calculation', async () => {
  const localDelivery = { time_is_open: 1, time_interval: 30 } as LocalDeliverySettings
  vi.mocked(getOrderCreateLocal).mockResolvedValue({ code: 1, msg: '', data: localDelivery })
  const checkout = runOnPage(() =>
    useCheckout({
      orderPage: '/addon/shop/pages/order/detail',
      handover: 'always',
      pay() {},
      calculate: async () => calculation('key'),
      create: async () => ({ order_id: 1 }),
    }),
  )
  await checkout.start()
  await checkout.chooseDelivery('local_delivery')
  const earlierRules = checkout.timeRules
  expect(earlierRules).toMatchObject({ time_interval: 30 })

  // The picker only checks the slot when it receives a new object.
  await checkout.chooseCoupon()
  expect(checkout.timeRules).toEqual(earlierRules)
  expect(checkout.timeRules).not.toBe(earlierRules)
})
