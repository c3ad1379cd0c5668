/*
 * Answers the community requests for posts, likes, follows, topics and linked goods out of the
 * shared `community` state. Post lists are filtered, turned into replies by `postReply` for the
 * current viewer, and cut by `page`. Many requests are open to visitors, so the viewer may be
 * undefined and then follows, likes and owns nothing. New and edited posts pass through
 * `startReview`, which holds them in status 1 until a timer sets 0. New posts go to the front of
 * the list, and several handlers rely on that order.
 */
import type * as api from '../src/addon/sow_community/api'
import { endpoints } from '../src/config/endpoints'
import { answer } from './answer'
import { dateText, daysAgo, demand, refuse } from './basics'
import {
  type Author,
  authorOf,
  authors,
  community,
  isFollowed,
  isPublished,
  likesOf,
  type Post,
  postCategories,
  topics,
} from './state/community'
import { commentsOf } from './state/comments'
import { findGoods, onSale, type CatalogueGoods } from './state/goods'
import { accounts, type Member } from './state/members'

// ---- posts ----

/** Returns name and picture of a member, or undefined if the account was deleted. */
const profileOf = (member_id: number) => {
  const author = authorOf(member_id)
  return author && { nickname: author.nickname, headimg: author.headimg }
}
const treasureOf = ({ detail: { goods, skuList } }: CatalogueGoods): api.TreasureItem => ({
  treasure_id: goods.goods_id,
  treasure_name: goods.goods_name,
  treasure_sub_name: goods.sub_title ?? '',
  treasure_image: goods.goods_cover_thumb_mid,
  treasure_price: skuList[0].sale_price,
  treasure_url: `/addon/saas_supply_chain/pages/goods/detail?goods_id=${goods.goods_id}`,
})

/** Returns a post as `viewer` sees it. */
export function postReply(post: Post, viewer?: Member): api.CommunityContent {
  // Takes the internal fields out of the spread below; they reach the client only in derived form,
  // for example `time` as `create_time`.
  const { topic_ids, treasure_ids, time, is_closed, is_moderated, ...fields } = post
  const likes = likesOf(post.content_id)
  // Splitting an empty text gives one empty entry, which the filter removes. A video post
  // therefore has `image_num` 0, while 'a.png,b.png' gives 2.
  const images = post.content_image.split(',').filter(Boolean)
  const category = postCategories.find(({ category_id }) => category_id === post.category_id)
  // Linked goods that can no longer be found are dropped from `treasure_list`. For a visitor the
  // viewer's id is undefined and equals no member id, so `is_self` and `is_like` become 0.
  return {
    ...fields,
    content_image_thumb_mid: images,
    image_num: images.length,
    category_name: category?.category_name ?? '',
    topic_list: topics.filter(({ topic_id }) => topic_ids.includes(topic_id)),
    treasure_list: treasure_ids.flatMap(id => findGoods(id) ?? []).map(treasureOf),
    member: profileOf(post.member_id),
    is_follow: Number(isFollowed(viewer?.member_id, post.member_id)),
    is_self: Number(viewer?.member_id === post.member_id),
    is_like: Number(likes.some(({ member_id }) => member_id === viewer?.member_id)),
    like_num: likes.length,
    comment_num: commentsOf(post.content_id).length,
    community_comments_status: is_closed ? 0 : 1,
    comment_moderation_status: is_moderated ? 1 : 0,
    create_time: dateText(time),
  }
}
/**
 * Finds a post in any status and accepts the id as text, as it comes from a path. Callers need no
 * check for a missing post, because `refuse` ends the request.
 */
export const findPost = (content_id: unknown) =>
  community.posts.find(post => post.content_id === Number(content_id)) ?? refuse('内容不存在')
/**
 * Guards editing and deleting: the post must exist and belong to the member before the caller
 * changes anything.
 */
