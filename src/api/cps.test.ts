import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { isOver, type CpsOrder } from './cps'

// Use a time zone west of China: the times are Chinese, whatever the phone's time zone is.
beforeAll(() => {
  vi.stubEnv('TZ', 'America/New_York')
  vi.useFakeTimers({ now: new Date('2026-12-30T15:00+08:00') })
})
afterAll(() => void vi.useRealTimers().unstubAllEnvs())

it.each<[boolean, object]>([
  [true, { arriveTime: '2026-12-30 14:29' }],
  [false, { arriveTime: '2026/12/30 14:31:00' }],
  [false, { arriveTime: '2026-12-30 13:00-16:00' }],
  [true, { arriveTime: '', jsonExtension: '{"arriveTime":"2026-12-29 18:00"}' }],
  [true, { productList: { sessionBeginTime: '2026年12月30日 09:10' } }],
  [true, { productList: '{"servicesTime":"2026-12-29"}' }],
  [false, { productList: { endDate: '2026-12-30 00:00:00' } }],
  [true, { jsonExtension: { reservationDate: '2026/12/29', reservationStartTime: '18:00' } }],
  [false, { arriveTime: '2026-12-30T18:00:00+08:00' }],
  [
    false,
    {
      arriveTime: null,
      productList: { endDate: '0000-00-00', servicesTime: '尽快' },
      createtime: '2026-01-01 08:00',
    },
  ],
])('reports whether it is too late to pay: %s for %o', (is, order) =>
  expect(isOver(order as CpsOrder)).toBe(is),
)
