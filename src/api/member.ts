import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { requestClient, type RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

export interface MemberInfo {
  member_id: number
  /** What the member is known by to the shop. */
  member_no?: string
  username: string
  nickname: string
  headimg: string
  mobile: string
  country_code?: string
  balance: string
  money: string
  point: number
  /** Commission that can be withdrawn, all that was ever earned, and what is on its way out. */
  commission?: string
  commission_get?: string
  commission_cash_outing?: string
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
export const usernameRegister = (form: object) => requestClient.post<SignedIn>(endpoints.usernameRegister, withReferrer(form))
export const registerLocalAccount = (form: object) => requestClient.post<SignedIn>(endpoints.registerLocalAccount, withReferrer(form))
export const resetLoginPassword = (form: object) => requestClient.post(endpoints.resetLoginPassword, form)
export const resetPayPassword = (form: object) => requestClient.post('aggregate_payment/resetPwd', form)

export const getMember = (options?: RequestOptions) => requestClient.get<MemberInfo>('member/member', {}, options)
export const updateMemberMobile = (form: object) => requestClient.put('member/mobile', withReferrer(form))
/** Binds a number to a visitor whom WeChat has named, and signs them in. */
export const bindAccount = (form: object) => requestClient.post<SignedIn>(endpoints.bindAccount, form)
/** Ends the member's account for good. */
export const lockAccount = () => requestClient.post('cloud/lock_account', {}, { silent: true })
export const getAgreement = (key: string) => requestClient.get<{ agreement_key_name: string; content: string } | null>(`agreement/${key}`)

export interface PersonalInfo {
  mobile: string
  planet_id: string
  type: number
  /** The invitation code that the member is bound to; empty when unbound. */
  bind_code: string
  /** The member's own. */
  invite_code: string
}
export const getPersonalInfo = (options?: RequestOptions) => partnerClient.get<PersonalInfo>('/cloud/personal_info', {}, options)
