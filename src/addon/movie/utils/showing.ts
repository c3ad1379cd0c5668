import dayjs from 'dayjs'
import type { CinemaShowing, MovieSeat, MovieSession } from '../api'

export function saleOf({ ticketStatus }: Pick<CinemaShowing, 'ticketStatus'>) {
  if (ticketStatus === null || String(ticketStatus) === '1') return '购票'
  return String(ticketStatus) === '0' ? '未开售' : '已售罄'
}

/** "周六 3月7日 19:30–21:35"; nothing for a time that cannot be read. */
export function timeLine({ showTime = '', endTime = '' }: Partial<MovieSession>) {
  const [start, end] = [dayjs(showTime), dayjs(endTime)]
  if (!start.isValid()) return ''
  return `周${'日一二三四五六'[start.day()]} ${start.format('M月D日 HH:mm')}${end.isValid() ? end.format('–HH:mm') : ''}`
}

export const isFree = ({ status }: MovieSeat) => Number(status) === 1

const dateIn = (day = '') => day.replace(/^\D+(?=\d)/, '')
/** Past midnight "后天1月2日" is "明天1月2日". */
export const isSameDay = (one: string, other?: string) => dateIn(one) === dateIn(other)
