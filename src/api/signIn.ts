import { endpoints } from '@/config/endpoints'
import { getStorage } from '@/platform/storage'
import { optionalTimeout, requestClient, type ReadOptions } from '@/request/client'
import type { LoginConfig } from './site'

/** Adds the ID of the referrer (`pid`), if there is one, to a sign-in or registration. */
function withReferrer<Form extends object>(form: Form): Form & { pid?: string } {
  const pid = getStorage('pid')
  return pid ? { ...form, pid } : form
}

/** A mobile number with the SMS code that proves its ownership. */
export interface ProvedNumber {
  mobile: string
  country_code: string
  mobile_code: string
  /** The key that the server returned for the sent SMS. */
  mobile_key: string
}
interface NameAndPassword {
  username: string
  password: string
}
export type LocalAccountForm = ProvedNumber & NameAndPassword
/** A verified number, with the visitor's WeChat profile and their referrer's ID (`pid`). */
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

/**
 * Loads the sign-in settings. After a timeout, the app uses the settings that it stored last time.
 */
export const getLoginSwitches = () =>
  requestClient.get<LoginConfig>(
    endpoints.loginConfig,
    {},
    { silent: true, timeout: optionalTimeout },
  )
export const accountLogin = (
  form: NameAndPassword & { country_code: string },
  options?: ReadOptions<SignedIn>,
) => requestClient.get<SignedIn>('login', withReferrer(form), options)
export const mobileLogin = (form: ProvedNumber) =>
  requestClient.post<SignedIn>('login/mobile', withReferrer(form))
export const quickLogin = (form: ProvedNumber & { invite_code: string }) =>
  requestClient.post<SignedIn>('cloud/quick_login', withReferrer(form), {
    refusalMessage: '网络错误，请稍后重试',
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

/**
 * Sets the member's mobile number: a number confirmed by an SMS code, or the phone's own number,
 * for which the platform has provided a `mobile_code`.
 */
export const updateMemberMobile = (form: BindForm | { mobile_code?: string }) =>
  requestClient.put('member/mobile', withReferrer(form))
/** Binds a number to a visitor who signed in through WeChat only, and signs them in. */
export const bindAccount = (form: BindForm) =>
  requestClient.post<SignedIn>(endpoints.bindAccount, form)
/** Closes the member's account permanently. */
export const lockAccount = () => requestClient.post('cloud/lock_account', {}, { silent: true })
