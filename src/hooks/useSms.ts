import { computed, ref } from 'vue'
import { getCaptcha, sendSmsCode, type SmsForm } from '@/api/sms'
import { translate } from '@/locale'
import { useCountdown } from './useCountdown'

/** Sends the SMS and counts down until another may be asked for. */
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
    /** The key that the form sends with the typed code; false when the server refused. */
    async send(form: SmsForm): Promise<string | false> {
      try {
        const { data } = await sendSmsCode(form)
        start(60)
        return data.key
      } catch {
        return false
      }
    },
  }
}

/** The captcha picture; its key goes into the form, and what was typed for the old one is cleared. */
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
