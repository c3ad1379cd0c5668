import { expect, it, vi } from 'vitest'
import { formatActivityTime, getPrizeCellIndex, highlightSteps, maskName, noPrize } from './game'

const [firstCell, lastCell] = [0, 7]
const [fullRounds, cellCount] = [5, 8]

it.each([
  { cell: 'first', result: firstCell },
  { cell: 'last', result: lastCell },
])(
  'prize wheel: runs the highlight for five full rounds, and then on to the $cell cell as the result',
  ({ result }) => {
    const steps = highlightSteps(result)
    expect(steps).toHaveLength(fullRounds * cellCount + result + 1)
    expect(steps.at(-1)!.index).toBe(result)
  },
)

it('prize wheel: accelerates the highlight at the start, and slows it down at the end', () => {
  // How long each cell is lit, in ms.
  const accelerating = [300, 250, 200, 150, 100]
  const fast = Array.from({ length: 28 }, () => 50)
  const slowingDown = [150, 200, 250, 300, 350, 400, 450, 500, 550, 600, 650, 700, 750, 700, 750]
  const delays = highlightSteps(lastCell).map(({ delay }) => delay)
  expect(delays).toEqual([...accelerating, ...fast, ...slowingDown])
})

it('runs the highlight to the last cell if the result is invalid', () => {
  const invalidResult = -1
  expect(highlightSteps(invalidResult)).toEqual(highlightSteps(lastCell))
})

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
    rule: 'midnight as 0点 at the start, and as 24点 of the same date at the end',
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