function ownPost(member: Member, content_id: unknown) {
  const post = findPost(content_id)
  demand(post.member_id === member.member_id, '只能操作自己的内容')
  return post
}
const likedBy = (member_id: unknown) =>
  community.posts.filter(({ content_id }) =>
    likesOf(content_id).some(like => like.member_id === Number(member_id)),
  )

/** Returns the published posts that match the filters of a list. */
function filterPosts(params: Record<string, any>, viewer?: Member): Post[] {
  const { category_id, content_type, member_id, content_title = '', topic_id, topic_name } = params
  const isOn = (name: string) => Number(params[name]) === 1
  // `is_like` lists the posts that the member has liked, otherwise the member's own.
  const posts = isOn('is_like') ? likedBy(member_id) : community.posts
  // In the list of liked posts `member_id` names the one who liked, not the author, so the author
  // filter is switched off with 0.
  const authorId = isOn('is_like') ? 0 : Number(member_id)
  const isFilteredByTopic = Number(topic_id) || topic_name
  const namedTopic = topics.find(topic => topic.topic_name === topic_name?.trim())
  // An id takes precedence over a name. A name that matches no topic leaves this undefined, and
  // the filter then looks for topic 0 instead of dropping the restriction and listing everything.
  const topic = Number(topic_id) || namedTopic?.topic_id
  // Returns a new array, so callers may sort it without disturbing `community.posts`. Filters that
  // are absent, empty or 0 let every published post through.
  return posts.filter(
    post =>
      isPublished(post) &&
      (!Number(category_id) || post.category_id === Number(category_id)) &&
      (!Number(content_type) || post.content_type === Number(content_type)) &&
      (!authorId || post.member_id === authorId) &&
      (!isOn('is_follow') || isFollowed(viewer?.member_id, post.member_id)) &&
      post.content_title.includes(content_title.trim()) &&
      (!isFilteredByTopic || post.topic_ids.includes(topic ?? 0)),
  )
}
/**
 * Puts the requested post first, whatever its status. The posts after it follow, then those before
 * it.
 */
function startWith(start: Post, posts: Post[]): Post[] {
  // With posts A, B, C, D and start C the result is C, D, A, B. If the filters removed the start
  // post, the index is -1: the first slice then holds the whole list, and the lower bound of 0
  // keeps the second empty. A plain -1 there would repeat all posts but the last.
  const index = posts.indexOf(start)
  return [start, ...posts.slice(index + 1), ...posts.slice(0, Math.max(0, index))]
}
answer<typeof api.getContentList>(
  `GET /${endpoints.posts}`,
  ({ member, params, page }) => {
    const posts = filterPosts(params, member)
    if (params.type === 'hot')
      posts.sort((a, b) => likesOf(b.content_id).length - likesOf(a.content_id).length)
    // Searched among all posts because the filtered list may lack it. The rotation happens before
    // paging, so the following pages continue correctly only if the client sends the same
    // `start_id` again.
    const start = community.posts.find(post => post.content_id === Number(params.start_id))
    const list = start ? startWith(start, posts) : posts
    return page(list.map(post => postReply(post, member)))
  },
  { visitor: true },
)
answer<typeof api.getContentDetail>(
  `GET /${endpoints.posts}/:id`,
  ({ member, params }) => {
    const post = community.posts.find(({ content_id }) => content_id === Number(params.id))
    // Authors can open their own posts before publication; for others such a post looks the same
    // as a missing one.
    const canView = post && (isPublished(post) || post.member_id === member?.member_id)
    // A post that is missing or hidden gives an empty array, not an error.
    return canView ? postReply(post, member) : []
  },
  { visitor: true },
)

/** Publishes a new or changed post after 15 seconds of simulated review. */
function startReview(post: Post) {
  // An edited post goes back to status 1 here, so it leaves the public lists until the timer
  // fires.
  Object.assign(post, { status: 1, refuse_reason: '' })
  const publish = () => {
    // Publishes only if the post is still waiting, so a status set in the meantime is kept.
    if (post.status === 1) post.status = 0
  }
  // `unref` keeps a waiting timer from holding the process open. The optional call allows for
  // runtimes whose `setTimeout` returns a plain number.
  setTimeout(publish, 15000).unref?.()
}
/**
 * Checks the form and converts it to the stored fields. A failed check ends the request before
 * anything is returned, so callers never store half a form.
 */
