import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick, type Component } from 'vue'
import { comments, commentsOf } from '../sandbox/state/comments'
import { community, type Post } from '../sandbox/state/community'
import { accounts } from '../sandbox/state/members'
import {
  loseResponseOnce,
  waitForPage,
  openApp,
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
} from './app'

const area = '/addon/sow_community/pages'
const detail = (post: Post) => `${area}/image/detail?content_id=${post.content_id}`
const findPost = (test: (post: Post) => unknown) => community.posts.find(test)!
/** Another member's picture post with comments and linked goods. */
const ordinary = () =>
  findPost(
    post =>
      post.content_type === 1 &&
      !post.status &&
      post.member_id !== 1001 &&
      !post.is_closed &&
      post.treasure_ids.length &&
      commentsOf(post.content_id).length > 20,
  )
const last = () => comments.list[0]
/** Confirms the selection in the popup with this title. */
const choose = (title: string) =>
  tap(
    [...document.querySelectorAll('.van-popup')]
      .find(one => one.querySelector('h2')?.textContent === title)!
      .querySelector('footer button')!,
  )

/** The files that the phone's file picker returns. */
let picked: File[]
beforeEach(() => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (
    this: HTMLInputElement,
  ) {
    if (this.type !== 'file') return
    Object.defineProperty(this, 'files', { value: picked })
    this.onchange?.(new Event('change'))
  })
})

// ---- publishing ----

it('publishes pictures with a topic, goods and a category, after reporting missing fields', async () => {
  await openApp(`${area}/create`)
  await see('社区分类')
  const button = [...document.querySelectorAll('footer button')].find(
    one => one.textContent === '发布',
  )!
  const publish = () => tap(button)
  await publish()
  await see('请上传图片')
  picked = ['a.png', 'b.png'].map(name => new File(['picture'], name, { type: 'image/png' }))
  await tap('添加照片')
  await see('添加照片 2/9')
  await publish()
  await see('请输入分享内容')
  await type('分享您的体验', '海风很大')
  await publish()
  await see('请选择社区分类')
  await tap('社区分类')
  await tap('户外')
  await choose('社区分类')
  await tap('# 话题')
  await tap('下午茶')
  await tapByLabel('关闭')
  await tap('# 话题')
  await tap('慢生活')
  await tap('确定(1/5)')
  await tap('关联宝贝')
  await tap('纯棉圆领短袖T恤')
  await choose('关联宝贝')
  const { length } = community.posts
  refuseOnce('sow_community/content', '内容含有广告')
  await publish()
  await see('内容含有广告')
  await vi.waitFor(() => expect(document.querySelector('footer .van-button--loading')).toBeNull())
  await publish()
  await publish()
  await waitForPage(`${area}/index`)
  expect(community.posts).toHaveLength(length + 1)
  expect(community.posts[0]).toMatchObject({
    content_type: 1,
    content_title: '',
    content: '海风很大',
    category_id: 6,
    topic_ids: [2],
    treasure_ids: [103],
    status: 1,
  })
  expect(community.posts[0].content_image.split(',')).toHaveLength(2)
})

it('ignores a drag that starts in the gap between two pictures', async () => {
  await openApp(`${area}/create`)
  picked = ['a.png', 'b.png'].map(name => new File(['picture'], name, { type: 'image/png' }))
  await tap('添加照片')
  await see('添加照片 2/9')
  const pictures = document.querySelector('[aria-label=查看第1张]')!.closest('.flex')!
  const before = pictures.className
  pictures.dispatchEvent(new PointerEvent('pointerdown'))
  // The simulated browser does not derive `pageX` from `clientX`.
  pictures.dispatchEvent(Object.assign(new PointerEvent('pointermove'), { pageX: 50 }))
  await nextTick()
  expect(pictures.className).toBe(before)
})

it('swaps two pictures by a drag, which a second finger neither moves nor ends', async () => {
  await openApp(`${area}/create`)
  picked = ['a.png', 'b.png'].map(name => new File(['picture'], name, { type: 'image/png' }))
  await tap('添加照片')
  await see('添加照片 2/9')
  const pictures = () =>
    [...document.querySelectorAll<HTMLImageElement>('[aria-label^=查看第] img')].map(
      ({ src }) => src,
    )
  const [first, second] = pictures()
  const tile = document.querySelector<HTMLElement>('[aria-label=查看第1张]')!.parentElement!
  /** Distance between neighbouring pictures, in pixels. */
  const tileDistance = 100
  function touch(type: string, pointerId: number, pageX: number) {
    const event = new PointerEvent(type, { pointerId, bubbles: true })
    tile.dispatchEvent(Object.assign(event, { pageX, pageY: 0 }))
  }
  touch('pointerdown', 1, 0)
  touch('pointermove', 1, tileDistance)
  touch('pointerdown', 2, 0)
  touch('pointermove', 2, 10)
  touch('pointerup', 2, 10)
  expect(tile.style.translate).toBe(`${tileDistance}px 0px`)
  expect(pictures()).toEqual([first, second])

  touch('pointerup', 1, tileDistance)
  await nextTick()
  expect(tile.style.translate).toBe('')
  expect(pictures()).toEqual([second, first])
})

