import type { CpsPayOrder } from '@/api/cps'
import { merchantClient } from '@/request/partner'

export const getConsultationOrder = (orderNo: string) =>
  merchantClient.read<CpsPayOrder>('/cps/getOrder', { orderNo, tradeNo: '' })
/** Returns the number of consultations that the member has paid for. */
export const getConsultationCount = () =>
  merchantClient.read<number | string>('/cps/cy/ordernum', {}, { showErrorMessage: false })
/** Returns the URL of the partner's page with the member's records. */
export const getConsultationRecords = () => merchantClient.read<string>('/cps/cy/inquiry')