function readForm({
  content_type,
  content_image,
  content_video,
  content_cover,
  content_title,
  content,
  category_id,
  topic_ids,
  treasure_ids,
  content_cover_width,
  content_cover_height,
}: Record<string, any>) {
  const isVideo = Number(content_type) === 2
  if (isVideo) demand(content_video, '请上传视频')
  else demand(content_image, '请上传图片')
  demand(content, '请输入分享内容')
  const hasCategory = postCategories.some(category => category.category_id === Number(category_id))
  demand(hasCategory, '请选择社区分类')
  // The fields of the other content type are emptied, so a post changed from images to video keeps
  // no old images. An image post takes its first picture as the cover: 'a.png,b.png' gives
  // 'a.png'.
  return {
    content_type: Number(content_type),
    content_title,
    content,
    content_image: isVideo ? '' : content_image,
    content_video: isVideo ? content_video : '',
    content_cover: isVideo ? content_cover : content_image.split(',')[0],
    content_cover_width,
    content_cover_height,
    category_id: Number(category_id),
    topic_ids: topic_ids.map(Number),
    treasure_ids: treasure_ids.map(Number),
  }
}
answer<typeof api.addContent>(
  `POST /${endpoints.posts}`,
  ({ member, params }) => {
    // One above the highest id, wherever that post stands in the list: ids 3, 8 and 5 give 9.
    const content_id = Math.max(...community.posts.map(post => post.content_id)) + 1
    const post: Post = {
      ...readForm(params),
      content_id,
      member_id: member.member_id,
      status: 1,
      refuse_reason: '',
      time: daysAgo(0),
      views: 0,
      shares: 0,
    }
    // Goes to the front, since `lastPost` and the recommendations take the first matches as the
    // latest.
    community.posts.unshift(post)
    startReview(post)
  },
  { msg: '发布成功，审核后展示' },
)
answer<typeof api.editContent>(
  `PUT /${endpoints.posts}/:id`,
  ({ member, params }) => {
    const post = ownPost(member, params.id)
    // Changes the stored object in place, so the id, author, creation time, counters and position
    // in the list stay as they were.
    Object.assign(post, readForm(params))
    startReview(post)
  },
  { msg: '编辑成功，审核后展示' },
)
answer<typeof api.deleteContent>('DELETE /sow_community/content/:id', ({ member, params }) => {
  const post = ownPost(member, params.id)
  // Assigns a new array, so other code has to read `community.posts` anew instead of holding on to
  // the old one.
  community.posts = community.posts.filter(other => other !== post)
})

answer(
  `PUT /${endpoints.postViews}/:id`,
  ({ params }) => {
    findPost(params.id).views++
  },
  {
    visitor: true,
  },
)
answer(
  `PUT /${endpoints.postShares}/:id`,
  ({ params }) => {
    findPost(params.id).shares++
  },
  {
    visitor: true,
  },
)
answer<typeof api.likeContent>(
  'PUT /sow_community/content/like/:id',
  ({ member: { member_id }, params: { id, status } }) => {
    const { content_id } = findPost(id)
    // Removes this member's like first and adds it again only if wanted. Repeating a request
    // therefore never counts a like twice, and withdrawing a like that does not exist changes
    // nothing.
    community.likes = community.likes.filter(
      like => like.content_id !== content_id || like.member_id !== member_id,
    )
    if (Number(status)) community.likes.push({ content_id, member_id })
  },
)

// ---- members ----

answer<typeof api.getCategoryList>(`GET /${endpoints.postCategories}`, () => postCategories, {
  visitor: true,
})

