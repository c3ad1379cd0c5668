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

const list: Partial<CpsOrder>[] = []
const read = async () => ({ data: { data: list } }) as any
const open = (more: { reopens?: boolean; source?: { orders: typeof read } } = {}) =>
  runOnPage(() =>
    useOrderForm({
      label: '蛋糕订单',
      mold: 'cake',
      checkAt: { url: '/addon/cake/pages/order/index' },
      source: { orders: read },
      ...more,
    }),
  )
let count = 0
const create = async () => ({ code: 1, msg: '', data: { orderNo: `N${++count}` } })
/** Number of the order whose payment page was opened last. */
const opened = () => vi.mocked(openPage).mock.lastCall?.[0].param?.orderNo

it('reuses the order for the same choice until the payment page marks that order as no longer payable', async () => {
  const form = open()
  const numbers: unknown[] = []
  const place = async (cake: string) => {
    await form.placeOrder({ cake }, create, () => true)
    numbers.push(opened())
  }
  for (const cake of ['a', 'a', 'b', 'a']) await place(cake)
  setPayable('N1', false)
  for (const cake of ['a', 'b']) await place(cake)
  expect(numbers).toEqual(['N1', 'N1', 'N2', 'N1', 'N3', 'N2'])
})

const minutesAgo = (minutes: number) => serverTime(Date.now() / 1000 - minutes * 60)
it.each<[string, Partial<CpsOrder>[], string | undefined, number?]>([
  ['the order', [{}], 'L0'],
  [
    'the order, if the response shows that the phone is ten minutes fast',
    [{ createtime: minutesAgo(10) }],
    'L0',
    10,
  ],
  ['an order for another choice', [{ payAmount: '2.00' }], undefined],
  ['an order that is paid', [{ paytime: minutesAgo(0) }], undefined],
  ['an earlier order', [{ createtime: minutesAgo(2) }], undefined],
  ['two orders that match', [{}, {}], undefined],
])(
  'opens an unconfirmed order only if exactly one order in the list matches: %s',
  async (_, rows, found, minutesFast = 0) => {
    list.splice(
      0,
      9,
      ...rows.map((row, at) => ({
        orderNo: `L${at}`,
        createtime: minutesAgo(0),
        payAmount: '1.00',
        ...row,
      })),
    )
    const lost = () => Promise.reject({ errMsg: 'request:fail' })
    serverClockOffset.value = 0
    const orders = () => ((serverClockOffset.value = -minutesFast * 60_000), read())
    const ordered = open({ source: { orders } }).placeOrder(
      {},
      lost,
      ({ payAmount }) => payAmount === '1.00',
    )
    await ordered.catch(() => {})
    expect(opened()).toBe(found)
  },
)

it.each<[string, Partial<CpsOrder>, boolean]>([
  ['is unpaid and matches', {}, true],
  ['is paid', { paytime: minutesAgo(3) }, false],
  ['was closed', { statusName: '已取消' }, false],
  ['is for another choice', { payAmount: '2.00' }, false],
])(
  'reopens an order of an earlier visit only if it is unpaid and matches the choice: an order that %s',
  async (_, row, isOpened) => {
    list.splice(0, 9, {
      orderNo: 'L0',
      createtime: minutesAgo(1500),
      payAmount: '1.00',
      statusName: '待付款',
      ...row,
    })
    await open({ reopens: true }).placeOrder({}, create, ({ payAmount }) => payAmount === '1.00')
    expect(opened()).toBe(isOpened ? 'L0' : `N${count}`)
  },
)

it.each([
  [
    'the orders of earlier visits cannot be loaded',
    () => Promise.reject({ errMsg: 'request:fail' }),
  ],
  ['the member has left the page while they were loading', () => (leavePage(), read())],
])('creates no order if %s', async (_, orders) => {
  list.length = 0
  const before = count
  await expect(
    open({ reopens: true, source: { orders } }).placeOrder({}, create, () => true),
  ).rejects.toBeTruthy()
  expect(count).toBe(before)
})

it('offers to open the order if the member left the form while it was created', async () => {
  vi.mocked(confirm).mockImplementation(async () => !vi.mocked(openPage).mock.calls.length)
  await open().placeOrder(
    {},
    () => (leavePage(), create()),
    () => true,
  )
  expect(confirm).toHaveBeenCalledOnce()
  expect(opened()).toBe(`N${count}`)
})
