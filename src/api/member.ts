import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { requestClient } from '@/request/client'
import { cpsGet } from '@/request/partner'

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
}

export interface MemberAddress {
  id: number
  name: string
  mobile: string
  province_id: number
  city_id: number
  district_id: number
  address: string
  full_address: string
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

export const getMember = () => requestClient.get<MemberInfo>('member/member')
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
export const deleteAddress = (id: number | string) => requestClient.delete(`member/address/${id}`)

export interface PersonalInfo {
  mobile: string
  planet_id: string
  type: number
  bind_code: string
}
export const getPersonalInfo = () => cpsGet<PersonalInfo>('/cloud/personal_info')
