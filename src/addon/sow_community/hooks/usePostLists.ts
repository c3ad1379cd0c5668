import { onUnmounted } from 'vue'
import type { PagedList } from '@/hooks/usePagedList'
import { deleteContent, likeContent, type CommunityContent } from '../api'
import { trackFollows } from '../utils/follow'

type Post = Pick<CommunityContent, 'content_id' | 'is_like' | 'like_num'>

const lists = new Set<PagedList<CommunityContent>>()

/**
 * Registers a list of posts. When the member likes, comments on or deletes a post on another page,
 * or follows its author, the rows of the list are updated directly. This is faster than a refresh,
 * which requests all loaded pages again.
 */
export function registerPostList(list: PagedList<CommunityContent>) {
  lists.add(list)
  trackFollows(() => list.rows)
  onUnmounted(() => lists.delete(list))
}
/** Finds the rows of a post in the registered lists. */
function findRows(postId: number) {
  const isPost = ({ content_id }: CommunityContent) => Number(content_id) === Number(postId)
  return [...lists].flatMap(list => list.rows.filter(isPost).map(row => ({ list, row })))
}

/**
 * Returns the function with which `toggleLike` saves a like. `toggleLike` only changes the post
 * object that it receives. The registered lists may contain other copies of this post, so the
 * function updates them, too.
 */
export const likeSaver = (post: Post) => async (status: number) => {
  await likeContent(post.content_id, status)
  const { is_like, like_num } = post
  for (const { row } of findRows(post.content_id)) Object.assign(row, { is_like, like_num })
}
/** Changes the number of comments of a post in the registered lists. */
export function changeCommentCount({ content_id }: Pick<Post, 'content_id'>, change: number) {
  for (const { row } of findRows(content_id))
    row.comment_num = Math.max(0, Number(row.comment_num ?? 0) + change)
}
/** Removes a deleted post from the registered lists. */
export function removeFromLists(postId: number) {
  for (const { list, row } of findRows(postId)) list.remove(row)
}
export async function deletePost({ content_id }: Pick<Post, 'content_id'>) {
  await deleteContent(content_id)
  removeFromLists(content_id)
}
