import { expect, it, vi } from 'vitest'
import { formatActivityTime, getPrizeCellIndex, highlightSteps, maskName } from './game'

it.each([
  { cell: 'the first cell', result: 0, lastIndex: 0, moves: 5 * 8, duration: 5000 },
  { cell: 'the last cell', result: 7, lastIndex: 7, moves: 5 * 8 + 7, duration: 9700 },
  {
    cell: 'the last cell if the result is invalid',
    result: -1,
    lastIndex: 7,
    moves: 5 * 8 + 7,
    duration: 9700,
  },
])(
  'runs the highlight for five rounds of eight cells and on to the result, in a fixed time: $cell',
  ({ result, lastIndex, moves, duration }) => {
    const steps = highlightSteps(result)
    expect(steps.at(-1)!.index).toBe(lastIndex)
    expect(steps).toHaveLength(1 + moves)
    const totalDuration = steps.reduce((sum, { delay }) => sum + delay, 0)
    expect(totalDuration).toBe(duration)
  },
)

const noPrize = -1
const noCell = -1
it('finds the first cell of a prize, and none if the prize is not on the wheel', () => {
  const prizes = [4, noPrize, '9', noPrize, 9]
  expect(getPrizeCellIndex(9, prizes)).toBe(2)
  expect(getPrizeCellIndex(5, prizes)).toBe(noCell)
})

it('selects a random empty cell if nothing was won, and none if all cells have a prize', () => {
  const prizes = [4, noPrize, '9', noPrize, 9]
  // With 60 attempts, both empty cells are practically certain to occur.
  const cells = Array.from({ length: 60 }, () => getPrizeCellIndex(noPrize, prizes))
  expect(new Set(cells)).toEqual(new Set([1, 3]))
  expect(getPrizeCellIndex(noPrize, [4])).toBe(noCell)
})

it.each([
  {
    rule: 'midnight as 0 at the start and as 24 at the end',
    start: '2024-05-01 00:00:00',
    end: '2024-05-02 00:00:00',
    text: '2024-05-01 0点 至 2024-05-02 24点',
  },
  {
    rule: 'other times without their minutes',
    start: '2024-05-01 09:30:00',
    end: '2024-05-02 23:59:59',
    text: '2024-05-01 9点 至 2024-05-02 23点',
  },
])("formats the hours of a period in China's time zone: $rule", ({ start, end, text }) => {
  vi.stubEnv('TZ', 'America/New_York')
  expect(formatActivityTime(start, end)).toBe(text)
})

it.each([
  { name: 'A', masked: 'A******A' },
  { name: '🌷小满', masked: '🌷******满' },
  { name: null, masked: '' },
])('masks a name without cutting an emoji in two: $name', ({ name, masked }) => {
  expect(maskName(name)).toBe(masked)
})
