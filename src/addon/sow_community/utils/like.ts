import type { Flag } from '@/api/types'
import { emit, topPage, type Page } from '@/platform/pages'
import { hasNoResponse, needsSignIn } from '@/request/client'
import { setLoginBack } from '@/utils/navigation'
import { isLoggedIn } from '@/utils/session'

/** A post or a comment. */
export interface Likeable {
  is_like: Flag
  like_num: number
}

/**
 * Adds or removes a like. The item changes immediately and is restored if the request fails.
 *
 * - `save` sends the new status to the server: 1 if the member likes the item, 0 if not.
 * - `allowVisitors` also sends the likes of visitors, which the server accepts or refuses. By
 *   default, visitors are asked to sign in.
 */
export async function toggleLike(
  item: Likeable,
  save: (status: number) => Promise<unknown>,
  { allowVisitors = false } = {},
) {
  const canLike = allowVisitors || isLoggedIn()
  if (!canLike) return setLoginBack()
  const page = topPage()
  const { is_like, like_num } = item
  const status = Number(is_like) ? 0 : 1
  const change = status ? 1 : -1
  item.is_like = status
  item.like_num = Math.max(0, Number(like_num) + change)
  try {
    await save(status)
  } catch (failure) {
    // Keep a later change: the member may have tapped again since.
    const isLatestChange = item.is_like === status
    if (isLatestChange) Object.assign(item, { is_like, like_num })
    handleFailure(failure, page)
  }
}

/**
 * Opens the sign-in if the server requires it. After any other refusal, refreshes the page, because
 * the item may have been deleted.
 */
function handleFailure(failure: unknown, page: Page | undefined) {
  if (needsSignIn(failure)) setLoginBack()
  else if (page && !hasNoResponse(failure)) emit(page, 'outdated', /* mayHaveSucceeded */ false)
}
