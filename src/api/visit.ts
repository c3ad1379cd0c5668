import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

export interface Visit {
  route: string
  /** Query of the page, as JSON. */
  params: string
  /** Route of the first page on the page stack, not of the previous page. */
  pre_route: string
}
export const reportVisit = (visit: Visit) =>
  requestClient.post(endpoints.visitReport, visit, { silent: true }).catch(() => {})
