import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

/** An image CAPTCHA. */
export interface Captcha {
  captcha_key: string
  img: string
}

/** `type` is the purpose of the code: "login", "find_pass", "bind_mobile" or "cps". */
export interface SmsForm {
  mobile: string
  /** The country calling code. */
  mobile_code: string
  captcha_code: string
  captcha_key: string
  type: string
}

export const getCaptcha = () => requestClient.get<Captcha>(endpoints.captcha)
export const sendSmsCode = (form: SmsForm) =>
  requestClient.post<{ key: string }>(endpoints.sendSms, form)
