import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { requestClient, type RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

export interface MemberInfo {
  member_id: number
  username: string
  nickname: string
  headimg: string
  mobile: string
  country_code?: string
  balance: string
  money: string
  point: number
  member_level?: number
  member_level_name?: string
  wx_openid?: string
  planet_id?: string
  /** 1 male, 2 female. */
  sex?: number
  birthday?: string
  /** What the community shows of a member. */
  intro?: string
  back_img?: string
}

export interface MemberAddress {
  id: number
  name: string
  mobile: string
  province_id: number
  city_id: number
  district_id: number
  /** Street and number. */
  address: string
  /** Area and address. */
  full_address: string
  /** The names of province, city and district. */
  area?: string
  /** Where a place picked on the map lies. */
  address_name?: string
  lng?: string
  lat?: string
  is_default: number
}

/** The member who brought this one here goes along with every sign-in and registration. */
function withReferrer(form: object) {
  const pid = getStorage('pid')
  return pid ? { ...form, pid } : form
}

export interface SignedIn {
  token: string
  mobile?: string
  planet_id?: string
}

export const accountLogin = (form: object) => requestClient.get<SignedIn>('login', withReferrer(form))
export const mobileLogin = (form: object) => requestClient.post<SignedIn>('login/mobile', withReferrer(form))
export const quickLogin = (form: object) => requestClient.post<SignedIn>('cloud/quick_login', withReferrer(form))
export const mobileRegister = (form: object) => requestClient.post<SignedIn>('register/mobile', withReferrer(form))
export const registerLocalAccount = (form: object) => requestClient.post<SignedIn>(endpoints.registerLocalAccount, withReferrer(form))
export const resetLoginPassword = (form: object) => requestClient.post(endpoints.resetLoginPassword, form)
export const resetPayPassword = (form: object) => requestClient.post('aggregate_payment/resetPwd', form)

export const getMember = (options?: RequestOptions) => requestClient.get<MemberInfo>('member/member', {}, options)
export const updateMemberMobile = (form: object) => requestClient.put('member/mobile', withReferrer(form))
export const getAccountByType = (type: string) => requestClient.get(`member/account/fromtype/${type}`)
export const getBalanceAccount = (params: object) => requestClient.get('member/account/balance', params)
export const getMoneyAccount = (params: object) => requestClient.get('member/account/money', params)
export const getCommissionAccount = (params: object) => requestClient.get('member/account/commission', params)
export const getCashOutConfig = () => requestClient.get('member/cash_out/config')
export const getFirstCashOutAccount = (params: object) => requestClient.get('member/cashout_account/firstinfo', params)
export const getRechargeConfig = () => requestClient.get('recharge/config')

export const getAddressList = (params: object = {}) => requestClient.get<MemberAddress[]>('member/address', params)
export const getAddress = (id: number | string) => requestClient.get<MemberAddress>(`member/address/${id}`)
/** The reply names the new address. */
export const addMemberAddress = (address: MemberAddress) => requestClient.post<{ id: number }>('member/address', address)
export const updateMemberAddress = (address: MemberAddress) => requestClient.put<{ id?: number } | null>(`member/address/${address.id}`, address)
export const deleteAddress = (id: number | string) => requestClient.delete(`member/address/${id}`)

export interface PersonalInfo {
  mobile: string
  planet_id: string
  type: number
  /** The invitation code that the member is bound to; empty when unbound. */
  bind_code: string
  /** The member's own. */
  invite_code: string
}
export const getPersonalInfo = () => partnerClient.get<PersonalInfo>('/cloud/personal_info')
