import { afterEach, expect, it, vi } from 'vitest'
import { immediateDelivery, deliveryDays } from './deliveryTime'

// A member in another time zone, where the date is still that of the day before.
vi.stubEnv('TZ', 'America/New_York')
afterEach(() => void vi.useRealTimers())

const hours = (start: number, end: number) => ({ start_time: start * 3600, end_time: end * 3600 })
const store = {
  time_interval: 60,
  time_week: '4, 5 ,6',
  trade_time_json: [hours(9, 11), hours(13, 14.5)],
}
const local = { ...store, type: 'subscribe' as const, most_day: 2, advance_day: 0 }

it.each([
  [
    "the allowed weekdays of a week, without today's past times",
    store,
    '09:30',
    [
      '01月01日周四 10:00-11:00 13:00-14:00 14:00-14:30',
      '01月02日周五 09:00-10:00 10:00-11:00 13:00-14:00 14:00-14:30',
      '01月03日周六 09:00-10:00 10:00-11:00 13:00-14:00 14:00-14:30',
    ],
  ],
  [
    'immediate delivery during opening hours',
    { ...local, most_day: 1 },
    '10:00',
    [`01月01日周四 ${immediateDelivery} 13:00-14:00 14:00-14:30`],
  ],
  [
    "only days after the shop's lead time",
    { ...local, advance_day: 2, time_interval: 0 },
    '10:00',
    ['01月03日周六 09:00-11:00 13:00-14:30'],
  ],
  [
    'the whole opening hours if the interval is negative',
    { ...local, most_day: 1, time_interval: -30 },
    '08:00',
    ['01月01日周四 09:00-11:00 13:00-14:30'],
  ],
  ['nothing without weekdays', { ...store, time_week: [] }, '10:00', []],
  ['nothing without hours', { ...store, trade_time_json: null }, '10:00', []],
])('offers %s', (_, rules, time, expected) => {
  // A Thursday.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`2026-01-01T${time}+08:00`) })
  const days = deliveryDays(rules).map(
    ({ md, week, children }) => `${md}${week} ${children.map(({ text }) => text).join(' ')}`,
  )
  expect(days).toEqual(expected)
})
