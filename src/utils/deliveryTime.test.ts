import { afterEach, expect, it, vi } from 'vitest'
import { immediateDelivery, deliveryDays } from './deliveryTime'

// Run in a time zone west of China, where the local date is often a day earlier.
vi.stubEnv('TZ', 'America/New_York')
afterEach(() => void vi.useRealTimers())

const hours = (start: number, end: number) => ({ start_time: start * 3600, end_time: end * 3600 })
/** Pickup from a store: hourly slots from Thursday to Saturday. */
const pickupRules = {
  time_interval: 60,
  time_week: '4, 5 ,6',
  trade_time_json: [hours(9, 11), hours(13, 14.5)],
}
const deliveryRules = {
  ...pickupRules,
  type: 'subscribe' as const,
  most_day: 2,
  advance_day: 0,
}

it.each([
  {
    offer: "the allowed weekdays of a week, without today's past times",
    rules: pickupRules,
    time: '09:30',
    expected: {
      '01月01日周四': ['10:00-11:00', '13:00-14:00', '14:00-14:30'],
      '01月02日周五': ['09:00-10:00', '10:00-11:00', '13:00-14:00', '14:00-14:30'],
      '01月03日周六': ['09:00-10:00', '10:00-11:00', '13:00-14:00', '14:00-14:30'],
    },
  },
  {
    offer: 'immediate delivery during opening hours',
    rules: { ...deliveryRules, most_day: 1 },
    time: '10:00',
    expected: { '01月01日周四': [immediateDelivery, '13:00-14:00', '14:00-14:30'] },
  },
  {
    offer: "only days after the shop's lead time, with whole opening hours if there is no interval",
    rules: { ...deliveryRules, advance_day: 2, time_interval: 0 },
    time: '10:00',
    expected: { '01月03日周六': ['09:00-11:00', '13:00-14:30'] },
  },
  {
    offer: 'nothing without weekdays',
    rules: { ...pickupRules, time_week: [] },
    time: '10:00',
    expected: {},
  },
  {
    offer: 'nothing without opening hours',
    rules: { ...pickupRules, trade_time_json: null },
    time: '10:00',
    expected: {},
  },
])('offers delivery times: $offer', ({ rules, time, expected }) => {
  const thursday = '2026-01-01'
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${thursday}T${time}+08:00`) })
  const offeredDays = deliveryDays(rules).map(({ md, week, children }) => [
    md + week,
    children.map(({ text }) => text),
  ])
  expect(offeredDays).toEqual(Object.entries(expected))
})
