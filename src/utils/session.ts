import { getMember } from '@/api/member'
import { credentialKeys } from '@/config/settings'
import { confirm } from '@/platform/messages'
import type { Query } from '@/platform/pages'
import { setStorage } from '@/platform/storage'
import { useMemberStore } from '@/stores/member'
import { maskMobile } from './text'

/** The member's token: a test and the token itself. */
export const isLoggedIn = () => useMemberStore().token

/**
 * Takes over the token of a page that a partner or host app opened; the page waits for it with its first request. It
 * counts for the partner road only, unless the page signs the member in. A worthless token changes nothing, and nobody
 * acts for somebody else without being asked. Answers whether the token counts now.
 */
export async function adoptPageToken({ token }: Query, { signIn = false } = {}): Promise<boolean> {
  const member = useMemberStore()
  if (!token) return false
  if (token === (signIn ? member.token : member.partnerToken)) return true
  const owner = (await getMember({ token, silent: true }).catch(() => undefined))?.data
  if (!owner) return false
  if (member.token) {
    const present = member.info ?? (await getMember({ silent: true }).catch(() => undefined))?.data
    const isSame = present?.member_id === owner.member_id
    if (!isSame && !(await confirm(`该链接属于会员 ${maskMobile(owner.mobile) || owner.nickname}，是否以该会员的身份打开？`))) return false
  }
  if (signIn) {
    member.setToken(token)
    return true
  }
  setStorage('saas_token', token)
  member.partnerToken = token
  return true
}

/** A query without what lets somebody in: for reports, links and logs. */
export const withoutCredentials = (query: Query): Query =>
  Object.fromEntries(Object.entries(query).filter(([key]) => !credentialKeys.includes(key.toLowerCase())))
