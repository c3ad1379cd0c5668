import type * as api from '../src/addon/sow_community/api'
import { answer } from './answer'
import { dateText, daysAgo, demand, refuse } from './basics'
import { namedPictures } from './pictures'
import { type Comment, comments, commentsOf } from './state/comments'
import { authorOf, community } from './state/community'
import type { Member } from './state/members'

Object.assign(namedPictures, { 'sow_community/default_comment': '💬', 'detail/audit': '⏳' })

const findComment = (comment_id: unknown) =>
  comments.list.find(comment => comment.comment_id === Number(comment_id)) ?? refuse('评论不存在')
const repliesTo = ({ comment_id }: Comment) =>
  comments.list.filter(comment => comment.parent_comment_id === comment_id && !comment.is_waiting)
/** Returns a comment as `viewer` sees it, with its first reply. */
function commentReply(comment: Comment, viewer?: Member): api.CommunityComment {
  const { likes, time, is_waiting: _, ...fields } = comment
  const author = authorOf(comment.member_id)
  const repliedMember = authorOf(comment.reply_member_id)
  const replies = comment.parent_comment_id ? [] : repliesTo(comment)
  return {
    ...fields,
    first_comment_id: comment.first_comment_id || comment.comment_id,
    member: author && { nickname: author.nickname, headimg: author.headimg },
    replyMember: repliedMember && { nickname: repliedMember.nickname },
    create_time: dateText(time).slice(5, 16),
    like_num: likes.length,
    is_like: Number(likes.includes(viewer?.member_id ?? 0)),
    reply_num: replies.length,
    child_list: replies.slice(0, 1).map(reply => commentReply(reply, viewer)),
  }
}

answer<typeof api.getCommentList>(
  'GET /sow_community/comment',
  ({ member, params, page }) => {
    const threadId = Number(params.parent_comment_id)
    // The list of comments already includes the first reply to each comment, so skip it here.
    const listedComments = threadId
      ? repliesTo(findComment(threadId)).slice(1)
      : commentsOf(Number(params.content_id)).filter(comment => !comment.parent_comment_id)
    return page(listedComments.map(comment => commentReply(comment, member)))
  },
  { visitor: true },
)
answer<typeof api.addComment>(
  'POST /sow_community/comment',
  ({ member, params }) => {
    const { comment_content, parent_comment_id = 0, reply_member_id = 0, level = 0 } = params
    const post =
      community.posts.find(({ content_id }) => content_id === Number(params.content_id)) ??
      refuse('内容不存在')
    demand(!post.is_closed, '该内容已关闭评论')
    demand(comment_content, '请输入评论内容')
    const parent = Number(parent_comment_id) ? findComment(parent_comment_id) : undefined
    const comment: Comment = {
      comment_id: Math.max(0, ...comments.list.map(comment => comment.comment_id)) + 1,
      content_id: post.content_id,
      member_id: member.member_id,
      first_comment_id: parent?.comment_id ?? 0,
      parent_comment_id: parent?.comment_id ?? 0,
      reply_member_id: Number(reply_member_id),
      level: Number(level),
      comment_content,
      image_url: '',
      time: daysAgo(0),
      likes: [],
      is_waiting: post.is_moderated,
    }
    comments.list.unshift(comment)
    return commentReply(comment, member)
  },
  { msg: '评论成功' },
)
answer<typeof api.deleteComment>(
  'DELETE /sow_community/comment/:id',
  ({ member, params }) => {
    const comment = findComment(params.id)
    demand(comment.member_id === member.member_id, '只能删除自己的评论')
    comments.list = comments.list.filter(
      other => other !== comment && other.parent_comment_id !== comment.comment_id,
    )
  },
  { msg: '删除成功' },
)
answer<typeof api.likeComment>(
  'PUT /sow_community/comment/like/:id',
  ({ member: { member_id }, params: { id, status } }) => {
    const comment = findComment(id)
    comment.likes = comment.likes.filter(id => id !== member_id)
    if (Number(status)) comment.likes.push(member_id)
  },
)

// ---- goods that members promote ----

answer<typeof api.getPromoterCount>(
  'GET /saas_supply_chain/daihuo/count',
  () => 12680 + community.collected.length,
  { visitor: true },
)
answer<typeof api.collectPromotedGoods>(
  'POST /saas_supply_chain/goods/collect',
  ({ member: { member_id }, params }) => {
    const goods_id = Number(params.goods_id)
    community.collected = community.collected.filter(
      entry => entry.member_id !== member_id || entry.goods_id !== goods_id,
    )
    if (params.status === 'add') community.collected.push({ member_id, goods_id })
  },
)
