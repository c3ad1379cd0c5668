import dayjs from 'dayjs'
import { serverTime } from '@/utils/time'
import type { TicketPriceDay, TicketTimeSlot } from '../api'

/** How far ahead a ticket can be booked. */
export const pricedDays = 15

/** Without a date today's, in China. */
export const dateText = (date?: Date) => dayjs(date ?? serverTime()).format('YYYY-MM-DD')
export const isClosed = (day: TicketPriceDay) => !day.time_list?.length
export const isFree = ({ stock }: TicketTimeSlot) => Number(stock) > 0
export const freeSlotOf = (day?: TicketPriceDay) => day?.time_list?.find(isFree)