it('rejects a video larger than 50 MB or without a cover', async () => {
  await openApp(`${area}/create`)
  picked = [Object.defineProperty(new File([], 'a.mp4'), 'size', { value: 52428801 })]
  await tap('添加视频')
  await see('文件大小超50M，请重新选择~')
  const video = findPost(one => one.member_id === 1001 && one.content_type === 2)
  await openApp(`${area}/create?content_id=${video.content_id}`)
  await see('点击预览视频')
  await waitUntilGone('添加照片')
  await tap([...document.querySelectorAll('[aria-label=删除]')].at(-1)!)
  await see('添加封面')
  await tap('发布')
  await see('请上传视频封面')
})

it('edits a post without losing any of its data, even if the app goes to the background', async () => {
  const post = findPost(one => one.member_id === 1001 && one.content_type === 1)
  Object.assign(post, { topic_ids: [1, 2], treasure_ids: [101], status: -2 })
  const before = { ...post }
  await openApp(detail(post))
  await see('您发布的内容已被强制下架')
  await tap('管理')
  await tap('编辑')
  await see('# 下午茶')
  await type('添加标题', '新的标题')
  // The app goes to the background and returns.
  returnToApp()
  await tap('发布')
  await waitForPage(`${area}/index`)
  expect(post).toEqual({
    ...before,
    content_title: '新的标题',
    status: 1,
    refuse_reason: '',
    content_cover_width: '',
    content_cover_height: '',
  })
})

// ---- comments below a post ----

/** Opens a post and types the comment 好看. Returns the post's number of comments. */
async function writeBelow(post: Post) {
  const { length } = commentsOf(post.content_id)
  await openApp(detail(post))
  await see(`评论(${length})`)
  await tap(document.querySelectorAll('footer button')[0])
  await type('请输入关键字', '好看')
  return length
}

it("sends a comment once, replies to others, and deletes the member's own", async () => {
  const post = ordinary()
  const { length } = commentsOf(post.content_id)
  await openApp(detail(post))
  await see(`评论(${length})`)
  await tap(document.querySelectorAll('footer button')[0])
  await tap('发送')
  await see('请输入评论内容')
  await type('请输入关键字', '已经下单了')
  await tap('发送')
  await tap('发送')
  await see('岚小栖')
  await see(`评论(${length + 1})`)
  expect(last()).toMatchObject({
    comment_content: '已经下单了',
    parent_comment_id: 0,
    reply_member_id: 0,
    level: 0,
  })

  await tap('已经下单了')
  await type('回复：岚小栖', '很好喝')
  const release = delayRequest('很好喝')
  await tap('发送')
  await type('回复：岚小栖', '下次再来')
  release()
  await see(`评论(${length + 2})`)
  await see('评论成功')
  expect(document.querySelector<HTMLInputElement>('[placeholder=回复：岚小栖]')!.value).toBe(
    '下次再来',
  )
  await tap('很好喝')
  await tap(
    document
      .querySelector('article article')!
      .previousElementSibling!.querySelector('button:nth-of-type(2)')!,
  )
  await see('确定删除该评论吗')
  await tap('确定')
  await waitUntilGone('已经下单了')
  await see(`评论(${length})`)
  // The comment being replied to was deleted, so the field must no longer be a reply field.
  await type('请输入关键字', '')
})

it('counts a comment that was sent while the post reloaded, and removes one that was deleted elsewhere', async () => {
  const post = ordinary()
  const length = await writeBelow(post)
  const answerPost = delayResponse(`/content/${post.content_id}?`)
  const answerComment = delayResponse('好看')
  returnToApp()
  await tap('发送')
  answerPost()
  await sleep(100)
  answerComment()
  await see(`评论(${length + 1})`)
  comments.list.shift()
  await tap('删除')
  await tap('确定')
  await see('评论不存在')
  await waitUntilGone('岚小栖')
  await see(`评论(${length})`)
})

it.each([
  ['was stored anyway', true],
  ['was not stored', false],
])(
  'looks up a comment that got no response: shows it if it %s, otherwise keeps its text',
  async (_, hasCome) => {
    const post = ordinary()
    await writeBelow(post)
    loseResponseOnce('/comment')
    await tap('发送')
    await see('结果尚未确认')
    // Another member has written the same text.
    if (!hasCome) last().member_id = post.member_id
    const shown = vi.spyOn(Element.prototype, 'scrollIntoView').mockClear()
    await tap('去查看')
    await see('好看')
    await tap(document.querySelectorAll('footer button')[0])
    await vi.waitFor(() =>
      expect(document.querySelector<HTMLInputElement>('[placeholder=请输入关键字]')!.value).toBe(
        hasCome ? '' : '好看',
      ),
    )
    expect(shown).toHaveBeenCalledTimes(Number(hasCome))
  },
)

