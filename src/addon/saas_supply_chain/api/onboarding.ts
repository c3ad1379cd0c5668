import { partnerClient } from '@/request/partner'

/** The form of a store continues with the licence step only if this request succeeds. */
export const verifyExistBusinessLicense = () =>
  partnerClient.get('/saas_merchant/verifyExistBusinessLicense', { business_type: 'locallife' })

/** `drawing_money` is in 万 (10,000 yuan). */
export const getStoreTurnover = () =>
  partnerClient.get<{ drawing_money?: number | string; day_water?: number | string } | null>(
    '/saas_local_life/merchant/getFlowingWaterMoney',
  )

export const agreementIds = { locallife: 1, supply: 2 }
export const getSellerAgreement = (id: number | string) =>
  partnerClient.get<{ title: string; content: string }>('/saas_common/content/getContentInfo', {
    id,
  })
