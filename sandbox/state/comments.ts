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
  /** Whether the comment is waiting for review. Lists omit such comments. */
  is_waiting?: boolean
}

const commentTexts = [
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
const replyTexts = [
  '下面有商品，点一下就到',
  '谢谢喜欢～',
  '同问',
  '我也买了，确实好',
  '可以的，放心试',
  '哈哈哈哈',
]

/** The first posts have many comments, every sixth post has none. */
function seedComments(): Comment[] {
  const list: Comment[] = []
  const addComment = (comment: Omit<Comment, 'comment_id' | 'image_url' | 'likes'>) => {
    const comment_id = list.length + 1
    list.push({
      ...comment,
      comment_id,
      image_url: '',
      likes: authors.slice(0, (comment_id * 5) % 7).map(({ member_id }) => member_id),
    })
    return comment_id
  }
  const authorId = (number: number) => authors[number % authors.length].member_id

  community.posts.forEach(({ content_id, time }, postIndex) => {
    const commentCount = postIndex < 4 ? 26 : postIndex % 6
    for (let index = 0; index < commentCount; index++) {
      const writer = authorId(postIndex + index * 5)
      const threadId = addComment({
        content_id,
        member_id: writer,
        first_comment_id: 0,
        parent_comment_id: 0,
        reply_member_id: 0,
        level: 0,
        comment_content: commentTexts[(postIndex + index) % commentTexts.length],
        time: time + 600 - index * 20,
      })
      const replyCount = index === 0 ? 24 : index % 3
      for (let reply = 0; reply < replyCount; reply++) {
        addComment({
          content_id,
          member_id: authorId(postIndex + index + reply + 1),
          first_comment_id: threadId,
          parent_comment_id: threadId,
          reply_member_id: writer,
          level: 1,
          comment_content: replyTexts[(index + reply) % replyTexts.length],
          time: time + 620 + reply,
        })
      }
    }
  })
  return list
}

export const comments = seeded(() => ({ list: seedComments() }))
export const commentsOf = (content_id: number) =>
  comments.list.filter(comment => comment.content_id === content_id && !comment.is_waiting)