it('keeps the text of a comment that got no response if an older one with the same text was still loading', async () => {
  const post = ordinary()
  Object.assign(commentsOf(post.content_id)[0], { member_id: 1001, comment_content: '好看' })
  const releaseList = delayRequest('sow_community/comment?')
  await writeBelow(post)
  loseResponseOnce('/comment')
  await tap('发送')
  await see('结果尚未确认')
  // Remove the new comment, as if the server had not stored it.
  comments.list.shift()
  releaseList()
  await tap('去查看')
  await see('好看')
  await tap(document.querySelectorAll('footer button')[0])
  await tap('发送')
  await see('仍要提交')
  expect(document.querySelector<HTMLInputElement>('[placeholder=请输入关键字]')!.value).toBe('好看')
})

it('does not mistake an older comment, loaded during the request, for the new comment that got no response', async () => {
  const post = ordinary()
  const older = commentsOf(post.content_id).filter(comment => !comment.parent_comment_id)[15]
  Object.assign(older, { member_id: 1001, comment_content: '好看' })
  await writeBelow(post)
  loseResponseOnce('/comment')
  const releaseComment = delayRequest('好看')
  await tap('发送')
  await scrollToEnd()
  await see('岚小栖')
  releaseComment()
  await see('结果尚未确认')
  // Remove the new comment, as if the server had not stored it.
  comments.list.shift()
  await tap('去查看')
  await waitUntilGone('发送')
  await tap(document.querySelectorAll('footer button')[0])
  await tap('发送')
  await see('仍要提交')
})

it('expands replies page by page without duplicates, keeps them during a reload, and collapses them again', async () => {
  const post = ordinary()
  await openApp(detail(post))
  const thread = (await see('展开23条回复')).closest('article')!
  const answers = () => thread.querySelectorAll('article').length
  await tap('展开23条回复')
  await vi.waitFor(() => expect(answers()).toBe(21))
  await tap('展开更多')
  await vi.waitFor(() => expect(answers()).toBe(24))
  await waitUntilGone('展开更多')
  // Another phone has deleted the last reply: keep the others expanded.
  comments.list.splice(comments.list.indexOf(commentsOf(post.content_id)[24]), 1)
  await tap([...thread.querySelectorAll('article')].at(-1)!.querySelector('[aria-label*=赞]')!)
  await see('评论不存在')
  await vi.waitFor(() => expect(answers()).toBe(23))
  await tap([...thread.querySelectorAll('button')].find(one => one.textContent === '收起')!)
  await vi.waitFor(() => expect(answers()).toBe(1))
})

it.each([
  [
    'accepts no comments on a post that is in review',
    { status: 1, member_id: 1001 },
    '内容在审核中',
    0,
  ],
  ['does not count a comment that has to be reviewed first', { is_moderated: true }, '评论成功', 1],
])('%s', async (_, change, said, more) => {
  const post = Object.assign(ordinary(), change)
  const all = comments.list.length
  const length = await writeBelow(post)
  await tap('发送')
  await see(said)
  await see(`评论(${length})`)
  expect(comments.list).toHaveLength(all + more)
})

// ---- comments above videos ----