answer<typeof api.getCommunityMember>(
  'GET /sow_community/member',
  ({ member, params }) => {
    // Works for the viewer's own profile as well as for others; an unknown id ends the request
    // here.
    const author = authorOf(params.member_id) ?? refuse('该会员不存在')
    const {
      member_id,
      nickname,
      headimg,
      back_img = '',
      intro = '',
      sex = 0,
      birthday = '',
      city = '',
      planet_id = '',
    } = author
    // Posts of every status count here, so `like_num` is the sum of likes received on all of them,
    // not the likes that the member gave.
    const ownPosts = community.posts.filter(post => post.member_id === member_id)
    const likesReceived = ownPosts.flatMap(({ content_id }) => likesOf(content_id))
    return {
      member_id,
      nickname,
      headimg,
      back_img,
      intro,
      sex,
      birthday,
      city,
      planet_id,
      fans_num: community.follows.filter(follow => follow.follow_member_id === member_id).length,
      follow_num: community.follows.filter(follow => follow.member_id === member_id).length,
      like_num: likesReceived.length,
      is_self: Number(member?.member_id === member_id),
      is_follow: Number(isFollowed(member?.member_id, member_id)),
    }
  },
  { visitor: true },
)
answer<typeof api.getMemberContentList>(
  `GET /${endpoints.memberPosts}`,
  ({ member, params: { member_id }, page }) => {
    // Members see their own posts in every status, others only the published ones. A visitor never
    // counts as self, even without a `member_id`, because undefined does not equal NaN.
    const isSelf = member?.member_id === Number(member_id)
    return page(
      community.posts
        .filter(post => post.member_id === Number(member_id) && (isSelf || isPublished(post)))
        .map(post => postReply(post, member)),
    )
  },
  { visitor: true },
)
answer<typeof api.getMemberLikedList>(
  `GET /${endpoints.likedPosts}`,
  ({ member, params, page }) =>
    page(
      likedBy(params.member_id)
        .filter(isPublished)
        .map(post => postReply(post, member)),
    ),
  { visitor: true },
)

/**
 * The first match is the latest one because new posts are put at the front.
 */
const lastPost = (member_id: number) =>
  community.posts.find(post => post.member_id === member_id && isPublished(post))
