import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick, type Component } from 'vue'
import { comments, commentsOf } from '../sandbox/state/comments'
import { community, type Post } from '../sandbox/state/community'
import {
  loseResponseOnce,
  waitForPage,
  openApp,
  openTab,
  tapByLabel,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  sleep,
  delayRequest,
  delayResponse,
  demoMember,
} from './app'

const area = '/addon/sow_community/pages'
const memberTab = '/addon/shop/pages/member/index'
const demoMemberId = 1001
const detail = (post: Post) => `${area}/image/detail?content_id=${post.content_id}`
const [picturePost, videoPost] = [1, 2]
const inReview = 1
const findPost = (test: (post: Post) => unknown) => community.posts.find(test)!
const findOwnPost = (type: number) =>
  findPost(post => post.member_id === demoMemberId && post.content_type === type)
/** Another member's picture post with comments and linked goods. */
const findOrdinaryPost = () =>
  findPost(
    post =>
      post.content_type === picturePost &&
      !post.status &&
      post.member_id !== demoMemberId &&
      !post.is_closed &&
      post.treasure_ids.length &&
      commentsOf(post.content_id).length > 20,
  )
const newestComment = () => comments.list[0]
const ownName = '岚小栖'
/** Finds a button by its whole text: other buttons may contain the text, too. */
const findButton = (container: ParentNode, text: string) =>
  [...container.querySelectorAll('button')].find(button => button.textContent!.trim() === text)!
/** Confirms the selection in the popup with this title. */
const confirmPopup = (title: string) =>
  tap(
    [...document.querySelectorAll('.van-popup')]
      .find(popup => popup.querySelector('h2')?.textContent!.trim() === title)!
      .querySelector('footer button')!,
  )

/** The files that the phone's file picker returns. */
let pickedFiles: File[]
beforeEach(() => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (
    this: HTMLInputElement,
  ) {
    if (this.type !== 'file') return
    Object.defineProperty(this, 'files', { value: pickedFiles })
    this.onchange?.(new Event('change'))
  })
})
async function addTwoPictures() {
  pickedFiles = ['a.png', 'b.png'].map(name => new File(['picture'], name, { type: 'image/png' }))
  await tap('添加照片')
  await see('添加照片 2/9')
}

// ---- publishing ----

const createPage = `${area}/create`
const outdoors = { name: '户外', categoryId: 6 }
async function selectCategory({ name }: typeof outdoors) {
  await tap('社区分类')
  await tap(name)
  await confirmPopup('社区分类')
}
async function findPublishButton() {
  await see('社区分类')
  return findButton(document, '发布')
}

it('reports one missing field of a new post after the other: pictures, text and category', async () => {
  await openApp(createPage)
  const publishButton = await findPublishButton()
  await tap(publishButton)
  await see('请上传图片')

  await addTwoPictures()
  await tap(publishButton)
  await see('请输入分享内容')

  await type('分享您的体验', '海风很大')
  await tap(publishButton)
  await see('请选择社区分类')
})

it('publishes pictures with a text, a category, a topic and goods', async () => {
  const slowLiving = { name: '慢生活', topicId: 2 }
  const shirt = { name: '纯棉圆领短袖T恤', goodsId: 103 }
  await openApp(createPage)
  await addTwoPictures()
  await type('分享您的体验', '海风很大')
  await selectCategory(outdoors)

  // A selection that was closed without confirmation does not count.
  await tap('# 话题')
  await tap('下午茶')
  await tapByLabel('关闭')
  await tap('# 话题')
  await tap(slowLiving.name)
  await tap('确定(1/5)')

  await tap('关联宝贝')
  await tap(shirt.name)
  await confirmPopup('关联宝贝')

  await tap(await findPublishButton())
  await waitForPage(`${area}/index`)
  const [newPost] = community.posts
  expect(newPost).toMatchObject({
    content_type: picturePost,
    content_title: '',
    content: '海风很大',
    category_id: outdoors.categoryId,
    topic_ids: [slowLiving.topicId],
    treasure_ids: [shirt.goodsId],
    status: inReview,
  })
  expect(newPost.content_image.split(',')).toHaveLength(2)
})

