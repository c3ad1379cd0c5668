import type { Id } from '@/api/types'
import { parseDateToUnix, serverTime } from '@/utils/time'

export const earnPage = '/app/pages/member/point'
export const recordPage = '/addon/turntable/pages/game/record'

/**
 * Formats a time with its full hour. At the end of a period, 0点 becomes 24点 and the date stays the
 * same: `2024-05-02 00:00:00` is shown as `2024-05-02 24点`.
 */
function hourText(text: string, isEnd = false) {
  const unix = parseDateToUnix(text)
  if (unix === null) return ''
  const [day, time] = serverTime(unix).split(' ')
  const hour = isEnd && time === '00:00:00' ? 24 : Number.parseInt(time)
  return `${day} ${hour}点`
}
export const formatActivityTime = (start: string, end: string) =>
  `${hourText(start)} 至 ${hourText(end, true)}`

/**
 * Returns the index of the cell on which the highlight stops, or -1 if there is no such cell. If
 * the member has won nothing (`awardId` -1), selects a random cell without a prize.
 */
export function getPrizeCellIndex(awardId: Id, ids: Id[] = []): number {
  const matchingCells = [...ids.keys()].filter(index => Number(ids[index]) === Number(awardId))
  const isPrize = Number(awardId) !== -1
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
/** Number of rounds until the highlight stops. */
const maxRing = 6
/**
 * Returns the steps of the highlight that runs to a cell: the index of each lit cell, and how long
 * it is lit in ms. If the index is invalid, the highlight runs to the last cell.
 */
export function highlightSteps(resultIndex: number) {
  const isValid = resultIndex >= 0 && resultIndex < cellCount
  const lastIndex = isValid ? resultIndex : cellCount - 1
  const stepCount = (maxRing - 1) * cellCount + lastIndex + 1
  /** Duration of a step in ms. The highlight accelerates at first, and slows down at the end. */
  let delay = 300
  return Array.from({ length: stepCount }, (_, position) => {
    const step = { index: position % cellCount, delay }
    const ring = Math.floor(position / cellCount) + 1
    if (delay > 50) delay -= 50
    const isEnding = ring >= maxRing - 1
    if (isEnding && delay < 700) delay += 100
    return step
  })
}
