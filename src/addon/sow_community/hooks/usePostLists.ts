import { onUnmounted } from 'vue'
import type { PagedList } from '@/hooks/usePagedList'
import { deleteContent, likeContent, type CommunityContent } from '../api'

type Post = Pick<CommunityContent, 'content_id' | 'is_like' | 'like_num'>

const lists = new Set<PagedList<CommunityContent>>()

/**
 * Registers a list whose rows follow the member's changes to posts on other pages. A refresh
 * instead would request every page loaded so far.
 */
export function registerPostList(list: PagedList<CommunityContent>) {
  lists.add(list)
  onUnmounted(() => lists.delete(list))
}
const rowsOf = (id: number) =>
  [...lists].flatMap(list =>
    list.rows
      .filter(({ content_id }) => Number(content_id) === Number(id))
      .map(row => ({ list, row })),
  )

/** Returns the `save` function for `toggleLike`, which has already changed the post itself. */
export const likePost = (post: Post) => async (status: number) => {
  await likeContent(post.content_id, status)
  for (const { row } of rowsOf(post.content_id))
    Object.assign(row, { is_like: post.is_like, like_num: post.like_num })
}
export function countComments({ content_id }: Pick<Post, 'content_id'>, change: number) {
  for (const { row } of rowsOf(content_id))
    row.comment_num = Math.max(0, Number(row.comment_num ?? 0) + change)
}
/** Removes a deleted post from all lists. */
export function dropPost(id: number) {
  for (const { list, row } of rowsOf(id)) list.remove(row)
}
export async function deletePost({ content_id }: Pick<Post, 'content_id'>) {
  await deleteContent(content_id)
  dropPost(content_id)
}