/** Fills in a new post, and returns the button that publishes it. */
async function draftPost() {
  await openApp(createPage)
  await addTwoPictures()
  await type('分享您的体验', '海风很大')
  await selectCategory(outdoors)
  return findPublishButton()
}

it('publishes a refused post when the member tries again', async () => {
  const { length: postsBefore } = community.posts
  const publishButton = await draftPost()
  refuseOnce('sow_community/content', '内容含有广告')
  await tap(publishButton)
  await see('内容含有广告')
  const isBusy = () => publishButton.classList.contains('van-button--loading')
  await vi.waitUntil(() => !isBusy())
  expect(community.posts).toHaveLength(postsBefore)

  await tap(publishButton)
  await waitForPage(`${area}/index`)
  expect(community.posts).toHaveLength(postsBefore + 1)
})

it('publishes a post only once on a double tap', async () => {
  const { length: postsBefore } = community.posts
  const publishButton = await draftPost()
  await tap(publishButton)
  await tap(publishButton)
  await waitForPage(`${area}/index`)
  expect(community.posts).toHaveLength(postsBefore + 1)
})

/**
 * Delays the loading of a post's cover. The app loads the cover before it publishes the post, to
 * send the picture's width and height. Once the app requests the cover, the promise resolves with a
 * function that lets it load.
 */
function delayCover() {
  const decode = vi.spyOn(HTMLImageElement.prototype, 'decode')
  onTestFinished(() => decode.mockRestore())
  return new Promise<() => void>(resolve => {
    decode.mockImplementation(() => new Promise(loaded => resolve(loaded)))
  })
}

it('publishes no post if the member leaves the page while the cover is loading', async () => {
  const { length: postsBefore } = community.posts
  const publishButton = await draftPost()
  const coverRequested = delayCover()
  await tap(publishButton)
  const releaseCover = await coverRequested
  await openTab(memberTab)
  releaseCover()
  // Wait until the post would have been sent.
  await sleep(50)
  expect(community.posts).toHaveLength(postsBefore)
})

it('publishes a post after 10 seconds even if its cover has not loaded by then', async () => {
  const { length: postsBefore } = community.posts
  const publishButton = await draftPost()
  const coverRequested = delayCover()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  await tap(publishButton)
  await coverRequested
  vi.advanceTimersByTime(10_000)
  await waitForPage(`${area}/index`)
  expect(community.posts).toHaveLength(postsBefore + 1)
})

it('ignores a drag that starts in the gap between two pictures', async () => {
  await openApp(createPage)
  await addTwoPictures()
  const pictureGrid = document.querySelector('[aria-label=查看第1张]')!.closest('.flex')!
  // During a drag, the grid has other classes.
  const { className: classBefore } = pictureGrid
  pictureGrid.dispatchEvent(new PointerEvent('pointerdown'))
  // The simulated browser does not derive `pageX` from `clientX`.
  pictureGrid.dispatchEvent(Object.assign(new PointerEvent('pointermove'), { pageX: 50 }))
  await nextTick()
  expect(pictureGrid.className).toBe(classBefore)
})

const shownPictures = () =>
  [...document.querySelectorAll<HTMLImageElement>('[aria-label^=查看第] img')].map(({ src }) => src)
/** Distance between neighbouring pictures, in pixels. */
const tileDistance = 100

