import { clockAhead } from '@/platform/http'

/** The start of this minute plus n minutes, in unix seconds. */
export const expiryAfterMinutes = (n = 1) => Math.floor(new Date().setSeconds(60 * n) / 1000)

/** The server's times are China's, wherever the phone is; clocks there never change. */
const china = 8 * 3600
/**
 * This moment, or another one of the phone's, in unix seconds by the server's clock: the phone's own may be wrong. For whatever
 * is compared with a time of the server's.
 */
export const serverNow = (moment = Date.now()) => (moment + clockAhead.value) / 1000
/** "2026-03-05 08:30:09", as the server would write it. */
export const serverTime = (unix = serverNow()) =>
  new Date((unix + china) * 1000).toISOString().slice(0, 19).replace('T', ' ')

const day = String.raw`\d{4}[-/]\d{1,2}[-/]\d{1,2}`
const plain = new RegExp(String.raw`^${day}(\s+\d{1,2}:\d{1,2}(:\d{1,2})?)?$`)

/** The server's time in unix seconds, from "2026年3月5日 8时30分", "2026/3/5 8:30" or what else a date can be read from. */
export function parseDateToUnix(text: unknown): number | null {
  if (typeof text !== 'string' || !text.trim()) return null
  const date = text
    .trim()
    .replace(/(\d{4})年(\d{1,2})月(\d{1,2})日\s+(\d{1,2})时(\d{1,2})分?/, '$1-$2-$3 $4:$5')
    .replace(/(\d{4})年(\d{1,2})月(\d{1,2})日/, '$1-$2-$3')
  if (plain.test(date)) {
    const [year, month, dayOfMonth, hour = 0, minute = 0, second = 0] = date
      .split(/[-/:\s]+/)
      .map(Number)
    return Date.UTC(year, month - 1, dayOfMonth, hour, minute, second) / 1000 - china
  }
  const time = Date.parse(date)
  return Number.isNaN(time) ? null : Math.floor(time / 1000)
}

/** Whether something can still be ordered for this moment. Whoever chose "now" has a while for the rest of the form, and to pay. */
export const isToCome = (moment: string) => (parseDateToUnix(moment) ?? 0) > serverNow() - 30 * 60

/** What is left of a time: whole days, and the rest in two digits. `allHours` has the days in it. */
export function timeLeft(seconds: number) {
  const two = (value: number) => String(Math.floor(value)).padStart(2, '0')
  return {
    days: Math.floor(seconds / 86400),
    hours: two((seconds / 3600) % 24),
    allHours: two(seconds / 3600),
    minutes: two((seconds / 60) % 60),
    seconds: two(seconds % 60),
  }
}
