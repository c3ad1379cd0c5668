import {
  deleteCpsMember,
  getCpsMemberInfo,
  getCpsMemberList,
  saveCpsMember,
  type CpsMemberForm,
  type CpsOrder,
} from '@/api/cps'
import type { Id } from '@/api/types'
import type { Person, PersonCalls } from '@/components/order/order-persons.vue'
import { partnerClient } from '@/request/partner'

type Yuan = number | string

export const getChannelInfo = () =>
  partnerClient.get<{ service_phone?: string }>(
    '/cps/ht/channelInfo',
    { channel_id: 21 },
    { silent: true },
  )

export interface PerformanceCategory {
  name: string
  icon: string
  type: Id
}
export const getPerformanceCategories = () =>
  partnerClient.get<PerformanceCategory[]>('/cps/perform/cate_list', {}, { silent: true })

export interface PerformanceDetail {
  id: Id
  name: string
  posterUrl: string
  startTime: string
  endTime: string
  venue?: string
  venueTemplate?: string
  venueAddress?: string
  latitude?: number | string
  longitude?: number | string
  /** HTML */
  detail?: string
  enterRule?: string
  refundRule?: string
  depositRule?: string
  childrenRule?: string
  forbiddenGoods?: string
}
export interface PerformanceRecord {
  name: string
  posterUrl: string
  venue: string
  minSellPrice: Yuan
  detail: PerformanceDetail
}
export interface PerformanceQuery {
  city_name: ''
  city_code: string
  show_name: string
  status: '' | 'ON_SALE' | 'WAIT_SALE' | 'PRE_SALE'
  project_type: string
  page: number
  size?: number
  limit?: number
}
export const getPerformanceList = (query: PerformanceQuery) =>
  partnerClient.get<{ records: PerformanceRecord[]; total: number }>(
    '/cps/perform/performance_list',
    query,
  )
export const getPerformanceInfo = (id: Id) =>
  partnerClient.get<PerformanceDetail>('/cps/perform/performance_info', { id })

/**
 * Offer for a certain number of tickets (`qty`). `payAmount` is the price of all of them together.
 */
export interface SellInfo {
  qty: number | string
  payAmount: Yuan
  quotationId: Id
  issuanceType: number | string
}
export interface TicketFace {
  id: Id
  name: string
  facePrice: Yuan
  sellInfoList?: SellInfo[]
}
export interface PerformanceSession {
  id: Id
  name: string
  sessionTime: string
  ticketFaceList?: TicketFace[]
  enableQuotationDtoList?: (number | string)[]
}
export const getPerformanceTickLine = (query: { id: Id }) =>
  partnerClient.get<{ sessionList?: PerformanceSession[] }>(
    '/cps/perform/performance_tick_line',
    query,
    { fallback: {} },
  )

export const viewerCalls: PersonCalls = {
  list: () => getCpsMemberList(21),
  info: id => getCpsMemberInfo(id, 21),
  save: form => saveCpsMember({ ...form, channel_id: '21' } as CpsMemberForm),
  remove: id => deleteCpsMember(id, '21'),
}

export interface ShowOrderRequest {
  performance_id: string
  session_id: string
  ticket_id: string
  quotation_id: string
  quotation_source_type: string
  quantity: string
  issuance_type: string
  mobile_code: string
  mobile_key: string
  taker_name: string
  taker_phone: string
  money: string
  users: Person[]
}
export const createShowOrder = (form: ShowOrderRequest) =>
  partnerClient.post<{ orderNo: string }>('/cps/perform/order_create', form)

export interface ShowTicket {
  posterUrl?: string
  performanceName?: string
  quotationSourceType?: number | string
}
/** Order data from the ticket partner. */
export interface ShowOrderFacts extends ShowTicket {
  issuanceType?: number | string
  venue?: string
  venueAddress?: string
  electName?: string
  electPhone?: string
  expressName?: string
  expressNo?: string
  orderPromiseInfo?: {
    /** 1: `promiseMsg` contains the URLs of ticket pictures. */
    promiseType?: number | string
    promiseJson?: { promiseMsg?: string[]; guideMsg?: string }
    guideMsg?: string
  }
}
export interface ShowOrder {
  order: CpsOrder<{ takerName: string; takerPhone: string }> & ShowTicket
  third?: ShowOrderFacts
}
export const getPerformanceOrderInfo = (query: { order_id: Id }) =>
  partnerClient.get<ShowOrder>('/cps/perform/order_info', query)
