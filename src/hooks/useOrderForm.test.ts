import { beforeEach, expect, it, vi } from 'vitest'
import { leavePage, runOnPage } from '../../tests/hook'
import type { CpsOrder } from '@/api/cps'
import { serverClockOffset } from '@/platform/http'
import { confirm } from '@/platform/messages'
import { setPayable } from '@/utils/checkstand'
import { openPage } from '@/utils/navigation'
import { serverTime } from '@/utils/time'
import { useOrderForm } from './useOrderForm'

vi.mock('@/utils/navigation')
vi.mock('@/platform/messages')
// Run in a time zone west of the server's. If the code read server times as local times, they would
// be in the future.
vi.stubEnv('TZ', 'America/New_York')
beforeEach(() => {
  localStorage.clear()
  vi.mocked(openPage).mockClear()
})

/** The member's orders on the server. */
let serverOrders: Partial<CpsOrder>[] = []
const loadOrders = async () => ({ data: { data: serverOrders } }) as any
const renderOrderForm = (
  options: { reopens?: boolean; source?: { orders: typeof loadOrders } } = {},
) =>
  runOnPage(() =>
    useOrderForm({
      label: '蛋糕订单',
      mold: 'cake',
      source: { orders: loadOrders },
      ...options,
    }),
  )

let createdCount = 0
/** Creates the orders "N1", "N2" and so on. */
const createOrder = async () => {
  createdCount++
  return { code: 1, msg: '', data: { orderNo: `N${createdCount}` } }
}
const matchesAnyOrder = () => true
const loseResponse = () => Promise.reject({ errMsg: 'request:fail' })
/** Number of the order whose payment page was opened last. */
const openedOrderNo = () => vi.mocked(openPage).mock.lastCall?.[0].param?.orderNo

it('reuses the order for the same choice until the payment page marks that order as no longer payable', async () => {
  const form = renderOrderForm()
  const orderCake = async (cake: string) => {
    await form.placeOrder({ cake }, createOrder, matchesAnyOrder)
    return openedOrderNo()
  }
  expect(await orderCake('a')).toBe('N1')
  expect(await orderCake('a')).toBe('N1')
  expect(await orderCake('b')).toBe('N2')
  expect(await orderCake('a')).toBe('N1')

  setPayable('N1', false)
  expect(await orderCake('a')).toBe('N3')
  expect(await orderCake('b')).toBe('N2')
})

const minutesAgo = (minutes: number) => serverTime(Date.now() / 1000 - minutes * 60)
const chosenAmount = '1.00'
const matchesChoice = ({ payAmount }: CpsOrder) => payAmount === chosenAmount

it.each<{ name: string; rows: Partial<CpsOrder>[]; opened?: string; minutesFast?: number }>([
  { name: 'the order', rows: [{}], opened: 'L0' },
  {
    name: 'the order, if the response shows that the phone is ten minutes fast',
    rows: [{ createtime: minutesAgo(10) }],
    minutesFast: 10,
    opened: 'L0',
  },
  { name: 'an order for another choice', rows: [{ payAmount: '2.00' }] },
  { name: 'an order that is paid', rows: [{ paytime: minutesAgo(0) }] },
  { name: 'an earlier order', rows: [{ createtime: minutesAgo(2) }] },
  { name: 'two orders that match', rows: [{}, {}] },
])(
  'opens an order whose creation got no response only if exactly one order in the list matches: $name',
  async ({ rows, opened, minutesFast = 0 }) => {
    serverOrders = rows.map((row, index) => ({
      orderNo: `L${index}`,
      createtime: minutesAgo(0),
      payAmount: chosenAmount,
      ...row,
    }))
    serverClockOffset.value = 0
    const orders = () => {
      serverClockOffset.value = -minutesFast * 60_000
      return loadOrders()
    }
    const placed = renderOrderForm({ source: { orders } }).placeOrder(
      {},
      loseResponse,
      matchesChoice,
    )
    if (opened) await placed
    else await expect(placed).rejects.toEqual({ errMsg: 'request:fail' })
    expect(openedOrderNo()).toBe(opened)
  },
)

it.each<{ order: string; row: Partial<CpsOrder>; isReopened: boolean }>([
  { order: 'unpaid and matching', row: {}, isReopened: true },
  { order: 'paid', row: { paytime: minutesAgo(3) }, isReopened: false },
  { order: 'closed', row: { statusName: '已取消' }, isReopened: false },
  { order: 'for another choice', row: { payAmount: '2.00' }, isReopened: false },
])(
  'reopens an order of an earlier visit only if it is unpaid and matches the choice: $order',
  async ({ row, isReopened }) => {
    const yesterday = minutesAgo(25 * 60)
    serverOrders = [
      {
        orderNo: 'L0',
        createtime: yesterday,
        payAmount: chosenAmount,
        statusName: '待付款',
        ...row,
      },
    ]
    const createdBefore = createdCount
    await renderOrderForm({ reopens: true }).placeOrder({}, createOrder, matchesChoice)
    expect(createdCount - createdBefore).toBe(isReopened ? 0 : 1)
    expect(openedOrderNo()).toBe(isReopened ? 'L0' : `N${createdCount}`)
  },
)

it.each([
  { reason: 'the orders of earlier visits cannot be loaded', orders: loseResponse },
  {
    reason: 'the member has left the page while they were loading',
    orders() {
      leavePage()
      return loadOrders()
    },
  },
])('creates no order if it is unknown whether one exists: $reason', async ({ orders }) => {
  serverOrders = []
  const createdBefore = createdCount
  const form = renderOrderForm({ reopens: true, source: { orders } })
  await expect(form.placeOrder({}, createOrder, matchesAnyOrder)).rejects.toBeTruthy()
  expect(createdCount).toBe(createdBefore)
})

it('offers to open the order if the member left the form while it was created', async () => {
  const pagesOpenedBeforeConfirming: unknown[] = []
  vi.mocked(confirm).mockImplementation(async () => {
    pagesOpenedBeforeConfirming.push(...vi.mocked(openPage).mock.calls)
    return true
  })
  const createWhileLeaving = () => {
    leavePage()
    return createOrder()
  }
  await renderOrderForm().placeOrder({}, createWhileLeaving, matchesAnyOrder)
  expect(confirm).toHaveBeenCalledOnce()
  expect(pagesOpenedBeforeConfirming).toEqual([])
  expect(openedOrderNo()).toBe(`N${createdCount}`)
})
