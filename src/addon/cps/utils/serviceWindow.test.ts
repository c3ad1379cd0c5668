import dayjs from 'dayjs'
import { expect, it, vi } from 'vitest'
import { firstDay, windowObstacle } from './serviceWindow'

const openingHours = { start: 8, end: 20 }
const tooEarly = '当前下单预定时间请选择2024-05-01日以后，早8:00至晚20:00时间范围内下单'
const closed = '当前下单预定时间不在服务时间范围内，请在早8:00至晚20:00时间范围内下单'
const outsideWindow =
  '当前下单预定时间请选择2024-05-01日以后2024-05-03日以前，早8:00至晚20:00时间范围内下单'

// Without an end date, laundry is only accepted from the day after the start date. Flowers are
// always accepted from the start date on.
it.each([
  {
    order: 'laundry on the start date, which is too early without an end date',
    date: '2024-05-01',
    time: '08:00',
    obstacle: tooEarly,
  },
  {
    order: 'flowers on the start date',
    isFlower: true,
    date: '2024-05-01',
    time: '08:00',
    obstacle: '',
  },
  { order: 'laundry at closing time', date: '2024-05-02', time: '20:00', obstacle: '' },
  { order: 'laundry after closing time', date: '2024-05-02', time: '20:01', obstacle: closed },
  {
    order: 'laundry on the start date of a window with an end date',
    end: '2024-05-03',
    date: '2024-05-01',
    time: '12:00',
    obstacle: '',
  },
  {
    order: 'flowers after the end date',
    end: '2024-05-03',
    isFlower: true,
    date: '2024-05-04',
    time: '12:00',
    obstacle: outsideWindow,
  },
])(
  'accepts an order, or explains why not, if the window starts on 1 May: $order',
  ({ end = '', isFlower = false, date, time, obstacle }) => {
    const window = { date: { start: '2024-05-01', end }, time: openingHours }
    expect(windowObstacle(window, date, time, isFlower)).toBe(obstacle)
  },
)

it.each([
  {
    order: 'laundry from the day after the start date on, without an end date',
    start: '2024-05-01',
    now: '08:00',
    date: '2024-05-02',
  },
  {
    order: 'flowers from the start date on',
    start: '2024-05-01',
    isFlower: true,
    now: '08:00',
    date: '2024-05-01',
  },
  {
    order: 'flowers only from tomorrow on, after closing time',
    start: '2024-05-01',
    isFlower: true,
    now: '20:30',
    date: '2024-05-02',
  },
  {
    order: 'laundry from the start date on, with an end date',
    start: '2024-05-04',
    end: '2024-05-09',
    now: '08:00',
    date: '2024-05-04',
  },
  {
    order: 'laundry from today on, as the start date has passed',
    start: '2024-04-01',
    now: '08:00',
    date: '2024-05-01',
  },
  {
    order: 'laundry from today on, without a start date',
    start: null!,
    now: '08:00',
    date: '2024-05-01',
  },
])(
  'finds the first day that can be booked on 1 May: $order',
  ({ start, end = '', isFlower = false, now, date }) => {
    vi.useFakeTimers({ now: new Date(`2024-05-01T${now}+08:00`) })
    const day = firstDay({ date: { start, end }, time: openingHours }, isFlower)
    vi.useRealTimers()
    expect(dayjs(day).format('YYYY-MM-DD')).toBe(date)
  },
)
