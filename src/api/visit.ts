import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

export const reportVisit = (visit: { route: string; params: string; pre_route: string }) =>
  requestClient.post(endpoints.visitReport, visit, { silent: true }).catch(() => {})