/** Mounts a component on a page of the app. */
async function place(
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

it('sends the ids of the comment and the member replied to, in the form that each comment view uses', async () => {
  const post = ordinary()
  const [first, reply] = comments.list.filter(one => one.content_id === post.content_id)
  const answer = async (text: string, hint: string) => {
    await tap(text)
    await type(hint, '同感')
    await tap('发送')
    await vi.waitFor(() =>
      expect(last()).toMatchObject({ content_id: post.content_id, comment_content: '同感' }),
    )
    const { parent_comment_id, reply_member_id, level } = last()
    comments.list.shift()
    return [parent_comment_id, reply_member_id, level]
  }
  reply.level = 3
  const heard = vi.fn()
  const sheet = await place('evaluate-popup', { onConfirm: heard })
  const { getContentDetail } = await import('@/addon/sow_community/api')
  const shown = (await getContentDetail(post.content_id)).data as any
  sheet.open(shown)
  await see(`${shown.comment_num}条评论`)
  expect(await answer(first.comment_content, '回复')).toEqual([first.comment_id, 0, 0])
  expect(heard).toHaveBeenLastCalledWith({
    count: shown.comment_num + 1,
    content_id: post.content_id,
  })
  expect(await answer(reply.comment_content, '回复')).toEqual([
    first.comment_id,
    reply.member_id,
    3,
  ])

  await place('comment-scrollview', { post: shown })
  expect(await answer(reply.comment_content, '回复')).toEqual([
    first.comment_id,
    reply.member_id,
    1,
  ])
  expect(await answer(first.comment_content, '回复')).toEqual([
    first.comment_id,
    first.member_id,
    0,
  ])
})

it('blocks the comment panel during a request, keeps the text after a refusal without a message, and updates the count', async () => {
  const { content_id } = ordinary()
  const post = { content_id, community_comments_status: 1, comment_num: 30 }
  await place('comment-scrollview', { post })
  await tap(comments.list.find(one => one.content_id === content_id)!.comment_content)
  await type('回复', '同感')
  const answer = fetch
  let refuse = () => {}
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    url.endsWith('/comment')
      ? new Promise(resolve => (refuse = () => resolve(Response.json({ code: 0, msg: '' }))))
      : answer(url, init),
  )
  await tap('发送')
  await see('正在发送...')
  refuse()
  await see('评论失败')
  await waitUntilGone('正在发送...')
  await see('同感')
  vi.stubGlobal('fetch', answer)
  await tap('发送')
  await see('评论成功')
  expect(post.comment_num).toBe(31)
  await tap('删除')
  await tap('确定')
  await vi.waitFor(() => expect(post.comment_num).toBe(30))
})

// ---- sharing and selling ----

it('lets members with a bound invitation code share, and asks the others to bind one', async () => {
  const post = ordinary()
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const { shares } = post
  await openApp(detail(post))
  await tap('转发')
  await see('分享到朋友圈')
  expect(post.shares).toBe(shares + 1)
  writeText.mockRejectedValueOnce(new Error('Write permission denied.'))
  await tap('复制链接')
  await see('复制失败')
  await tap('复制链接')
  await vi.waitFor(() =>
    expect(writeText).toHaveBeenCalledWith(
      expect.stringMatching(/image\/detail\?content_id=\d+&inviteCode=LX1001$/),
    ),
  )
  accounts.members[0].bind_code = ''
  await openApp(detail(post))
  await tap('转发')
  await tap('立即绑定')
  await waitForPage('/addon/shop/pages/member/index')
  await see('绑定邀请码')
})

it.each([
  [
    "its own page, opened by another member's link",
    () => `${detail(ordinary())}&inviteCode=LX2002`,
    () => see('转发'),
  ],
  [
    'the follow feed',
    () => '/addon/sow_community/pages/index?is_follow=1',
    () =>
      vi.waitFor(
        () => document.querySelector('article [aria-label^=分享]') ?? Promise.reject('no post'),
        12000,
      ),
  ],
])(
  "shares a post to Moments with the sharing member's invitation code: %s",
  async (_, address, button) => {
    community.posts = community.posts.filter(post => post.content_type === 1)
    await openApp(address())
    const share = vi.spyOn(await import('@/platform/wechat'), 'wechatShare').mockResolvedValue()
    await tap(await button())
    await tap('分享到朋友圈')
    await vi.waitFor(() =>
      expect(share.mock.lastCall?.[0].href).toMatch(
        /image\/detail\?content_id=\d+&inviteCode=LX1001$/,
      ),
    )
    expect(share.mock.lastCall![0].title).not.toBe('分享')
  },
)

it('shares a post without the invitation code if that does not load', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await openApp(detail(ordinary()))
  const share = vi.spyOn(await import('@/platform/wechat'), 'wechatShare').mockResolvedValue()
  await see('转发')
  delayRequest('invite_code_info')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  for (const [way, outcome] of [
    ['复制链接', writeText],
    ['分享到朋友圈', share],
  ] as const) {
    await tap('转发')
    await tap(way)
    vi.advanceTimersByTime(10_000)
    await vi.waitFor(() => expect(outcome).toHaveBeenCalled())
  }
  expect(writeText.mock.lastCall![0]).toMatch(/image\/detail\?content_id=\d+$/)
})

it('asks only visitors who opened a shared link to sign in', async () => {
  const link = `${detail(ordinary())}&inviteCode=LX1000`
  await openApp(link, { signedIn: false })
  await see('授权登录')
  await openApp(link)
  await see('评论(')
  await sleep(1100)
  await waitUntilGone('授权登录')
})

it("adds goods to the member's promotion list, and removes them again", async () => {
  await openApp(`${area}/sell_goods`)
  await see('人已种草')
  await tap(await vi.waitFor(() => document.querySelector('article button') ?? Promise.reject()))
  await see('带货收藏成功')
  expect(community.collected).toEqual([{ member_id: 1001, goods_id: 101 }])
  await tap('已收藏')
  await see('取消收藏')
  expect(community.collected).toEqual([])
})
