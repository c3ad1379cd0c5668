import type * as api from '../src/addon/doctor/api'
import { answer, server } from './answer'
import { page } from './outside'
import type { Member } from './state/members'
import { ordersOf } from './state/orders'
import { addPartnerOrder, seedPartnerOrders } from './state/partner-orders'

// Consultations are sold on a partner's own pages, so their orders belong to channel 0.
seedPartnerOrders(0, () => [
  { id: 6901, status: 1, money: '39.00', isConsultation: true },
  { id: 6902, status: 2, days: 30, money: '39.00', isConsultation: true },
])

const consultations = (member: Member) =>
  ordersOf(member, ['cps']).filter(({ more }) => more.isConsultation)
/**
 * Returns the member's unpaid consultation order, or creates one. The app's links to the
 * consultation contain CONSULT instead of an order number, because all members share the same
 * links.
 */
export const openConsultation = (member: Member) =>
  consultations(member).find(({ pay }) => !pay) ??
  addPartnerOrder(member, '39.00', { channelId: 0, isConsultation: true })

answer<typeof api.getConsultationCount>(
  'POST /cps/cy/ordernum',
  ({ member }) => consultations(member).filter(({ pay }) => pay).length,
)
answer<typeof api.getConsultationRecords>(
  'POST /cps/cy/inquiry',
  ({ origin }) => `${origin}/partner/doctor/records`,
)
server.get('/partner/doctor/records', c =>
  c.html(page('问诊记录', '<h2>问诊记录</h2><p>内科 · 咳嗽三天 · 已结束</p>')),
)
