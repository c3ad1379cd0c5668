import { expect, it } from 'vitest'
import { saleOf, timeLine } from './showing'

it.each([
  [null, '购票'],
  ['1', '购票'],
  [0, '未开售'],
  [2, '已售罄'],
  [undefined, '已售罄'],
])('labels a showing with the ticket status %s as %s', (ticketStatus, text) =>
  expect(saleOf({ ticketStatus })).toBe(text),
)

it.each([
  ['2026-03-08 23:05:00', '2026/03/09 01:10', '周日 3月8日 23:05–01:10'],
  [undefined, undefined, ''],
])('formats the time from %s to %s', (showTime, endTime, text) =>
  expect(timeLine({ showTime, endTime })).toBe(text),
)
