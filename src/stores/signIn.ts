import { getMember, type MemberInfo } from '@/api/member'
import { updateMemberMobile, type SignedIn } from '@/api/signIn'
import { goesFor } from '@/config/storage-keys'
import type { HttpFailure } from '@/platform/http'
import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { closeOthers } from '@/platform/pages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { keepCredentials } from '@/platform/urls'
import { isUnanswered, requestClient } from '@/request/client'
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

/** Whose token it is: nobody's where the server refuses it. */
export async function ownerOf(token: string, timeout = 5000): Promise<MemberInfo | undefined> {
  const reply = await getMember({ token, silent: true, timeout }).catch(failure => {
    if (isUnanswered(failure)) throw failure
  })
  return reply?.data
}
/** Their member's id; NaN: the server names nobody. */
const idOf = (token: string) =>
  ownerOf(token).then(
    owner => Number(owner?.member_id),
    () => NaN,
  )
/** The same for who signs in: by it their open form stays, so that it may take its time, and a broken line gets a second try. */
async function idOfNext(token: string) {
  const ask = () => ownerOf(token, 15000)
  const owner = await ask()
    .catch(({ errMsg }: HttpFailure) => (errMsg === 'request:fail timeout' ? undefined : ask()))
    .catch(() => undefined)
  return Number(owner?.member_id)
}
/** Tells the server that the first of these tokens is over, and each other one that the same member has. */
export async function endSessions(tokens: string[]) {
  const ids = tokens.length > 1 ? await Promise.all(tokens.map(idOf)) : []
  const own = tokens.filter((_, at) => !at || ids[at] === ids[0])
  await Promise.allSettled(
    own.map(token => requestClient.put('auth/logout', {}, { token, silent: true, timeout: 10000 })),
  )
}

/**
 * Every sign-in ends here: from now on the app belongs to this member, whose record follows by itself. A name or WeChat
 * signs in without a number.
 */
export async function keepSignIn(
  { token, mobile = '', planet_id }: SignedIn,
  number?: MobileNumber,
) {
  const auth = useAuthStore()
  const member = useMemberStore()
  const planetId = planet_id || (number?.mobile ? auth.planetIdOf(number.mobile) : null)
  // One number can have several accounts. Where nothing is anybody's yet, there is no need.
  const id = getStorage('wap_member_id') || member.ownerId ? await idOfNext(token) : 0
  const next = id === Number(getStorage('wap_member_id')) ? 'same' : id ? 'other' : 'unknown'
  const earlier = next === 'same' && (member.token || member.partnerToken)
  removeStorage(...goesFor[next])
  // What this window has open may be somebody else's than what is stored.
  if (id !== member.ownerId) {
    if (member.ownerId) closeOthers()
    member.forget({ isStored: false })
  }
  // A later sign-out ends the earlier session, too, which another window may still have.
  if (earlier) keepCredentials({ key: earlier, query: { token: earlier } })
  if (id) setStorage('wap_member_id', id)
  member.$patch({ ownerId: id || -1, access_token: '', login_name: '' })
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
  for (const key of ['access_token', 'login_name'] as const)
    if (key in account) setStorage(key, account[key])
}

/** What the platform's phone-number button tells. */
export interface PhoneNumberEvent {
  detail: { errMsg: string; code?: string; errno?: number }
}
export async function bindMobile({ detail }: PhoneNumberEvent) {
  if (detail.errno === 104) showToast('用户未授权隐私权限')
  if (detail.errMsg === 'getPhoneNumber:fail user deny') showToast('用户拒绝获取手机号码')
  if (detail.errMsg !== 'getPhoneNumber:ok') return
  showLoading('')
  try {
    await updateMemberMobile({ mobile_code: detail.code })
    hideLoading()
    await useMemberStore().getMemberInfo()
  } catch {
    hideLoading()
  }
}
