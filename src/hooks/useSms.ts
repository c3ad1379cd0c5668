import { computed, ref } from 'vue'
import { getCaptcha, sendSmsCode, type SmsForm } from '@/api/sms'
import { translate } from '@/locale'
import { useCountdown } from './useCountdown'

/** Time until another code can be requested, in seconds. */
const resendInterval = 60

/** Sends SMS codes, and counts down until another one can be requested. */
export function useSmsSender() {
  const { seconds, start } = useCountdown()
  const canGetCode = computed(() => !seconds.value)
  return {
    canGetCode,
    tips: computed(() =>
      canGetCode.value
        ? translate('getSmsCode')
        : `${seconds.value}${translate('smsCodeChangeText')}`,
    ),
    /**
     * Sends a code. Returns the key that the form must submit together with the typed code, or
     * false if sending failed.
     */
    async send(form: SmsForm): Promise<string | false> {
      try {
        const { data } = await sendSmsCode(form)
        start(resendInterval)
        return data.key
      } catch {
        return false
      }
    },
  }
}

/**
 * Captcha image. `refresh` loads a new one, stores its key in the form and clears the code typed
 * for the old one.
 */
export function useImageCaptcha(form: SmsForm) {
  const image = ref('')
  async function refresh() {
    const { data } = await getCaptcha()
    image.value = data.img
    form.captcha_key = data.captcha_key
    form.captcha_code = ''
  }
  return { image, refresh }
}
