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
  /** Amount that the member has paid to apply, such as the price of an agent tier. */
  money: Numeric
  /** Payment method. */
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
  /** 0: members can apply without completing merchant onboarding. */
  is_merchant: Numeric
  /** 1: the merchant onboarding must include a business licence. */
  is_enterprise: Numeric
}
export const getBusinessList = () =>
  merchantClient.get<BusinessEntry[]>('/saas_merchant/getBusinessList')
export const getBusinessType = () =>
  merchantClient.get<BusinessTypeOption[]>('/saas_merchant/getBusinessType')
export const getBusinessInfo = (business_type: string) =>
  merchantClient.get<BusinessInfo>('/saas_merchant/getBusinessInfo', { business_type })
/**
 * Looks up the member's merchant onboarding. `info` 1: completed; `is_business` 0: completed
 * without a business licence.
 */
export const verifyExistMerchant = () =>
  merchantClient.get<{ info: Numeric; is_business: Numeric }>('/saas_merchant/verifyExistMerchant')
/**
 * Returns 0 if the member may apply for this type of business. Otherwise, the `msg` of the reply is
 * the reason.
 */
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
 * Application to become the agent of a region. `goods_id` is the agent tier. A province agent has
 * no city or district, and a city agent no district: their IDs are 0 and their names empty.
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
/**
 * Lists the provinces (`province_id` 0), the cities of a province, or the districts of a city.
 * `level` is the name of the selected agent tier. `sign` 1: the region already has an agent.
 */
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
