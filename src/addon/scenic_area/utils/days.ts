import dayjs from 'dayjs'
import { serverTime } from '@/utils/time'
import type { TicketPriceDay, TicketTimeSlot } from '../api'

/** Number of days for which tickets can be booked in advance. */
export const pricedDays = 15

/** Formats a date; by default today's date in China. */
export const dateText = (date?: Date) => dayjs(date ?? serverTime()).format('YYYY-MM-DD')
export const isClosed = (day: TicketPriceDay) => !day.time_list?.length
export const isFree = ({ stock }: TicketTimeSlot) => Number(stock) > 0
export const freeSlotOf = (day?: TicketPriceDay) => day?.time_list?.find(isFree)
