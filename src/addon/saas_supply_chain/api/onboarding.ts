import { partnerClient } from '@/request/partner'

/**
 * Checks whether a store may go on to the next step of its onboarding, the business licence. If
 * not, the server refuses the request.
 */
export const verifyExistBusinessLicense = () =>
  partnerClient.get('/saas_merchant/verifyExistBusinessLicense', { business_type: 'locallife' })

/**
 * `drawing_money`: revenue that can be withdrawn, in 万 (10,000 yuan); `day_water`: today's revenue
 * in yuan.
 */
export const getStoreTurnover = () =>
  partnerClient.get<{ drawing_money?: number | string; day_water?: number | string } | null>(
    '/saas_local_life/merchant/getFlowingWaterMoney',
  )

export const agreementIds = { locallife: 1, supply: 2 }
export const getSellerAgreement = (id: number | string) =>
  partnerClient.get<{ title: string; content: string }>('/saas_common/content/getContentInfo', {
    id,
  })
