/*
 * Keeps the redemption tickets in memory and answers the requests with which store staff look up a
 * code, redeem it and list what has been redeemed. `registerCode` adds tickets for orders to the
 * same `verification` state that the handlers search. Redeeming marks the ticket first and then
 * updates its order, whose status moves on once `unusedTickets` finds nothing left for it.
 */
import type * as api from '../../src/api/verify'
import { endpoints } from '../../src/config/endpoints'
import { answer } from '../answer'
import { dateText, daysAgo, demand, orderNumber, seeded } from '../basics'
import { findSku } from '../state/goods'
import type { Member } from '../state/members'
import { type Order, orders } from '../state/orders'

/**
 * A `verify_time` makes the ticket a redeemed one; without it `is_used` is 0. The code doubles as
 * the order ID, so it must be numeric. The SKU must exist, because the result of `findSku` is not
 * checked.
 */
const ticket = (code: string, sku_id: number, verify_time = ''): api.VerifyTicket => {
  const { goods, sku } = findSku(sku_id)!
  return {
    code,
    type_name: '门店自提',
    is_used: verify_time ? 1 : 0,
    order_no: orderNumber(Number(code)),
    create_time: dateText(daysAgo(3)),
    pay_time: dateText(daysAgo(3)),
    verify_time,
    member_name: '山间客',
    goods: [
      { goods_name: goods.goods_name, sku_name: sku.sku_name, sku_image: sku.sku_image, num: 1 },
    ],
  }
}

/** Codes that customers show in the store: 10086001 is valid, 10086002 has been redeemed. */
export const verification = seeded(() => ({
  tickets: [ticket('10086001', 1010), ticket('10086002', 1080, dateText(daysAgo(1)))],
}))

/**
 * Registers a code, so that the store can redeem it. Returns the code and its QR code for the
 * buyer.
 */
export function registerCode(
  buyer: Member,
  order: Order,
  code: string,
  type_name: string,
  pieces?: number,
) {
  // Registering the same code again adds nothing and leaves the ticket as it is, redeemed or not.
  // A new ticket needs an order with `pay` set. `pieces` replaces the quantity of every goods
  // line.
  if (!verification.tickets.some(ticket => ticket.code === code)) {
    verification.tickets.push({
      code,
      type_name,
      is_used: 0,
      order_no: order.order_no,
      create_time: order.create_time,
      pay_time: order.pay!.pay_time,
      member_name: buyer.nickname,
      goods: order.goods.map(({ goods_name, sku_name, sku_image, num }) => ({
        goods_name,
        sku_name,
        sku_image,
        num: pieces ?? num,
      })),
    })
  }
  return { code, qrcode: `upload/code/${code}` }
}
export const unusedTickets = ({ order_no }: Order) =>
  verification.tickets.filter(ticket => ticket.order_no === order_no && !ticket.is_used)

/** Whether the member is an employee who may redeem codes. Only the demo member is. */
const isStaff = ({ member_id }: Member) => member_id === 1001

answer<typeof api.checkVerifier>('GET /check_verifier', ({ member }) => isStaff(member))
answer<typeof api.getVerifyByCode>('GET /get_verify_by_code', ({ member, params }) => {
  // An unknown code is answered with null instead of an error; only members who are not staff are
  // refused.
  demand(isStaff(member), '不是核销员')
  return verification.tickets.find(ticket => ticket.code === params.code) ?? null
})
answer<typeof api.confirmVerify>(`POST /${endpoints.verifyConfirm}`, ({ member, params }) => {
  demand(isStaff(member), '不是核销员')
  const scannedTicket = verification.tickets.find(ticket => ticket.code === params.code)
  demand(scannedTicket, '未查询到核销码信息')
  demand(!scannedTicket.is_used, '该券码已核销')
  // Seeded tickets may have no order in the list. The optional chaining lets those pass, so they
  // can still be redeemed.
  const order = orders.list.find(({ order_no }) => order_no === scannedTicket.order_no)
  demand(order?.status !== '-1', '订单已关闭')
  // All checks come before this change, so a refused request leaves the ticket unused.
  Object.assign(scannedTicket, { is_used: 1, verify_time: dateText(daysAgo(0)) })
  if (!order) return
  order.more.verified = (order.more.verified ?? 0) + 1
  // The ticket was marked above, so it no longer counts here. An order with two codes keeps its
  // status after the first and changes it after the second.
  if (!unusedTickets(order).length) order.status = '5'
})
answer<typeof api.getVerifyRecords>(
  `GET /${endpoints.verifyRecords}`,
  ({ member, params: { code = '' }, page }) => {
    demand(isStaff(member), '不是核销员')
    // Part of a code is enough: `6002` finds the redeemed ticket 10086002.
    return page(verification.tickets.filter(ticket => ticket.is_used && ticket.code.includes(code)))
  },
)
