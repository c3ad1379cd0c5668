import { merchantClient } from '@/request/partner'

type Numeric = number | string

/**
 * Empty onboarding form, with the field names of the server. `…_expire` and `…_expired` are the
 * start of a validity period, `…_failure` is its end.
 */
export const blankIntake = {
  business_types: '',
  merchant_manage_id: 0,
  is_business: 1,
  merchant_type: '',
  name: '',
  mcc_name: '',
  mcc_code: '',
  merchant_name: '',
  business_licence: '',
  business_code: '',
  business_type: 0,
  business_expire: '',
  business_failure: '',
  business_reg_capital: '',
  business_scope: '',
  business_register_province_id: '' as Numeric,
  business_register_city_id: '' as Numeric,
  business_register_area_id: '' as Numeric,
  business_register_address: '',
  province_id: '' as Numeric,
  city_id: '' as Numeric,
  area_id: '' as Numeric,
  address: '',
  legal_image: '',
  legal_pic_back: '',
  legal_number: '',
  legal_type: 0,
  legal_expired: '',
  legal_failure: '',
  legal_address: '',
  legal_work: '',
  legal_name: '',
  contacts: '',
  phone: '',
  email: '',
  bank_card_type: 0,
  bank_card_pic_front: '',
  bank_acc_license: '',
  bank_open_licence_no: '',
  bank_card: '',
  bank_provice_id: '' as Numeric,
  bank_city_id: '' as Numeric,
  bank_area_id: '' as Numeric,
  bank_type: '',
  bank_type_name: '',
  bank_open_name: '',
  bank_open_no: '',
  card_phone: '',
  door_frony_pic: '',
  scene_pic: '',
  cashier_pic: '',
}
export type MerchantIntake = typeof blankIntake

/** Status of each tab of the form. */
interface SectionStatuses {
  /** 2: the tab with the business licence is locked. */
  business_status: Numeric
  /** 2: the tab with the ID card is locked. */
  legal_status: Numeric
  /** 2: the tab with the bank account is locked. */
  bank_status: Numeric
  /** 2: the tab with the store is locked. */
  info_status: Numeric
}
export type SectionStatus = keyof SectionStatuses
/**
 * Saved form. Also contains the names of the company type (`merchant_type_name`) and of the regions
 * (`province`, `bank_city` …).
 */
export type SavedIntake = Partial<MerchantIntake & SectionStatuses> & Record<string, unknown>

export const getMerchantInfo = () =>
  merchantClient.get<SavedIntake | null>('/saas_merchant/getMerchantInfo')
export const saveMerchant = (merchantIntake: MerchantIntake) =>
  merchantClient.post('/saas_merchant/saveMerchant', merchantIntake)
export const getMerchantType = () =>
  merchantClient.get<{ name: string; value: Numeric }[]>(
    '/saas_merchant/getMerchantType',
    {},
    { fallback: [] },
  )

/** Value of `status` while the application is under review. */
export const reviewPending = 1
export interface MerchantReviewStatus {
  /** 1: under review; 3: rejected; any other value: approved. */
  status: Numeric
  /**
   * Review of the merchant's business, which follows after the approval of the application. 0: not
   * requested yet; 1: under review; 2: approved, and the SMS for signing was sent; 3: rejected.
   */
  business_status: Numeric
  self_examine_err_msg: string
}
export const verifyIsMerchant = () =>
  merchantClient.get<MerchantReviewStatus | null>(
    '/saas_merchant/verifyIsMerchant',
    {},
    { fallback: null },
  )
export const getSignPhone = () => merchantClient.get<string>('/saas_merchant/getSignPhone')
export const businessOpen = () => merchantClient.post('/saas_merchant/businessOpen')
