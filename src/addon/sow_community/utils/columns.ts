import type { CommunityContent } from '../api'

type Cover = Pick<CommunityContent, 'content_cover_width' | 'content_cover_height'>
export type Columns<Post> = [Post[], Post[]]

const round = (value: number) => Math.round(value * 100) / 100
const heightOf = (post: Cover) =>
  round(
    (parseFloat(String(post.content_cover_height)) * 172.5) /
      parseFloat(String(post.content_cover_width)),
  )
/** Height of the texts below each cover. */
const texts = 52
const sum = (posts: Cover[]) =>
  posts.reduce((total, post) => round(total + heightOf(post) + texts), 0)

/**
 * Adds posts to the two columns in turn. If `balanced`, then moves the last posts of the longer
 * column to the other one as long as this evens out the heights. If the size of a cover is unknown,
 * nothing moves.
 */
export function addToColumns<Post extends Cover>(
  [left, right]: Columns<Post>,
  posts: Post[],
  balanced = true,
): Columns<Post> {
  const columns: Columns<Post> = [
    [...left, ...posts.filter((_, at) => at % 2 === 0)],
    [...right, ...posts.filter((_, at) => at % 2 === 1)],
  ]
  while (balanced) {
    const gap = round(sum(columns[0]) - sum(columns[1]))
    const [long, short] = gap > 0 ? columns : [columns[1], columns[0]]
    const last = long.at(-1)
    if (!last || !(Math.abs(gap) > heightOf(last) + texts)) break
    short.push(long.pop()!)
  }
  return columns
}
