import { isPaid, isUnpaid, ordersOfChannel, productOf } from '@/api/cps'
import { payPartnerOrder, setPayable } from '@/utils/checkstand'
import { openPage } from '@/utils/navigation'
import { parseDateToUnix } from '@/utils/time'
import type { MovieSession, MovieTickets } from '../api'

export const orderList = { url: '/addon/movie/pages/order/index' } as const
export const source = ordersOfChannel<MovieTickets>(28)

/** The member's newest orders. What this phone calls unpaid may have been paid in another app since, or closed. */
export async function recentOrders() {
  const { data } = (await source.orders({ page: 1, limit: 20, status: '' }, { silent: true })).data
  for (const order of data) if (!isUnpaid(order)) setPayable(order.orderNo, false)
  return data
}

/** Leads to the checkstand of an order, or to the orders where it is paid by now. Answers false where it was closed. */
export async function payOrder(orderNo: string) {
  const order = (await recentOrders().catch(() => [])).find(one => one.orderNo === orderNo)
  if (order && isPaid(order)) await openPage(orderList)
  else if (order && !isUnpaid(order)) return false
  else await payPartnerOrder(orderNo, 'movie')
  return true
}

/** The order that holds these seats, paid or not. */
export async function orderFor({ movieName, cinemaName, showTime }: Partial<MovieSession>, seatNames: string) {
  const start = parseDateToUnix(showTime)
  return (await recentOrders()).find(order => {
    const tickets = productOf(order)
    const isSame = tickets.seatNames === seatNames && tickets.movieName === movieName && tickets.cinemaName === cinemaName
    return isSame && start && parseDateToUnix(tickets.sessionBeginTime) === start && (isPaid(order) || isUnpaid(order))
  })
}
