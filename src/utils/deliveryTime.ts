import dayjs from 'dayjs'
import type { LocalDeliverySettings, TimePickerRules } from '@/api/checkout'
import { serverTime } from './time'

/** The option without a certain time: the goods are delivered as soon as possible. */
export const atOnce = '立即配送'

export const localRules = ({
  time_type,
  time_week,
  delivery_time,
  time_interval,
  most_day,
  advance_day,
}: LocalDeliverySettings): TimePickerRules => ({
  time_interval,
  time_week: Number(time_type) === 0 ? ['1', '2', '3', '4', '5', '6', '0'] : time_week,
  trade_time_json: delivery_time,
  most_day,
  advance_day,
  type: 'subscribe',
})

const two = (number: number) => String(Math.floor(number)).padStart(2, '0')
const clock = (seconds: number) => `${two(seconds / 3600)}:${two((seconds % 3600) / 60)}`
const weekNames = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']

export interface DeliveryDay {
  /** 03月05日 */
  md: string
  week: string
  /** Time slots: the `value` that is sent with the order, and the `text` that is displayed. */
  children: { value: string; text: string }[]
}

/**
 * Returns the delivery days and time slots that can still be chosen, in China's time. Without
 * `most_day` in the rules, looks one week ahead.
 */
export function deliveryDays({
  time_interval,
  time_week,
  trade_time_json,
  most_day,
  advance_day,
  type,
}: TimePickerRules): DeliveryDay[] {
  const weekdays = String(time_week)
    .split(',')
    .filter(part => part.trim())
    .map(Number)
  const length = Number(time_interval) * 60 || Infinity
  const now = dayjs(serverTime())
  const passed = now.hour() * 3600 + now.minute() * 60
  const first = Number(advance_day) || 0

  return Array.from({ length: Number(most_day) || 7 }, (_, index) => {
    const isToday = first + index === 0
    const date = now.add(first + index, 'day')
    const children: DeliveryDay['children'] = []
    for (const { start_time, end_time } of (weekdays.includes(date.day()) && trade_time_json) ||
      []) {
      const end = Number(end_time)
      if (isToday && type === 'subscribe' && passed >= Number(start_time) && passed < end)
        children.push({ value: atOnce, text: atOnce })
      for (let begin = Number(start_time); begin < end; begin += length) {
        const text = `${clock(begin)}-${clock(Math.min(begin + length, end))}`
        if (!isToday || begin > passed)
          children.push({ value: `${date.format('YYYY-MM-DD')} ${text}`, text })
      }
    }
    return { md: date.format('MM月DD日'), week: weekNames[date.day()], children }
  }).filter(({ children }) => children.length)
}
