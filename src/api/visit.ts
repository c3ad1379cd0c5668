import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

/** A visit of a page, with its query as JSON and the route of the page at the bottom of the stack. */
export interface Visit {
  route: string
  params: string
  pre_route: string
}
export const reportVisit = (visit: Visit) =>
  requestClient.post(endpoints.visitReport, visit, { silent: true }).catch(() => {})