it('swaps two pictures by a drag, which a second finger neither moves nor ends', async () => {
  await openApp(createPage)
  await addTwoPictures()
  const [first, second] = shownPictures()
  const firstTile = document.querySelector<HTMLElement>('[aria-label=查看第1张]')!.parentElement!
  const [firstFinger, secondFinger] = [1, 2]
  function touch(type: string, pointerId: number, pageX: number) {
    const event = new PointerEvent(type, { pointerId, bubbles: true })
    firstTile.dispatchEvent(Object.assign(event, { pageX, pageY: 0 }))
  }

  touch('pointerdown', firstFinger, 0)
  touch('pointermove', firstFinger, tileDistance)

  // The second finger touches, moves and leaves the screen during the drag.
  touch('pointerdown', secondFinger, 0)
  touch('pointermove', secondFinger, 10)
  touch('pointerup', secondFinger, 10)
  expect(firstTile.style.transform).toBe(`translate(${tileDistance}px, 0px)`)
  expect(shownPictures()).toEqual([first, second])

  touch('pointerup', firstFinger, tileDistance)
  await nextTick()
  expect(firstTile.style.transform).toBe('')
  expect(shownPictures()).toEqual([second, first])
})

it('rejects a video larger than 50 MB', async () => {
  await openApp(createPage)
  const largestSize = 50 * 1024 * 1024
  pickedFiles = [Object.defineProperty(new File([], 'a.mp4'), 'size', { value: largestSize + 1 })]
  await tap('添加视频')
  await see('文件大小超50M，请重新选择~')
})

it('publishes no video without a cover', async () => {
  await openApp(`${createPage}?content_id=${findOwnPost(videoPost).content_id}`)
  await see('点击预览视频')
  await waitUntilGone('添加照片')
  const [_deleteVideo, deleteCover] = document.querySelectorAll('[aria-label=删除]')
  await tap(deleteCover)
  await see('添加封面')
  await tap('发布')
  await see('请上传视频封面')
})

/** Returns a post of the member that was taken down. Published posts cannot be edited. */
function findEditablePost() {
  const takenDown = -2
  const overrides = { topic_ids: [1, 2], treasure_ids: [101], status: takenDown }
  return Object.assign(findOwnPost(picturePost), overrides)
}
async function draftNewTitle(post: Post) {
  await openApp(detail(post))
  await see('您发布的内容已被强制下架')
  await tap('管理')
  await tap('编辑')
  await see('# 下午茶')
  await type('添加标题', '新的标题')
}

it('submits an edited post for another review, without losing any of its data', async () => {
  const post = findEditablePost()
  const postBefore = { ...post }
  await draftNewTitle(post)
  await tap('发布')
  await waitForPage(`${area}/index`)
  expect(post).toEqual({
    ...postBefore,
    content_title: '新的标题',
    status: inReview,
    refuse_reason: '',
    // The app measures the cover again, which the simulated browser cannot do.
    content_cover_width: '',
    content_cover_height: '',
  })
})

it('keeps an edited title when the member leaves the app for a moment', async () => {
  const post = findEditablePost()
  await draftNewTitle(post)
  returnToApp()
  await tap('发布')
  await waitForPage(`${area}/index`)
  expect(post.content_title).toBe('新的标题')
})

// ---- comments below a post ----

const countComments = (post: Post) => commentsOf(post.content_id).length
const openCommentField = () => tap(document.querySelectorAll('footer button')[0])
const commentField = () => document.querySelector<HTMLInputElement>('[placeholder=请输入关键字]')!
const ownComment = '颜色很正'
/** Opens a post and types `ownComment`, without sending it. */
async function draftComment(post: Post) {
  await openApp(detail(post))
  await see(`评论(${countComments(post)})`)
  await openCommentField()
  await type('请输入关键字', ownComment)
}

it('rejects an empty comment', async () => {
  const post = findOrdinaryPost()
  const commentsBefore = countComments(post)
  await openApp(detail(post))
  await see(`评论(${commentsBefore})`)
  await openCommentField()
  await tap('发送')
  await see('请输入评论内容')
  expect(countComments(post)).toBe(commentsBefore)
})

it('sends a comment only once on a double tap', async () => {
  const post = findOrdinaryPost()
  const commentsBefore = countComments(post)
  await draftComment(post)
  await tap('发送')
  await tap('发送')
  await see(ownName)
  await see(`评论(${commentsBefore + 1})`)
  expect(countComments(post)).toBe(commentsBefore + 1)
  expect(newestComment()).toMatchObject({
    comment_content: ownComment,
    parent_comment_id: 0,
    reply_member_id: 0,
    level: 0,
  })
})

