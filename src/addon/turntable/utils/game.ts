import type { Id } from '@/api/types'
import { parseDateToUnix, serverTime } from '@/utils/time'

export const earnPage = '/app/pages/member/point'
export const recordPage = '/addon/turntable/pages/game/record'

function hourText(text: string, isEnd = false) {
  const unix = parseDateToUnix(text)
  if (unix === null) return ''
  const [day, time] = serverTime(unix).split(' ')
  return `${day} ${isEnd && time === '00:00:00' ? 24 : Number.parseInt(time)}点`
}
export const formatActivityTime = (start: string, end: string) =>
  `${hourText(start)} 至 ${hourText(end, true)}`

/**
 * Returns the index of the cell to stop on, or -1. Without a prize (`awardId` -1), this is a random
 * empty cell.
 */
export function getPrizeCellIndex(awardId: Id, ids?: Id[]): number {
  const places = (ids ?? []).flatMap((id, index) => (Number(id) === Number(awardId) ? index : []))
  return places[Number(awardId) === -1 ? Math.floor(Math.random() * places.length) : 0] ?? -1
}

export function maskName(name?: string | null) {
  const signs = typeof name === 'string' ? [...name] : []
  return signs.length ? `${signs[0]}******${signs.at(-1)}` : ''
}

const cells = 8
const maxRing = 6
/**
 * Returns the steps of the highlight to a cell (to the last one if the index is invalid): the index
 * of each lit cell, and its duration in ms.
 */
export function highlightSteps(resultIndex: number) {
  const moves =
    (maxRing - 1) * cells + (resultIndex >= 0 && resultIndex < cells ? resultIndex : cells - 1)
  let speed = 300
  return Array.from({ length: moves + 1 }, (_, move) => {
    const step = { index: move % cells, delay: speed }
    const ring = Math.floor(move / cells) + 1
    if (speed > 50) speed -= 50
    if (ring >= maxRing - 1 && speed < 700) speed += 100
    return step
  })
}
