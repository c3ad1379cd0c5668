import { seeded } from '../basics'
import { authors, community } from './community'

export interface Comment {
  comment_id: number
  content_id: number
  member_id: number
  /** ID of the comment that started the thread; 0 for that comment itself. */
  first_comment_id: number
  parent_comment_id: number
  reply_member_id: number
  level: number
  comment_content: string
  image_url: string
  /** Unix time. */
  time: number
  likes: number[]
  /** Waiting for review, and not listed until then. */
  is_waiting?: boolean
}

const words = [
  '太好看了吧！',
  '求链接，在哪里买的？',
  '同款已入手，真的不错👍',
  '收藏了，周末就试试',
  '请问多少钱呀？',
  '写得好详细，谢谢分享',
  '我家也有一个，用了两年',
  '第三张图好绝',
  '已经照着做了，成功！',
  '这也太治愈了🥰',
]
const answers = [
  '下面有商品，点一下就到',
  '谢谢喜欢～',
  '同问',
  '我也买了，确实好',
  '可以的，放心试',
  '哈哈哈哈',
]

/** The first posts have many comments, every sixth post has none. */
function seed(): Comment[] {
  const list: Comment[] = []
  const add = (comment: Omit<Comment, 'comment_id' | 'image_url' | 'likes'>) => {
    const comment_id = list.length + 1
    list.push({
      ...comment,
      comment_id,
      image_url: '',
      likes: authors.slice(0, (comment_id * 5) % 7).map(({ member_id }) => member_id),
    })
    return comment_id
  }
  community.posts.forEach(({ content_id, time }, place) => {
    const count = place < 4 ? 26 : place % 6
    for (let index = 0; index < count; index++) {
      const writer = authors[(place + index * 5) % authors.length].member_id
      const first = add({
        content_id,
        member_id: writer,
        first_comment_id: 0,
        parent_comment_id: 0,
        reply_member_id: 0,
        level: 0,
        comment_content: words[(place + index) % words.length],
        time: time + 600 - index * 20,
      })
      const replies = index === 0 ? 24 : index % 3
      for (let turn = 0; turn < replies; turn++) {
        add({
          content_id,
          member_id: authors[(place + index + turn + 1) % authors.length].member_id,
          first_comment_id: first,
          parent_comment_id: first,
          reply_member_id: writer,
          level: 1,
          comment_content: answers[(index + turn) % answers.length],
          time: time + 620 + turn,
        })
      }
    }
  })
  return list
}

export const comments = seeded(() => ({ list: seed() }))
export const commentsOf = (content_id: number) =>
  comments.list.filter(comment => comment.content_id === content_id && !comment.is_waiting)