/** Opens a post, comments on it, and opens the field for a reply to this comment. */
async function startReplyToOwnComment(post: Post) {
  await draftComment(post)
  await tap('发送')
  await see(ownName)
  await tap(ownComment)
}
const replyPlaceholder = `回复：${ownName}`
/** Opens a post, comments on it, and adds the reply 很好喝 to this comment. */
async function replyToOwnComment(post: Post) {
  const commentsBefore = countComments(post)
  await startReplyToOwnComment(post)
  await type(replyPlaceholder, '很好喝')
  await tap('发送')
  await see(`评论(${commentsBefore + 2})`)
}
async function deleteOwnComment() {
  const comment = (await see(ownComment)).closest('article')!
  // The buttons of the comment come before those of its replies.
  const deleteCommentButton = findButton(comment, '删除')
  await tap(deleteCommentButton)
  await see('确定删除该评论吗')
  await tap('确定')
  await waitUntilGone(ownComment)
}

it('keeps a second reply that the member types while the first one is being sent', async () => {
  const post = findOrdinaryPost()
  await startReplyToOwnComment(post)
  const commentsBefore = countComments(post)
  await type(replyPlaceholder, '很好喝')
  const releaseReply = delayRequest('很好喝')
  await tap('发送')
  await type(replyPlaceholder, '下次再来')
  releaseReply()
  await see(`评论(${commentsBefore + 1})`)
  await see('评论成功')
  const replyField = document.querySelector<HTMLInputElement>(`[placeholder=${replyPlaceholder}]`)!
  expect(replyField.value).toBe('下次再来')
})

it('deletes a comment with its replies', async () => {
  const post = findOrdinaryPost()
  const commentsBefore = countComments(post)
  await replyToOwnComment(post)
  await deleteOwnComment()
  await see(`评论(${commentsBefore})`)
})

it('cancels a reply to a reply if the member deletes the comment to which both belong', async () => {
  await replyToOwnComment(findOrdinaryPost())
  const startReplyToReply = () => tap('很好喝')
  await startReplyToReply()
  expect(commentField()).toBeNull()
  await deleteOwnComment()
  // The reply is cancelled, so the field has the placeholder for a new comment again.
  await vi.waitFor(() => expect(commentField()).not.toBeNull())
})

it('ignores a second tap on the delete button of a reply until the reply has disappeared', async () => {
  const post = findOrdinaryPost()
  await replyToOwnComment(post)
  const deleteReplyButton = findButton(document.querySelector('article article')!, '删除')
  await tap(deleteReplyButton)
  const releaseComments = delayRequest('sow_community/comment?')
  await tap('确定')

  // The server has deleted the reply, but the app still displays it until the comments reload.
  await vi.waitFor(() => expect(newestComment().comment_content).toBe(ownComment))
  await sleep(50)
  await tap(deleteReplyButton)
  expect(document.body.textContent).not.toContain('确定删除')

  releaseComments()
  await waitUntilGone('很好喝')
})

it('counts a comment that was sent while the post reloaded', async () => {
  const post = findOrdinaryPost()
  const commentsBefore = countComments(post)
  await draftComment(post)
  const releasePost = delayResponse(`/content/${post.content_id}?`)
  const releaseComment = delayResponse(ownComment)
  returnToApp()
  await tap('发送')

  // The reloaded post arrives first, without the new comment. The comment must still be counted.
  releasePost()
  await sleep(100)
  releaseComment()
  await see(`评论(${commentsBefore + 1})`)
})

it('removes a comment from the screen even if it was already deleted on another phone', async () => {
  const post = findOrdinaryPost()
  const commentsBefore = countComments(post)
  await draftComment(post)
  await tap('发送')
  await see(`评论(${commentsBefore + 1})`)

  const deleteOnOtherPhone = () => comments.list.shift()
  deleteOnOtherPhone()
  await tap('删除')
  await tap('确定')
  await see('评论不存在')
  await waitUntilGone(ownName)
  await see(`评论(${commentsBefore})`)
})

