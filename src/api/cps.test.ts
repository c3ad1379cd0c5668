import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { PartnerService } from '@/config/partner-services'
import { isOver, type CpsOrder } from './cps'

// Use a time zone west of China: orders contain Chinese times, which must not be read as the
// phone's local time.
beforeAll(() => {
  vi.stubEnv('TZ', 'America/New_York')
  vi.useFakeTimers({ now: new Date('2026-12-30T15:00+08:00') })
})
afterAll(() => void vi.useRealTimers().unstubAllEnvs())

interface Example {
  name: string
  service: PartnerService
  order: object
}
it.each<Example>([
  {
    name: 'delivery 31 minutes ago, one more than is tolerated',
    service: 'cake',
    order: { arriveTime: '2026-12-30 14:29' },
  },
  {
    name: 'delivery yesterday, in the extension',
    service: 'freshFlower',
    order: { arriveTime: '', jsonExtension: '{"arriveTime":"2026-12-29 18:00"}' },
  },
  {
    name: 'film this morning',
    service: 'movie',
    order: { productList: { sessionBeginTime: '2026年12月30日 09:10' } },
  },
  {
    name: 'service yesterday',
    service: 'teethClean',
    order: { productList: '{"servicesTime":"2026-12-29"}' },
  },
  {
    name: 'reservation for yesterday evening',
    service: 'dryCleaningShop',
    order: { jsonExtension: { reservationDate: '2026/12/29', reservationStartTime: '18:00' } },
  },
])(
  'counts an order as over if its date has passed, at 15:00 on 30 December: $name',
  ({ service, order }) => {
    expect(isOver(order as CpsOrder, service)).toBe(true)
  },
)

it.each<Example>([
  {
    name: 'delivery 29 minutes ago, which is tolerated',
    service: 'cake',
    order: { arriveTime: '2026/12/30 14:31:00' },
  },
  {
    name: 'delivery today in a period',
    service: 'cake',
    order: { arriveTime: '2026-12-30 13:00-16:00' },
  },
  {
    name: 'last day today',
    service: 'ticket',
    order: { productList: { endDate: '2026-12-30 00:00:00' } },
  },
  {
    name: 'delivery this evening',
    service: 'cake',
    order: { arriveTime: '2026-12-30T18:00:00+08:00' },
  },
  {
    name: 'no date except that of its creation',
    service: 'cake',
    order: { arriveTime: null, createtime: '2026-01-01 08:00' },
  },
  {
    name: 'an empty date',
    service: 'ticket',
    order: { productList: { endDate: '0000-00-00' } },
  },
  {
    name: 'a text instead of a date',
    service: 'teethClean',
    order: { productList: { servicesTime: '尽快' } },
  },
  {
    name: 'a service whose orders never expire',
    service: 'phoneCredit',
    order: { endDate: '2026-01-01' },
  },
])(
  'does not count an order as over until its date has passed, at 15:00 on 30 December: $name',
  ({ service, order }) => {
    expect(isOver(order as CpsOrder, service)).toBe(false)
  },
)
