import { ownerOf } from '@/api/member'
import type { SignedIn } from '@/api/signIn'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { useAuthStore } from './auth'
import { useMemberStore } from './member'

export interface MobileNumber {
  mobile: string
  country_code?: string
}

/** The number that the member's cloud accounts are asked for with. */
export function keepNumber({ mobile, country_code }: MobileNumber) {
  const number = { mobile, country_code: country_code || '86' }
  setStorage('auth_info', number)
  useAuthStore().$patch({ phone: mobile, country_code: number.country_code })
}

/** Whether it is the member who was here before. One number can have several accounts; whom the server can't name is taken for another. */
async function isSameMember(token: string): Promise<boolean> {
  const member = useMemberStore()
  const idOf = async (token: string) => Number((await ownerOf(token))?.member_id)
  const former = member.formerId || member.memberId() || idOf(member.partnerToken)
  const [now, then] = await Promise.all([idOf(token), former]).catch(() => [])
  return !!now && now === then
}

/**
 * Every sign-in ends here: from now on the app belongs to this member, whose record follows by itself. A name or WeChat
 * signs in without a number.
 */
export async function keepSignIn({ token, mobile = '', planet_id }: SignedIn, number?: MobileNumber) {
  const auth = useAuthStore()
  const member = useMemberStore()
  const planetId = planet_id || (number?.mobile ? auth.planetIdOf(number.mobile) : null)
  const wasMembers = !!(member.token || member.formerId)
  // A visitor may have come with somebody's link, which may name an account at the older payment service alone.
  const former = member.token || member.partnerToken
  const isSame = token === former || ((wasMembers || !!former) && (await isSameMember(token)))
  if (isSame && token !== former) {
    member.$patch({ access_token: '', login_name: '' })
    removeStorage('access_token', 'login_name')
  } else if (!isSame && (former || member.access_token || member.login_name)) {
    member.forget()
    removeStorage('autoLoginLock')
  }
  member.$patch({ formerId: 0, isSuccessor: wasMembers && !isSame })
  keepNumber(number ?? { mobile })
  setStorage('mobile', mobile || number?.mobile)
  auth.lookedUp = null
  auth.setPlanetId(planetId)
  member.setToken(token)
}

/** Where the member is known at the older payment service. */
export interface OlderAccount {
  access_token?: string
  login_name?: string
}
export function keepOlderAccount(account: OlderAccount) {
  const member = useMemberStore()
  member.$patch(account)
  // Where another window has signed in somebody else, the next start is theirs.
  if (getStorage('wapToken') !== member.token) return
  for (const key of ['access_token', 'login_name'] as const) if (key in account) setStorage(key, account[key])
}
