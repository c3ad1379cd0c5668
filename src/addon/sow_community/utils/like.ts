import type { Flag } from '@/api/types'
import { emit, topPage } from '@/platform/pages'
import { hasNoResponse, needsSignIn } from '@/request/client'
import { setLoginBack } from '@/utils/navigation'
import { isLoggedIn } from '@/utils/session'

/** A post or a comment. */
export interface Likeable {
  is_like: Flag
  like_num: number
}

/**
 * Adds or removes a like. The item changes immediately and is restored if the request fails. `save`
 * receives 1 or 0. Visitors are asked to sign in, unless `allowVisitors` leaves that to the server.
 */
export async function toggleLike(
  item: Likeable,
  save: (status: number) => Promise<unknown>,
  { allowVisitors = false } = {},
) {
  if (!allowVisitors && !isLoggedIn()) return setLoginBack()
  const { is_like, like_num } = item
  const status = Number(is_like) ? 0 : 1
  const page = topPage()
  item.is_like = status
  item.like_num = Math.max(0, Number(like_num) + (status ? 1 : -1))
  try {
    await save(status)
  } catch (failure) {
    const hasChangedSince = item.is_like !== status
    if (!hasChangedSince) Object.assign(item, { is_like, like_num })
    if (needsSignIn(failure)) {
      setLoginBack()
      return
    }
    const isRefused = !hasNoResponse(failure)
    // Refresh the page, because the item may have been deleted.
    if (isRefused && page) emit(page, 'outdated', /* hasNoResponse */ false)
  }
}
