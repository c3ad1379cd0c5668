import { reactive } from 'vue'
import type { SignedIn } from '@/api/member'
import { onLoad, usePage } from '@/platform/page'
import { setStorage } from '@/platform/storage'
import { useAuthStore } from '@/stores/auth'
import { useConfigStore } from '@/stores/config'
import { useMemberStore } from '@/stores/member'
import type { Rule } from '@/utils/rules'
import { isMobile } from '@/utils/text'

interface MobileNumber {
  mobile: string
  country_code?: string
}

/** The form of a sign-in screen: the page before hands over the number. */
export function useSignInForm<Fields extends object>(fields: Fields) {
  const { mobile = '', country_code } = usePage().query
  onLoad(() => useConfigStore().getLoginConfig())
  return reactive({ mobile, country_code: country_code || '86', ...fields })
}

export const mobileRules = (mobile: string): Rule[] => [
  [mobile, '请输入手机号码'],
  [isMobile(mobile), '请输入正确的手机号'],
]

/** Every sign-in ends here: from now on the app belongs to this member, whose record follows by itself. */
export function keepSignIn({ token, mobile, planet_id }: SignedIn, number: MobileNumber) {
  setStorage('auth_info', { mobile: number.mobile, country_code: number.country_code || '86' })
  setStorage('mobile', mobile || number.mobile)
  if (planet_id) useAuthStore().setPlanetId(planet_id)
  useMemberStore().setToken(token)
}

/** Opens the number's cloud account, or ties the one with this planet id to the member. */
export async function joinCloud({ mobile, country_code = '86' }: MobileNumber, planetId = '') {
  const auth = useAuthStore()
  const { data } = await auth.cloudRegister(mobile, country_code, planetId)
  if (data?.planet_id) auth.setPlanetId(data.planet_id)
}