/** Returns a member's entry in the list of followers or followed members. */
const followEntry = (member_id: number, viewer?: Member) => {
  const post = lastPost(member_id)
  // `is_follow` tells whether the viewer follows this member, whoever's list is being shown. The
  // slice keeps characters 5 to 15, which cuts the year and the seconds from a YYYY-MM-DD HH:mm:ss
  // text. Without a published post the field is undefined.
  return {
    member_id,
    ...profileOf(member_id)!,
    is_follow: Number(isFollowed(viewer?.member_id, member_id)),
    content_create_time: post && `最近更新 ${dateText(post.time).slice(5, 16)}`,
  }
}
answer<typeof api.getFollowList>(
  `GET /${endpoints.followedMembers}`,
  ({ member, params, page }) => {
    // A missing or zero id means the viewer's own list. A visitor who sends no id gets an empty
    // list, as no follow matches undefined.
    const member_id = Number(params.member_id) || member?.member_id
    const followedMembers = community.follows
      .filter(follow => follow.member_id === member_id)
      .map(follow => ({
        ...followEntry(follow.follow_member_id, member),
        follow_member_id: follow.follow_member_id,
      }))
    // The nickname comes from the profile, so the keyword can be applied only once the entries are
    // built. Filtering before paging keeps the pages full.
    return page(followedMembers.filter(({ nickname }) => nickname.includes(params.keyword ?? '')))
  },
  { visitor: true },
)
answer<typeof api.getFansList>(
  `GET /${endpoints.fans}`,
  ({ member, params, page }) => {
    const member_id = Number(params.member_id) || member?.member_id
    // The reverse of the followed list: it matches the followed side of each pair and shows the
    // follower.
    const followers = community.follows
      .filter(follow => follow.follow_member_id === member_id)
      .map(follow => followEntry(follow.member_id, member))
    return page(followers.filter(({ nickname }) => nickname.includes(params.keyword ?? '')))
  },
  { visitor: true },
)
answer<typeof api.followMember>(
  'POST /sow_community/follow',
  ({ member: { member_id }, params }) => {
    const follow_member_id = Number(params.follow_member_id)
    demand(authorOf(follow_member_id), '该会员不存在')
    demand(follow_member_id !== member_id, '不能关注自己')
    // Drops an existing pair before adding it anew, as with likes, so a repeated follow stays a
    // single entry. The pair goes to the front, which puts the latest follow first in both lists.
    community.follows = community.follows.filter(
      follow => follow.member_id !== member_id || follow.follow_member_id !== follow_member_id,
    )
    if (Number(params.is_follow)) community.follows.unshift({ member_id, follow_member_id })
  },
)
/** Returns a member with their latest posts. */
function recommendationOf({ member_id, nickname, headimg }: Author) {
  const followers = community.follows.filter(follow => follow.follow_member_id === member_id)
  const posts = community.posts.filter(post => post.member_id === member_id && isPublished(post))
  // `content_num` counts all published posts while the list stops at six: a member with 9 posts
  // gets 9 and 6 entries.
  return {
    member_id,
    nickname,
    headimg,
    fans_num: followers.length,
    content_num: posts.length,
    content_list: posts.slice(0, 6).map(({ content_id, content_type, content_cover }) => ({
      content_id,
      content_type,
      content_cover,
    })),
  }
}
answer<typeof api.getRecommendMembers>(
  'GET /sow_community/member/recommend',
  ({ member, page }) => {
    // Candidates come from both member lists. The viewer is left out, and so is anyone without a
    // published post, as there would be nothing to preview.
    const activeMembers = [...authors, ...accounts.members].filter(
      ({ member_id }) => member_id !== member?.member_id && lastPost(member_id),
    )
    return page(activeMembers.map(recommendationOf))
  },
  { visitor: true },
)

// ---- topics and linked goods ----

answer<typeof api.getTopicList>(
  'GET /sow_community/topic/list',
  ({ params: { topic_name = '' } }) => {
    const list = topics.filter(topic => topic.topic_name.includes(topic_name.trim()))
    // The recommended topics are the first six of the same filtered list, so a search narrows
    // both.
    return { recommend_list: list.slice(0, 6), list }
  },
  { visitor: true },
)
answer<typeof api.getTreasureTypes>('GET /sow_community/treasure/type', () => ({
  shop: '商城商品',
  bought: '我买过的',
}))
// The 'bought' type consults no orders. It keeps the goods whose id leaves 1 when divided by 4,
// such as 5 and 9 but not 8, which gives a stable choice.
answer<typeof api.getTreasureList>(
  'GET /sow_community/treasure',
  ({ params: { keyword = '', relate_type }, page }) =>
    page(
      onSale()
        .map(treasureOf)
        .filter(
          ({ treasure_id, treasure_name }) =>
            treasure_name.includes(keyword) && (relate_type !== 'bought' || treasure_id % 4 === 1),
        ),
    ),
)
answer<typeof api.getTreasureContentList>(
  'GET /sow_community/treasure/content',
  ({ member, params, page }) => {
    const goods = findGoods(params.treasure_id)
    const matchingPosts = community.posts.filter(
      post => isPublished(post) && post.treasure_ids.includes(Number(params.treasure_id)),
    )
    // Stays undefined if the goods are not found, and `treasure_info` with it, while posts that
    // still name the id are listed.
    const info = goods && treasureOf(goods)
    // `count` is the number of all matching posts, not of those on the current page.
    return {
      treasure_info: info && {
        treasure_image: info.treasure_image,
        treasure_name: info.treasure_name,
        count: matchingPosts.length,
      },
      list: page(matchingPosts.map(post => postReply(post, member))),
    }
  },
  { visitor: true },
)
