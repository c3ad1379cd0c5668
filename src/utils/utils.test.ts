import { expect, it, vi } from 'vitest'
import { resolveImageUrl } from './address'
import { groupRows } from './groups'
import { formatMoney, fromFen, toFen } from './money'
import { maskMobile } from './text'
import { expiryAfterMinutes, parseDateToUnix, serverTime } from './time'

// A member in another time zone: the server's times must still be read as China's.
vi.stubEnv('TZ', 'America/New_York')

const inChina = (time: string) => Date.parse(`2026-03-05T${time}+08:00`) / 1000
it.each([
  ['2026年3月5日 8时30分', inChina('08:30')],
  ['2026年3月5日', inChina('00:00')],
  ['2026/3/5 8:30', inChina('08:30')],
  ['2026-03-05 08:30:09', inChina('08:30:09')],
  ['  ', null],
  ['morgen', null],
  [20260305, null],
])('reads the date %s', (text, unix) => expect(parseDateToUnix(text)).toBe(unix))

it("writes a time in China's time zone, as the server does", () => {
  expect(new Date().getTimezoneOffset()).toBeGreaterThan(0)
  expect(serverTime(inChina('00:30'))).toBe('2026-03-05 00:30:00')
})

it.each([
  ['19.99', 1999],
  [0.29, 29],
  ['-8.2', -820],
  ['12.5', 1250],
  [undefined, 0],
  ['', 0],
  ['x', 0],
])('reads %s yuan as %i fen', (yuan, fen) => {
  expect([toFen(yuan), formatMoney(yuan)]).toEqual([fen, fromFen(fen)])
})

it('groups rows by heading, and puts rows without a heading under an empty heading', () => {
  const rows = [{ day: '3-5 8:30' }, { day: null as never }, { day: '3-5 7:00' }]
  expect(groupRows(rows, ({ day }) => day.split(' ')[0])).toEqual([
    ['3-5', [rows[0], rows[2]]],
    ['', [rows[1]]],
  ])
})

it('completes the paths of pictures, but does not change complete addresses', () => {
  expect(resolveImageUrl('/upload/a.png')).toBe(resolveImageUrl('upload/a.png'))
  expect(resolveImageUrl('https://x.cn/a.png')).toBe('https://x.cn/a.png')
})

it('hides the middle of a mobile number, and counts minutes from the start of the current one', () => {
  expect(maskMobile('13800138000')).toBe('138****8000')
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 8, 34, 56) })
  expect(expiryAfterMinutes()).toBe(new Date(2026, 0, 1, 8, 35).getTime() / 1000)
  vi.useRealTimers()
})
