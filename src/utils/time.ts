import { serverClockOffset } from '@/platform/http'

/** Returns the start of this minute plus the given number of minutes, in unix seconds. */
export const expiryAfterMinutes = (minutes = 1) =>
  Math.floor(new Date().setSeconds(60 * minutes) / 1000)

/**
 * Offset of China's time zone in seconds. The server's times are in this zone, wherever the phone
 * is. It has no daylight saving time.
 */
const chinaOffset = 8 * 3600
/**
 * Converts a time of the phone's clock (default: the current time) to the server's clock, in unix
 * seconds. Use it for comparisons with the server's times, because the phone's clock may be wrong.
 */
export const serverNow = (moment = Date.now()) => (moment + serverClockOffset.value) / 1000
/** Returns a time as the server writes it, in China's time zone: "2026-03-05 08:30:09". */
export const serverTime = (unix = serverNow()) =>
  new Date((unix + chinaOffset) * 1000).toISOString().slice(0, 19).replace('T', ' ')

/** 2026-3-5 8:30:09; the time of day may be missing, and the separators may be "/". */
const dateTimePattern = /^\d{4}[-/]\d{1,2}[-/]\d{1,2}(\s+\d{1,2}:\d{1,2}(:\d{1,2})?)?$/

/**
 * Converts a time from the server to unix seconds. Reads "2026年3月5日 8时30分", "2026/3/5 8:30" and any
 * other format that `Date.parse` knows.
 */
export function parseDateToUnix(text: unknown): number | null {
  if (typeof text !== 'string' || !text.trim()) return null
  const date = text
    .trim()
    .replace(/(\d{4})年(\d{1,2})月(\d{1,2})日\s+(\d{1,2})时(\d{1,2})分?/, '$1-$2-$3 $4:$5')
    .replace(/(\d{4})年(\d{1,2})月(\d{1,2})日/, '$1-$2-$3')
  if (dateTimePattern.test(date)) {
    const [year, month, day, hour = 0, minute = 0, second = 0] = date.split(/[-/:\s]+/).map(Number)
    return Date.UTC(year, month - 1, day, hour, minute, second) / 1000 - chinaOffset
  }
  const milliseconds = Date.parse(date)
  return Number.isNaN(milliseconds) ? null : Math.floor(milliseconds / 1000)
}

/**
 * Whether an order for this delivery or service time can still be placed. The time may be up to 30
 * minutes ago, so that a member who chose "now" can complete the form and pay.
 */
export function canStillOrderFor(time: string): boolean {
  const tolerance = 30 * 60
  return (parseDateToUnix(time) ?? 0) > serverNow() - tolerance
}

/**
 * Splits a duration into days, hours, minutes and seconds; all but `days` have two digits.
 * `allHours` also contains the hours of the days.
 */
export function splitDuration(seconds: number) {
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  return {
    days: Math.floor(seconds / 86400),
    hours: twoDigits((seconds / 3600) % 24),
    allHours: twoDigits(seconds / 3600),
    minutes: twoDigits((seconds / 60) % 60),
    seconds: twoDigits(seconds % 60),
  }
}
