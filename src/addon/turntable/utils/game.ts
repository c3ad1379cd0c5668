import type { Id } from '@/api/types'
import { parseDateToUnix, serverTime } from '@/utils/time'

export const earnPage = '/app/pages/member/point'
export const recordPage = '/addon/turntable/pages/game/record'

/**
 * Formats a time without its minutes. At the end of a period, 0点 becomes 24点 and the date stays the
 * same: `2024-05-02 00:00:00` is shown as `2024-05-02 24点`.
 */
function hourText(text: string, { isEnd = false } = {}) {
  const unix = parseDateToUnix(text)
  if (unix === null) return ''
  const [day, time] = serverTime(unix).split(' ')
  const hour = isEnd && time === '00:00:00' ? 24 : Number.parseInt(time)
  return `${day} ${hour}点`
}
export const formatActivityTime = (start: string, end: string) =>
  `${hourText(start)} 至 ${hourText(end, { isEnd: true })}`

/** `award_id` of the cells without a prize. */
export const noPrize = -1
/**
 * Returns the index of the cell on which the highlight stops, or -1 if there is no such cell. If
 * the member has won nothing (`noPrize`), selects a random cell without a prize.
 */
export function getPrizeCellIndex(awardId: Id, cellAwardIds: Id[] = []): number {
  const matchingCells = [...cellAwardIds.keys()].filter(
    index => Number(cellAwardIds[index]) === Number(awardId),
  )
  const isPrize = Number(awardId) !== noPrize
  const choice = isPrize ? 0 : Math.floor(Math.random() * matchingCells.length)
  return matchingCells[choice] ?? -1
}

/** Returns the first and the last character of a name, with asterisks between them. */
export function maskName(name?: string | null) {
  // Spread the text into characters: reading single characters by their index would cut an emoji in
  // two.
  const characters = typeof name === 'string' ? [...name] : []
  return characters.length ? `${characters[0]}******${characters.at(-1)}` : ''
}

const cellCount = 8
/** Number of rounds that the highlight runs before it goes on to the result. */
const fullRounds = 5
/**
 * Returns the steps of the highlight that runs to a cell: the index of each lit cell, and how long
 * it is lit in ms (`delay`). If the index is invalid, the highlight runs to the last cell.
 */
export function highlightSteps(resultIndex: number) {
  const isValid = resultIndex >= 0 && resultIndex < cellCount
  const lastIndex = isValid ? resultIndex : cellCount - 1
  const stepCount = fullRounds * cellCount + lastIndex + 1
  const lastRoundStart = (fullRounds - 1) * cellCount

  const steps = []
  let delay = 300
  for (let position = 0; position < stepCount; position++) {
    steps.push({ index: position % cellCount, delay })
    // Accelerate at first, and slow down from the last full round on.
    if (delay > 50) delay -= 50
    if (position >= lastRoundStart && delay < 700) delay += 100
  }
  return steps
}
