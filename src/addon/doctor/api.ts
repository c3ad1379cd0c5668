import type { CpsPayOrder } from '@/api/cps'
import { merchantClient } from '@/request/partner'

export const getConsultationOrder = (orderNo: string) =>
  merchantClient.read<CpsPayOrder>('/cps/getOrder', { orderNo, tradeNo: '' })
/** How many the member has paid for. */
export const getConsultationCount = () =>
  merchantClient.read<number | string>('/cps/cy/ordernum', {}, { showErrorMessage: false })
/** The address of the service's own page with the member's records. */
export const getConsultationRecords = () => merchantClient.read<string>('/cps/cy/inquiry')
