import type { ReadOptions, RequestOptions } from '@/request/client'
import { merchantClient, partnerClient } from '@/request/partner'

// What suppliers, stores, merchants and agents ask. A call with a `road` is given `merchantClient` by the merchants' and
// agents' screens. Lists of regions and banks are in sellerBanks.ts.

/** Servers send these as numbers or as text: compare them by `Number`. */
type Numeric = number | string

/** A supplier or a local-life store: the two that go through the onboarding. */
export type SellerType = 'supply' | 'locallife'
export type BusinessType = SellerType | 'agent' | 'distributor'

// ---- how far an onboarding is ----

export interface OnboardingStatus {
  /** The three steps (application, licence, payout material): 0 while one has not been saved. */
  business_status: Numeric
  business_licence_status: Numeric
  apply_add_status: Numeric
  /** 1 under review, 2 approved, 3 rejected, 4 not eligible. */
  status: Numeric
  /** The second review: 1 pending, 2 passed. */
  examine_status: Numeric
  /** 1 waiting, 2 signed, 3 failed. */
  sign_status: Numeric
  /** Why it was rejected. */
  self_examine_err_msg: string
}
export const getMerchantStatus = (business_type: SellerType) =>
  partnerClient.get<OnboardingStatus>('/saas_merchant/getMerchantStatus', { business_type })
/** The deadline of the signing, as a local date and time. */
export const getSignTime = (business_type: SellerType) =>
  partnerClient.get<{ sign_end_time?: string }>('/saas_merchant/getSignTime', { business_type })

// ---- step 1: the application ----

/** What the server adds to an application that it keeps. */
export interface ApplicationReview {
  /** 0 to be completed, 1 under review, 2 approved, 3 rejected. */
  status: Numeric
  business_no: string
  /** Names the back office. */
  merchant_manage_no: string
}
interface Application {
  /** Empty for a new one. */
  id: Numeric
  name: string
  province_id: Numeric
  city_id: Numeric
  area_id: Numeric
  province_name: string
  city_name: string
  area_name: string
  address: string
  phone: string
  mobile_key: string
  mobile_code: string
}

export interface SupplierApplication extends Application {
  business_type: 'supply'
  logo: string
  /** 1 待兑换, 2 待激活, 3 已激活. */
  recharge_type: Numeric
  /** Addresses joined by ",". */
  license_img?: string
  contact_name: string
}
export const getApplyInfo = () =>
  partnerClient.get<
    (SupplierApplication & ApplicationReview & { type_text: string; auditRemark: string }) | null
  >('/saas_supply_chain/v2/getApplyInfo')
export const applySupplyChain = (
  application: Partial<SupplierApplication>,
  options?: RequestOptions,
) => partnerClient.post('/saas_supply_chain/v2/apply', application, options)

/** The member's own store, as its owner fills it in. */
export interface StoreApplication extends Application {
  business_type: 'locallife'
  /** The store's front. */
  pic: string
  /** Sent joined by ","; it comes back so, or as a list. */
  images: string | string[]
  /** In percent: what the store gives away (0 to 90) in the onboarding, what the customer pays (50 to 95) in the short form. */
  discount: string
  desc: string
  category_id: Numeric
  category_name: string
  /** 1 is Monday. A store from the short form has no days. */
  week_start?: Numeric
  week_end?: Numeric
  work_time_start: string
  work_time_end: string
  /** 0 自营, 1 非自营. */
  is_self: number
  lng: string
  lat: string
  contact: string
  email: string
}
export const getChannelInfo = (road = partnerClient) =>
  road.get<(StoreApplication & ApplicationReview) | null>(
    '/saas_local_life/merchant/getChannelInfo',
  )
export const applyStore = (store: Partial<StoreApplication>, road = partnerClient) =>
  road.post('/saas_local_life/merchant/apply', store)

// ---- step 2: the business licence ----

export interface BusinessLicence {
  id: Numeric
  business_type: SellerType
  business_name: string
  /** The licence's picture, and a supplier's further ones joined by ",". */
  business_licence: string
  license_img?: string
  /** "01": an individual business. This and all below come from the company registry. */
  merchant_type: '01' | '02'
  legal_name: string
  business_code: string
  business_reg_capital: string
  business_reg_capital_unit: string
  /** "1": long-term. */
  type: '0' | '1'
  /** Start and end of the term. */
  business_expire: string
  business_failure: string
  business_establish_date: string
  business_scope: string
  /** Names, as the registry gives them. */
  business_register_province_id: string
  business_register_city_id: string
  business_register_area_id: string
  business_register_address: string
}
export const getBusinessLicenseInfo = (business_type: SellerType) =>
  partnerClient.get<BusinessLicence | null>('/saas_merchant/getBusinessLicenseInfo', {
    business_type,
  })
export const saveBusinessLicense = (licence: BusinessLicence) =>
  partnerClient.post('/saas_merchant/businessLicenseSave', licence)

export interface CompanyLookupResult {
  /** The kind of enterprise. */
  EconKind: string
  /** Its legal representative. */
  OperName: string
  CreditCode: string
  RegisteredCapital: string
  RegisteredCapitalUnit: string
  TermStart: string
  /** Empty: long-term. */
  TermEnd: string
  StartDate: string
  Scope: string
  /** The authority that registered it. */
  BelongOrg: string
  Area?: { Province?: string; City?: string; County?: string }
  Address: string
}
/** `Result` counts only with the `Status` "200". */
export const companyLookup = (keyword: string) =>
  partnerClient.post<{ Status: string; Result?: CompanyLookupResult }>(
    '/saas_common/corporate_information',
    { keyword },
  )