/** Sends `ownComment`. The server stores it, but the response is lost. */
async function sendCommentWithoutResponse(post: Post) {
  await draftComment(post)
  loseResponseOnce('/comment')
  await tap('发送')
  await see('结果尚未确认')
}
/**
 * Removes the comment that was sent last from the server, as if not only the response but also the
 * request had been lost.
 */
const discardNewComment = () => comments.list.shift()
/** Turns an older comment on the post into one of the demo member with the text `ownComment`. */
function addOlderCommentWithSameText(post: Post, { position = 0 } = {}) {
  const threads = commentsOf(post.content_id).filter(({ parent_comment_id }) => !parent_comment_id)
  Object.assign(threads[position], { member_id: demoMemberId, comment_content: ownComment })
}
/** Checks that the text is still in the field, and that sending it again causes a warning. */
async function expectUnconfirmedComment() {
  await openCommentField()
  await tap('发送')
  await see('仍要提交')
  expect(commentField().value).toBe(ownComment)
}

it('looks up a comment that got no response, scrolls to it and clears the field', async () => {
  await sendCommentWithoutResponse(findOrdinaryPost())
  const scrollIntoView = vi.spyOn(Element.prototype, 'scrollIntoView').mockClear()
  await tap('去查看')
  await see(ownComment)
  await openCommentField()
  await vi.waitFor(() => expect(commentField().value).toBe(''))
  expect(scrollIntoView).toHaveBeenCalledTimes(1)
})

it("does not mistake another member's comment with the same text for the unconfirmed one", async () => {
  const post = findOrdinaryPost()
  await sendCommentWithoutResponse(post)
  // Simulate that the member's comment was not stored, but that the author of the post has written
  // one with the same text.
  newestComment().member_id = post.member_id
  const scrollIntoView = vi.spyOn(Element.prototype, 'scrollIntoView').mockClear()
  await tap('去查看')
  await see(ownComment)
  await openCommentField()
  await vi.waitFor(() => expect(commentField().value).toBe(ownComment))
  expect(scrollIntoView).not.toHaveBeenCalled()
})

it('does not mistake an older comment that was still loading for the unconfirmed one', async () => {
  const post = findOrdinaryPost()
  addOlderCommentWithSameText(post)
  const releaseOlderComments = delayRequest('sow_community/comment?')
  await sendCommentWithoutResponse(post)
  // Now the only comment with this text is the older one.
  discardNewComment()
  releaseOlderComments()
  await tap('去查看')
  await see(ownComment)
  await expectUnconfirmedComment()
})

it('does not mistake an older comment from the next page for the unconfirmed one', async () => {
  const post = findOrdinaryPost()
  const positionOnSecondPage = 15
  addOlderCommentWithSameText(post, { position: positionOnSecondPage })
  await draftComment(post)

  // The second page loads while the new comment is being sent.
  loseResponseOnce('/comment')
  const releaseComment = delayRequest(ownComment)
  await tap('发送')
  await scrollToEnd()
  await see(ownName)
  releaseComment()
  await see('结果尚未确认')

  // Now the only comment with this text is the older one.
  discardNewComment()
  await tap('去查看')
  await waitUntilGone('发送')
  await expectUnconfirmedComment()
})

/** Number of replies to the first comment on an ordinary post. One of them is always shown. */
const replyCount = 24
/** Opens a post, and returns the card of its first comment, which contains the shown replies. */
async function openThread(post: Post) {
  await openApp(detail(post))
  const thread = (await see('展开23条回复')).closest('article')!
  const waitForReplies = (count: number) =>
    vi.waitFor(() => expect(thread.querySelectorAll('article')).toHaveLength(count))
  await waitForReplies(1)
  return { thread, waitForReplies }
}

