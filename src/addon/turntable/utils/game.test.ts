import { expect, it, vi } from 'vitest'
import { formatActivityTime, getPrizeCellIndex, highlightSteps, maskName } from './game'

it.each([
  [0, 0, 40, 5000],
  [7, 7, 47, 9700],
  [-1, 7, 47, 9700],
])('runs the highlight for result %i to cell %i', (result, cell, moves, time) => {
  const steps = highlightSteps(result)
  expect([
    steps.at(-1)!.index,
    steps.length - 1,
    steps.reduce((sum, { delay }) => sum + delay, 0),
  ]).toEqual([cell, moves, time])
})

it('finds the cell of a prize, and a random empty cell if nothing was won', () => {
  const ids = [4, -1, '9', -1, 9]
  expect([
    getPrizeCellIndex(9, ids),
    getPrizeCellIndex(5, ids),
    getPrizeCellIndex(-1, [4]),
  ]).toEqual([2, -1, -1])
  expect(new Set(Array.from({ length: 60 }, () => getPrizeCellIndex(-1, ids)))).toEqual(
    new Set([1, 3]),
  )
})

it("formats hours in China's time zone, and midnight as 24 only at the end of the period", () => {
  vi.stubEnv('TZ', 'America/New_York')
  expect(formatActivityTime('2024-05-01 00:00:00', '2024-05-02 00:00:00')).toBe(
    '2024-05-01 0点 至 2024-05-02 24点',
  )
  expect(formatActivityTime('2024-05-01 09:30:00', '2024-05-02 23:59:59')).toBe(
    '2024-05-01 9点 至 2024-05-02 23点',
  )
})

it('masks names without cutting an emoji in two', () => {
  expect(['A', '🌷小满', null].map(maskName)).toEqual(['A******A', '🌷******满', ''])
})