// ---- step 3: the payout material, and the settlement card ----

export interface PayoutBankAccount {
  /** 1: a company's account; 2: a private one. */
  is_public: number
  account_name: string
  bank_account: string
  /** The branch. */
  bank_open_code: string
  bank_open_name: string
}
export interface PayMaterial extends PayoutBankAccount {
  id: Numeric
  business_type: SellerType
  occupation: Numeric
  mcc_code: string
  /** The picture of the account-opening licence. */
  bank_acc_license: string
  legal_name: string
  legal_phone: string
}
export const getPayMaterialInfo = (business_type: SellerType) =>
  partnerClient.get<PayMaterial | null>('/saas_merchant/getPayMaterialInfo', { business_type })
export const savePayMaterial = (material: PayMaterial) =>
  partnerClient.post('/saas_merchant/payMaterialSave', material)
export const getOccupationList = () =>
  partnerClient.get<{ value: Numeric; name: string }[]>('/saas_merchant/getOccupationList')

export interface Industry {
  code: string
  name: string
}
/** Stores ask for the suppliers' list too. */
export const getMccList = () =>
  partnerClient.get<Industry[]>('/saas_merchant/getMccList', {
    company_type: 'huijuPay',
    business_type: 'supply',
  })
/** The same in three levels. */
export const getMccTree = () =>
  merchantClient.get<{ name: string; children?: { name: string; children?: Industry[] }[] }[]>(
    '/saas_merchant/getMccList',
  )

export interface SettlementCardInfo extends PayoutBankAccount {
  id: number
  business_type: string
  /** The number, masked. */
  bank_account_yan: string
  bank_type_code: string
  bank_type_name: string
  province_id: Numeric
  city_id: Numeric
  area_id: Numeric
  province_name: string
  city_name: string
  area_name: string
}
/** 0: no card is bound. Without a type any card of the member counts. */
export const verifyBankCard = (business_type?: string, road = partnerClient) =>
  road.get<Numeric>('/saas_merchant/verifyBankCard', { business_type }, { none: 0 })
export const getBankCardInfo = (business_type = '', road = partnerClient) =>
  road.get<SettlementCardInfo | null>('/saas_merchant/getBankCardInfo', { business_type })

// ---- the back office ----

export interface BackOfficeLogins {
  login_url: string
  data: { user_account: string; user_password: string }[]
}
export const getManageUserList = (
  query: { business_type: string; merchant_manage_no: string; page?: number; limit?: number },
  road = partnerClient,
) => road.get<BackOfficeLogins>('/saas_merchant/manageUserList', query)
/** `pay_material_status` 1: payout material is still owed, as `top_tic` says. `bank_status` 0: no settlement card. */
export const verifyAddMaterial = (business_type: SellerType) =>
  partnerClient.get<{ pay_material_status: Numeric; bank_status: Numeric; top_tic: string }>(
    '/saas_merchant/verifyAddMaterial',
    {
      business_type,
    },
  )

// ---- what the server reads from a picture ----

export interface IdCardSides {
  face: { name: string; num: string; address: string; sex: string }
  /** No end: long-term. */
  back: { start_date: string; end_date: string }
}
export const ocrIdCard = <Side extends keyof IdCardSides>(image_url: string, type: Side) =>
  partnerClient.post<IdCardSides[Side]>('/saas_common/ocr/idCard', { image_url, type })

export const certificates = { licence: 2008, idFront: 2, idBack: 3 } as const
/** `result` is keyed by the labels that are printed on the document. */
export const scanCertificateImage = (
  picUrl: string,
  type: (typeof certificates)[keyof typeof certificates],
  road = partnerClient,
) =>
  road.post<{ result: Record<string, string | undefined> }>(
    '/saas_supply_chain/idScan',
    { picUrl, type },
    { successCode: 0 },
  )

/** One for each `certificate_type`. */
export interface RealNameInfo {
  id: Numeric
  certificate_type: 'merchant' | 'individual'
  real_name: string
  id_card: string
  /** 1: long-term. */
  card_type: Numeric
  /** Start and end of the card's validity. */
  expired_time: string
  failure_time: string
  front_image: string
  back_image: string
  /** 1 male, 2 female. */
  sex: Numeric
  occupation: string
  register_address: string
  province_id: Numeric
  city_id: Numeric
  area_id: Numeric
}

// ---- a supplier's account and wallet ----

export interface SupplyInfo {
  logo: string
  name: string
  phone: string
  /** 0: not yet sent for review. */
  status: Numeric
  /** 1: an enterprise; else an individual business. */
  type: Numeric
  dcp_money: Numeric
}
export const getSupplyInfo = (options?: ReadOptions<Partial<SupplyInfo>>) =>
  partnerClient.get<Partial<SupplyInfo>>(
    '/saas_supply_chain/info',
    {},
    { successCode: 0, ...options },
  )

/** The licence and the legal person's ID card; an empty end is long-term. */
export interface SupplyMerchantInfo {
  businessName: string
  businessCode: string
  businessPic: string
  businessBegin: string
  businessEnd: string
  businessAddress: string
  idName: string
  idNumber: string
  idPicFont: string
  idPIcBack: string
  idBegin: string
  idEnd: string
  bank_account: string
}
export const getSupplyMerchantInfo = () =>
  partnerClient.get<Partial<SupplyMerchantInfo>>(
    '/saas_supply_chain/merchantInfo',
    {},
    { successCode: 0, none: {} },
  )
export const getWalletCard = () =>
  partnerClient.get<{ accountNo?: string; openAccBankname?: string } | null>(
    '/aggregate_payment/get_card',
    { walletType: 'ysepay' },
  )