it('expands replies page by page without duplicates, and collapses them again', async () => {
  const repliesPerPage = 20
  const { thread, waitForReplies } = await openThread(findOrdinaryPost())
  await tap('展开23条回复')
  await waitForReplies(1 + repliesPerPage)
  await tap('展开更多')
  await waitForReplies(replyCount)
  await waitUntilGone('展开更多')
  await tap(findButton(thread, '收起'))
  await waitForReplies(1)
})

it('keeps replies expanded when the thread reloads because one of them was deleted elsewhere', async () => {
  const post = findOrdinaryPost()
  const { thread, waitForReplies } = await openThread(post)
  await tap('展开23条回复')
  await tap('展开更多')
  await waitForReplies(replyCount)

  const [_firstComment, ...replies] = commentsOf(post.content_id)
  const deletedReply = replies[replyCount - 1]
  comments.list.splice(comments.list.indexOf(deletedReply), 1)
  // The server refuses a like for the deleted reply, so the comments reload.
  const deletedReplyCard = [...thread.querySelectorAll('article')].at(-1)!
  await tap(deletedReplyCard.querySelector('[aria-label*=赞]')!)
  await see('评论不存在')
  await waitForReplies(replyCount - 1)
})

it.each([
  {
    rule: 'accepts no comments on a post that is in review',
    postChange: { status: inReview, member_id: demoMemberId },
    message: '内容在审核中',
    newComments: 0,
  },
  {
    rule: 'does not count a comment that has to be reviewed first',
    postChange: { is_moderated: true },
    message: '评论成功',
    newComments: 1,
  },
])('$rule', async ({ postChange, message, newComments }) => {
  const post = Object.assign(findOrdinaryPost(), postChange)
  const shownCount = countComments(post)
  const { length: storedBefore } = comments.list
  await draftComment(post)
  await tap('发送')
  await see(message)
  await see(`评论(${shownCount})`)
  expect(comments.list).toHaveLength(storedBefore + newComments)
})

// ---- comments above videos ----

/** Mounts one of the comment views on a page of the app. */
async function mountComments(
  name: 'evaluate-popup' | 'comment-scrollview',
  props: Record<string, unknown>,
) {
  await openApp(`${area}/scan_result`)
  await see('扫码结果')
  const { topPage } = await import('@/platform/pages')
  const { pageKey } = await import('@/platform/page')
  const { default: component }: { default: Component } = await import(
    `../src/addon/sow_community/components/comments/${name}.vue`
  )
  return createApp(component, props)
    .provide(pageKey, topPage()!)
    .mount(document.querySelector('#app')!.appendChild(document.createElement('div'))) as any
}

/** Loads a post. Returns it with its first comment, and a reply to this comment. */
async function loadThread({ replyLevel }: { replyLevel: number }) {
  const { content_id } = findOrdinaryPost()
  const [comment, reply] = comments.list.filter(other => other.content_id === content_id)
  reply.level = replyLevel
  const { getContentDetail } = await import('@/addon/sow_community/api')
  const loadedPost = (await getContentDetail(content_id)).data as any
  return { loadedPost, comment, reply }
}
/** Replies to a comment, and returns the IDs that the server has received. */
async function replyTo({ comment_content, content_id }: (typeof comments.list)[number]) {
  await tap(comment_content)
  await type('回复', '同感')
  await tap('发送')
  await vi.waitFor(() =>
    expect(newestComment()).toMatchObject({ content_id, comment_content: '同感' }),
  )
  const { parent_comment_id, reply_member_id, level } = newestComment()
  comments.list.shift()
  return { parent_comment_id, reply_member_id, level }
}

/** Opens the comment sheet of a post. `onConfirm` receives the new number of comments. */
async function openSheet({ replyLevel = 1, onConfirm = vi.fn() } = {}) {
  const sheet = await mountComments('evaluate-popup', { onConfirm })
  const thread = await loadThread({ replyLevel })
  sheet.open(thread.loadedPost)
  await see(`${thread.loadedPost.comment_num}条评论`)
  return thread
}

