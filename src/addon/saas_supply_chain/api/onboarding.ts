import { partnerClient } from '@/request/partner'

/** A store's form goes on to the licence when this succeeds. */
export const verifyExistBusinessLicense = () =>
  partnerClient.get('/saas_merchant/verifyExistBusinessLicense', { business_type: 'locallife' })

/** `drawing_money` is in 万. */
export const getStoreTurnover = () =>
  partnerClient.get<{ drawing_money?: number | string; day_water?: number | string } | null>(
    '/saas_local_life/merchant/getFlowingWaterMoney',
  )

export const agreementIds = { locallife: 1, supply: 2 }
export const getSellerAgreement = (id: number | string) =>
  partnerClient.get<{ title: string; content: string }>('/saas_common/content/getContentInfo', {
    id,
  })
