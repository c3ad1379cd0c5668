import { expect, it, vi } from 'vitest'
import { firstDay, windowObstacle } from './serviceWindow'

it.each([
  [
    '',
    '2024-05-01',
    '08:00',
    false,
    '当前下单预定时间请选择2024-05-01日以后，早8:00至晚20:00时间范围内下单',
  ],
  ['', '2024-05-01', '08:00', true, ''],
  ['', '2024-05-02', '20:00', false, ''],
  [
    '',
    '2024-05-02',
    '20:01',
    false,
    '当前下单预定时间不在服务时间范围内，请在早8:00至晚20:00时间范围内下单',
  ],
  ['2024-05-03', '2024-05-01', '12:00', false, ''],
  [
    '2024-05-03',
    '2024-05-04',
    '12:00',
    true,
    '当前下单预定时间请选择2024-05-01日以后2024-05-03日以前，早8:00至晚20:00时间范围内下单',
  ],
])(
  'checks an order in a window until "%s" for %s %s (flowers: %s)',
  (end, date, time, isFlower, obstacle) => {
    expect(
      windowObstacle(
        { date: { start: '2024-05-01', end }, time: { start: 8, end: 20 } },
        date,
        time,
        isFlower,
      ),
    ).toBe(obstacle)
  },
)

it.each([
  ['2024-05-01', '', '08:00', false, 2],
  ['2024-05-01', '', '08:00', true, 1],
  ['2024-05-01', '', '20:30', true, 2],
  ['2024-05-04', '2024-05-09', '08:00', false, 4],
  ['2024-04-01', '', '08:00', false, 1],
  [null!, '', '08:00', false, 1],
])(
  'in a window from "%s" to "%s", the first day on 1 May at %s (flowers: %s) is %i May',
  (start, end, time, isFlower, day) => {
    vi.useFakeTimers({ now: new Date(`2024-05-01T${time}+08:00`) })
    const first = firstDay({ date: { start, end }, time: { start: 8, end: 20 } }, isFlower)
    vi.useRealTimers()
    expect([first.getMonth(), first.getDate()]).toEqual([4, day])
  },
)
