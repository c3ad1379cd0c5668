import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { requestClient } from '@/request/client'
import type { LoginConfig } from './site'

/** The member who brought this one here goes along with every sign-in and registration. */
function withReferrer(form: object) {
  const pid = getStorage('pid')
  return pid ? { ...form, pid } : form
}

/** A mobile number, and the SMS code that proves it. */
export interface ProvedNumber {
  mobile: string
  country_code: string
  mobile_code: string
  /** Names the SMS. */
  mobile_key: string
}
interface NameAndPassword {
  username: string
  password: string
}
export type LocalAccountForm = ProvedNumber & NameAndPassword
/** With what WeChat has told of a visitor, and who brought them. */
export interface BindForm
  extends
    ProvedNumber,
    Partial<Record<'openid' | 'unionid' | 'nickname' | 'avatar' | 'pid', string>> {
  register_type: string
}

export interface SignedIn {
  token: string
  mobile?: string
  planet_id?: string
}

export const getLoginSwitches = () =>
  requestClient.get<LoginConfig>(endpoints.loginConfig, {}, { silent: true })
export const accountLogin = (form: NameAndPassword & { country_code: string }) =>
  requestClient.get<SignedIn>('login', withReferrer(form))
export const mobileLogin = (form: ProvedNumber) =>
  requestClient.post<SignedIn>('login/mobile', withReferrer(form))
export const quickLogin = (form: ProvedNumber & { invite_code: string }) =>
  requestClient.post<SignedIn>('cloud/quick_login', withReferrer(form), {
    refused: '网络错误，请稍后重试',
  })
export const mobileRegister = (form: ProvedNumber) =>
  requestClient.post<SignedIn>('register/mobile', withReferrer(form))
export const usernameRegister = (form: NameAndPassword) =>
  requestClient.post<SignedIn>(endpoints.usernameRegister, withReferrer(form))
export const registerLocalAccount = (form: LocalAccountForm) =>
  requestClient.post<SignedIn>(endpoints.registerLocalAccount, withReferrer(form))
export const resetLoginPassword = (
  form: ProvedNumber & { password: string; confirm_password: string },
) => requestClient.post(endpoints.resetLoginPassword, form)
export const resetPayPassword = (
  form: ProvedNumber & { new_password: string; reset_new_password: string },
) => requestClient.post('aggregate_payment/resetPwd', form)

/** The phone itself proves its number by a code alone. */
export const updateMemberMobile = (form: BindForm | { mobile_code?: string }) =>
  requestClient.put('member/mobile', withReferrer(form))
/** Binds a number to a visitor whom WeChat has named, and signs them in. */
export const bindAccount = (form: BindForm) =>
  requestClient.post<SignedIn>(endpoints.bindAccount, form)
/** Ends the member's account for good. */
export const lockAccount = () => requestClient.post('cloud/lock_account', {}, { silent: true })
