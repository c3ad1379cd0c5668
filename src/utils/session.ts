import { pageStack, topPage, type Page } from '@/platform/pages'
import { isPhone } from '@/platform/system'
import type { Query } from '@/platform/urls'
import { useMemberStore } from '@/stores/member'

/** The member's token: a test and the token itself. */
export const isLoggedIn = () => useMemberStore().token

export interface Adoption {
  /** The token signs the member in; else it counts for the partner road only. */
  signIn?: boolean
  /** The link's `access_token` and `login_name`, which the older payment service reads, come along. */
  olderService?: boolean
}

const adoptions = new WeakMap<Page, Promise<boolean>>()

/**
 * Takes over the token of a page that a partner or host app opened. Every `useLoad` and `usePagedList` of the page waits
 * for it by itself. A worthless token changes nothing, and nobody acts for somebody else without being asked. Answers
 * whether the token counts now, and rejects when its check gets no answer; only then does a further call for the same
 * page check again.
 */
export function adoptPageToken(query: Query, options: Adoption = {}): Promise<boolean> {
  if (!query.token && !options.olderService) return Promise.resolve(false)
  const page = pageStack.value.find(one => one.query === query) ?? topPage()!
  page.ready ??= () => adoptPageToken(query, options)
  let adoption = adoptions.get(page)
  if (!adoption) {
    adoption = import('./linkToken').then(({ adopt }) => adopt(page, query, options))
    adoption.catch(() => adoptions.delete(page))
    adoptions.set(page, adoption)
  }
  return adoption
}

/** Whether a host app shows this page in its web view; it closes the page itself. */
export const isHostOpened = ({ token }: Query) => !!token && !isPhone
