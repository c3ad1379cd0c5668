import type { RealNameInfo } from '@/api/seller'
import type { RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

/** Returns 1 if the member has a real-name record of this `certificate_type`. */
export const verifyExistRealName = (certificate_type: string, options?: RequestOptions) =>
  partnerClient.get<number | string>(
    '/saas_merchant/verifyExistRealName',
    { certificate_type },
    { fallback: 0, ...options },
  )
export const getRealNameInfo = (certificate_type: string) =>
  partnerClient.get<
    RealNameInfo & { province_name?: string; city_name?: string; area_name?: string }
  >('/saas_merchant/getRealNameInfo', {
    certificate_type,
  })
export const realNameSave = (record: RealNameInfo) =>
  partnerClient.post('/saas_merchant/realNameSave', record)
