import { buildSettings, credentialKeys } from '@/config/settings'
import { setStorage } from '@/platform/storage'
import type { Query } from '@/platform/pages'
import { useMemberStore } from '@/stores/member'

/** The member's token: a test and the token itself. */
export const isLoggedIn = () => useMemberStore().token

/**
 * Takes over the token of a page that a partner or host app opened, before the page's first request. It counts for the
 * partner road only, unless the page signs the member in.
 */
export function adoptPageToken({ token }: Query, { signIn = false } = {}) {
  if (!token) return
  setStorage('saas_token', token)
  if (!signIn) return
  const member = useMemberStore()
  if (member.token === token) return
  setStorage(buildSettings.REQUEST_STORAGE_TOKEN_KEY, token)
  member.$patch({ token, info: null })
  member.getMemberInfo()
}

/** A query without what lets somebody in: for reports, links and logs. */
export const withoutCredentials = (query: Query): Query =>
  Object.fromEntries(Object.entries(query).filter(([key]) => !credentialKeys.includes(key.toLowerCase())))
