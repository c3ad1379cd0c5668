import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { requestClient } from '@/request/client'
import type { LoginConfig } from './site'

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

export const getLoginSwitches = () => requestClient.get<LoginConfig>(endpoints.loginConfig, {}, { silent: true })
export const accountLogin = (form: object) => requestClient.get<SignedIn>('login', withReferrer(form))
export const mobileLogin = (form: object) => requestClient.post<SignedIn>('login/mobile', withReferrer(form))
export const quickLogin = (form: object) =>
  requestClient.post<SignedIn>('cloud/quick_login', withReferrer(form), { refused: '网络错误，请稍后重试' })
export const mobileRegister = (form: object) => requestClient.post<SignedIn>('register/mobile', withReferrer(form))
export const usernameRegister = (form: object) => requestClient.post<SignedIn>(endpoints.usernameRegister, withReferrer(form))
export const registerLocalAccount = (form: object) => requestClient.post<SignedIn>(endpoints.registerLocalAccount, withReferrer(form))
export const resetLoginPassword = (form: object) => requestClient.post(endpoints.resetLoginPassword, form)
export const resetPayPassword = (form: object) => requestClient.post('aggregate_payment/resetPwd', form)

export const updateMemberMobile = (form: object) => requestClient.put('member/mobile', withReferrer(form))
/** Binds a number to a visitor whom WeChat has named, and signs them in. */
export const bindAccount = (form: object) => requestClient.post<SignedIn>(endpoints.bindAccount, form)
/** Ends the member's account for good. */
export const lockAccount = () => requestClient.post('cloud/lock_account', {}, { silent: true })