it('comment sheet: reports the new number of comments after a reply', async () => {
  const onConfirm = vi.fn()
  const { loadedPost, comment } = await openSheet({ onConfirm })
  await replyTo(comment)
  expect(onConfirm).toHaveBeenLastCalledWith({
    count: loadedPost.comment_num + 1,
    content_id: loadedPost.content_id,
  })
})

it('comment sheet: sends the recipient and the level only with a reply to a reply', async () => {
  const replyLevel = 3
  const { comment, reply } = await openSheet({ replyLevel })
  expect(await replyTo(comment)).toEqual({
    parent_comment_id: comment.comment_id,
    reply_member_id: 0,
    level: 0,
  })
  expect(await replyTo(reply)).toEqual({
    parent_comment_id: comment.comment_id,
    reply_member_id: reply.member_id,
    level: replyLevel,
  })
})

it('comment panel: sends the recipient with every reply, and always level 1 with a reply to a reply', async () => {
  // The post can only be loaded while an app is running.
  await openApp(`${area}/scan_result`)
  // The comment sheet would send this stored level. The comment panel must send 1 instead.
  const replyLevel = 3
  const { loadedPost, comment, reply } = await loadThread({ replyLevel })
  await mountComments('comment-scrollview', { post: loadedPost })
  expect(await replyTo(reply)).toEqual({
    parent_comment_id: comment.comment_id,
    reply_member_id: reply.member_id,
    level: 1,
  })
  expect(await replyTo(comment)).toEqual({
    parent_comment_id: comment.comment_id,
    reply_member_id: comment.member_id,
    level: 0,
  })
})

/** Opens the comment panel of a post, and types a reply to its first comment. */
async function draftReplyInPanel() {
  const { content_id } = findOrdinaryPost()
  const post = { content_id, community_comments_status: 1, comment_num: 30 }
  await mountComments('comment-scrollview', { post })
  await tap(comments.list.find(comment => comment.content_id === content_id)!.comment_content)
  await type('回复', '同感')
  return post
}

it('comment panel: keeps the text of a reply that the server refuses without a message', async () => {
  await draftReplyInPanel()
  refuseOnce('/comment', '')
  const releaseReply = delayRequest('同感')
  await tap('发送')
  await see('正在发送...')
  releaseReply()
  await see('评论失败')
  await waitUntilGone('正在发送...')
  await see('同感')
})

it('comment panel: updates the number of comments of the post after a reply and its deletion', async () => {
  const post = await draftReplyInPanel()
  const { comment_num: commentsBefore } = post
  await tap('发送')
  await see('评论成功')
  expect(post.comment_num).toBe(commentsBefore + 1)
  await tap('删除')
  await tap('确定')
  await vi.waitFor(() => expect(post.comment_num).toBe(commentsBefore))
})

// ---- sharing and selling ----

const ownCode = 'LX1001'
/** Matches a shared link to a post with the demo member's invitation code. */
const linkWithOwnCode = new RegExp(`image/detail\\?content_id=\\d+&inviteCode=${ownCode}$`)
/** Timeout that allows for compiling a page that no earlier test has opened. */
const pageLoadTimeout = 12_000

it('counts a share when the member opens the share sheet of a post', async () => {
  const post = findOrdinaryPost()
  const { shares: sharesBefore } = post
  await openApp(detail(post))
  await tap('转发')
  await see('分享到朋友圈')
  expect(post.shares).toBe(sharesBefore + 1)
})

it('counts no share if the member leaves the post before the share sheet has opened', async () => {
  const post = findOrdinaryPost()
  const { shares: sharesBefore } = post
  await openApp(detail(post))
  await see('转发')
  const releaseProfile = delayRequest('personal_info')
  await tap('转发')
  await openTab(memberTab)
  releaseProfile()
  // Wait until the share would have been counted.
  await sleep(50)
  expect(post.shares).toBe(sharesBefore)
})

