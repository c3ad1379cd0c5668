import dayjs from 'dayjs'
import { serverTime } from '@/utils/time'
import type { ServiceWindow } from '../api'

/**
 * Returns the first day for which the shop still accepts orders, in China's time zone; today if
 * there is no window.
 */
export function firstDay(window: ServiceWindow | null, isFlower: boolean) {
  // After closing time, the shop accepts no more orders for today.
  const today = dayjs(serverTime()).add(24 - Number(window?.time?.end) || 0, 'hour')
  const first = dayjs(window?.date?.start ?? null).add(window?.date?.end || isFlower ? 0 : 1, 'day')
  return (first.isAfter(today) ? first : today).toDate()
}

/**
 * Returns why the shop does not accept an order for this time, or an empty text. In a window
 * without an end, flowers can be delivered from the first day, laundry only from the second.
 */
export function windowObstacle(
  { date: { start, end }, time: hours }: ServiceWindow,
  date: string,
  time: string,
  isFlower: boolean,
) {
  const within = `早${hours.start}:00至晚${hours.end}:00时间范围内下单`
  if (!end && (isFlower ? date < start : date <= start))
    return `当前下单预定时间请选择${start}日以后，${within}`
  if (end && (date < start || date > end))
    return `当前下单预定时间请选择${start}日以后${end}日以前，${within}`
  const [hour, minute] = time.split(':').map(Number)
  const minutes = hour * 60 + minute
  return minutes < Number(hours.start) * 60 || minutes > Number(hours.end) * 60
    ? `当前下单预定时间不在服务时间范围内，请在${within}`
    : ''
}
