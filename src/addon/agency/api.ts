import type { BusinessType } from '@/api/seller'
import { merchantClient } from '@/request/partner'

type Numeric = number | string

// ---- a member's businesses ----

export interface BusinessEntry {
  name: string
  business_no: string
  business_type: BusinessType
  merchant_manage_no: string
  /** 1 under review, 2 approved, 3 rejected, 4 revoked. */
  status: Numeric
  status_text: string
}
export interface BusinessInfo extends Omit<BusinessEntry, 'merchant_manage_no'> {
  id: number
  create_time: string
  examine_time: string
  /** Payment for the business: amount, method and time. */
  money: Numeric
  type: string
  pay_time: string
  /** Reason for a rejection. */
  err_msg: string
  /** Path of the page with the application form. */
  url: string
}
export interface BusinessTypeOption {
  name: string
  value: string
  url: string
  /** 0: merchant onboarding is not required. */
  is_merchant: Numeric
  /** 1: merchant onboarding with a business licence is required. */
  is_enterprise: Numeric
}
export const getBusinessList = () =>
  merchantClient.get<BusinessEntry[]>('/saas_merchant/getBusinessList')
export const getBusinessType = () =>
  merchantClient.get<BusinessTypeOption[]>('/saas_merchant/getBusinessType')
export const getBusinessInfo = (business_type: string) =>
  merchantClient.get<BusinessInfo>('/saas_merchant/getBusinessInfo', { business_type })
/**
 * `info` 1: the member has completed merchant onboarding. `is_business` 0: the member was onboarded
 * without a business licence.
 */
export const verifyExistMerchant = () =>
  merchantClient.get<{ info: Numeric; is_business: Numeric }>('/saas_merchant/verifyExistMerchant')
/** Returns 0 if the member may apply; otherwise `msg` gives the reason. */
export const verifyExistBusiness = (business_type: string) =>
  merchantClient.get<Numeric>('/saas_merchant/verifyExistBusiness', { business_type })
export const revokeBusiness = (id: number) =>
  merchantClient.post('/agent_dividend/revokeBusiness', { id }, { showSuccessMessage: true })

// ---- agent application ----

export interface AgencyTierGoods {
  goods_id: number
  goods_name: string
  goods_image: string
  sale_price: Numeric
  sku_id: number
}
/**
 * Agent tier and region for which a member applies. Region levels below the tier have the id 0 and
 * an empty name.
 */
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
/** `level` is the name of the agent's tier. `sign` 1: the region already has an agent. */
export const getAgencyAddressList = (query: {
  province_id: number
  city_id?: number
  level?: string
}) =>
  merchantClient.get<{ id: number; name: string; sign: Numeric }[]>(
    '/agent_dividend/getAddressList',
    query,
  )
/** `sign` is the URL of the signature picture. */
export const saveAgencyBusiness = (application: Partial<AgencyApplication> & { sign: string }) =>
  merchantClient.post('/agent_dividend/saveBusiness', application)