it("copies a link with the sharing member's invitation code, even after a failed attempt", async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockClear().mockResolvedValue()
  await openApp(detail(findOrdinaryPost()))
  await tap('转发')
  writeText.mockRejectedValueOnce(new Error('Write permission denied.'))
  await tap('复制链接')
  await see('复制失败')
  await tap('复制链接')
  await vi.waitFor(() => expect(writeText).toHaveBeenCalledTimes(2))
  expect(writeText.mock.lastCall![0]).toMatch(linkWithOwnCode)
})

it('asks members who have not bound an invitation code to bind one before they share a post', async () => {
  demoMember().bind_code = ''
  await openApp(detail(findOrdinaryPost()))
  await tap('转发')
  await tap('立即绑定')
  await waitForPage('/addon/shop/pages/member/index')
  await see('绑定邀请码')
})

it.each([
  {
    place: "another member's link",
    getPath: () => `${detail(findOrdinaryPost())}&inviteCode=LX2002`,
    findShareButton: () => see('转发'),
  },
  {
    place: 'the follow feed',
    getPath: () => `${area}/index?is_follow=1`,
    findShareButton: () =>
      vi.waitUntil(() => document.querySelector('article [aria-label^=分享]'), pageLoadTimeout),
  },
])(
  "shares a post from $place to Moments with its title and the sharing member's invitation code",
  async ({ getPath, findShareButton }) => {
    // Keep only posts with pictures, because shared videos have other links.
    community.posts = community.posts.filter(post => post.content_type === picturePost)
    await openApp(getPath())
    const share = vi.spyOn(await import('@/platform/wechat'), 'wechatShare').mockResolvedValue()
    await tap(await findShareButton())
    await tap('分享到朋友圈')
    await vi.waitFor(() => expect(share).toHaveBeenCalled())
    const [sharedContent] = share.mock.lastCall!
    expect(sharedContent.href).toMatch(linkWithOwnCode)
    expect(community.posts.map(post => post.content_title)).toContain(sharedContent.title)
  },
)

it('shares a post without the invitation code if the code does not load within 10 seconds', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockClear().mockResolvedValue()
  await openApp(detail(findOrdinaryPost()))
  const share = vi.spyOn(await import('@/platform/wechat'), 'wechatShare').mockResolvedValue()
  await see('转发')
  delayRequest('invite_code_info')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())

  await tap('转发')
  await tap('复制链接')
  vi.advanceTimersByTime(10_000)
  await vi.waitFor(() => expect(writeText).toHaveBeenCalled())
  expect(writeText.mock.lastCall![0]).toMatch(/image\/detail\?content_id=\d+$/)

  await tap('转发')
  await tap('分享到朋友圈')
  vi.advanceTimersByTime(10_000)
  await vi.waitFor(() => expect(share).toHaveBeenCalled())
  expect(share.mock.lastCall![0].href).not.toContain(ownCode)
})

it('asks a visitor who opens a shared link to sign in, but not a member', async () => {
  const sharedLink = `${detail(findOrdinaryPost())}&inviteCode=LX1000`
  await openApp(sharedLink, { signedIn: false })
  await see('授权登录')

  await openApp(sharedLink)
  await see('评论(')
  // Wait until the dialog would have opened: one second after the page.
  await sleep(1100)
  await waitUntilGone('授权登录')
})

it('shows no commission for goods that pay none', async () => {
  await openApp(`${area}/sell_goods`)
  await see('佣金￥')
  expect(document.body.textContent).not.toContain('佣金￥0.00')
})

it("adds goods to the member's promotion list, and removes them again", async () => {
  await openApp(`${area}/sell_goods`)
  await see('人已种草')
  const firstAddButton = await vi.waitFor(
    () => document.querySelector('article button') ?? Promise.reject(),
  )
  await tap(firstAddButton)
  await see('带货收藏成功')
  const firstGoodsId = 101
  expect(community.collected).toEqual([{ member_id: demoMemberId, goods_id: firstGoodsId }])
  await tap('已收藏')
  await see('取消收藏')
  expect(community.collected).toEqual([])
})
