import type { BusinessType } from '@/api/seller'
import { merchantClient } from '@/request/partner'

type Numeric = number | string

// ---- a member's businesses ----

export interface BusinessEntry {
  name: string
  business_no: string
  business_type: BusinessType
  merchant_manage_no: string
  /** 1 under review, 2 passed, 3 rejected, 4 revoked. */
  status: Numeric
  status_text: string
}
export interface BusinessInfo extends Omit<BusinessEntry, 'merchant_manage_no'> {
  id: number
  create_time: string
  examine_time: string
  /** What was paid for it, how and when. */
  money: Numeric
  type: string
  pay_time: string
  /** Why it was rejected. */
  err_msg: string
  /** The page that takes its application. */
  url: string
}
export interface BusinessTypeOption {
  name: string
  value: string
  url: string
  /** 0: it needs no merchant intake. */
  is_merchant: Numeric
  /** 1: it needs an intake with a business licence. */
  is_enterprise: Numeric
}
export const getBusinessList = () =>
  merchantClient.get<BusinessEntry[]>('/saas_merchant/getBusinessList')
export const getBusinessType = () =>
  merchantClient.get<BusinessTypeOption[]>('/saas_merchant/getBusinessType')
export const getBusinessInfo = (business_type: string) =>
  merchantClient.get<BusinessInfo>('/saas_merchant/getBusinessInfo', { business_type })
/** `info` 1: the member has an intake; `is_business` 0: it has no business licence. */
export const verifyExistMerchant = () =>
  merchantClient.get<{ info: Numeric; is_business: Numeric }>('/saas_merchant/verifyExistMerchant')
/** 0: the member may apply; else `msg` says why not. */
export const verifyExistBusiness = (business_type: string) =>
  merchantClient.get<Numeric>('/saas_merchant/verifyExistBusiness', { business_type })
export const revokeBusiness = (id: number) =>
  merchantClient.post('/agent_dividend/revokeBusiness', { id }, { showSuccessMessage: true })

// ---- becoming an agent ----

export interface AgencyTierGoods {
  goods_id: number
  goods_name: string
  goods_image: string
  sale_price: Numeric
  sku_id: number
}
/** A level that the tier does not reach has the id 0 and no name. */
export interface AgencyApplication {
  id: number
  goods_id: number
  goods_image: string
  province_id: number
  city_id: number
  district_id: number
  province_name: string
  city_name: string
  district_name: string
}
export const getAgencyGoodsList = () =>
  merchantClient.get<AgencyTierGoods[]>('/agent_dividend/getGoodsList')
/** `level` is the tier's name; `sign` 1: the region has an agent. */
export const getAgencyAddressList = (query: {
  province_id: number
  city_id?: number
  level?: string
}) =>
  merchantClient.get<{ id: number; name: string; sign: Numeric }[]>(
    '/agent_dividend/getAddressList',
    query,
  )
/** `sign` is the picture of the signature. */
export const saveAgencyBusiness = (application: Partial<AgencyApplication> & { sign: string }) =>
  merchantClient.post('/agent_dividend/saveBusiness', application)
