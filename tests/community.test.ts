import { expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { authorOf, community, isFollowed, likesOf } from '../sandbox/state/community'
import { accounts } from '../sandbox/state/members'
import {
  goBack,
  waitForPage,
  openApp,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  signInByHand,
  tap,
  type,
  getLocalItem,
} from './app'

const home = '/addon/sow_community/pages/index'
const post = (place: number) => community.posts[place]
/** Waits for an element inside the card or list item that contains this text. */
const within = (text: string, selector: string) =>
  vi.waitFor(
    () =>
      [...document.querySelectorAll('article, li')]
        .find(card => card.textContent!.includes(text))
        ?.querySelector(selector) ?? Promise.reject(new Error(`${selector} of ${text}`)),
  )

it('shows the posts of a category, and reverts a like that is refused', async () => {
  await openApp(home)
  await see(post(0).content_title)
  await scrollToEnd()
  await see(post(12).content_title)
  await tap('萌宠')
  await see('猫咪为什么总推杯子')
  await waitUntilGone(post(0).content_title)

  const { content_id, content_title } = community.posts.find(one =>
    one.content_title.startsWith('猫咪为什么'),
  )!
  const likes = likesOf(content_id).length
  const heart = await within(content_title, '[aria-pressed]')
  const wasLiked = heart.getAttribute('aria-pressed') === 'true'
  const now = likes + (wasLiked ? -1 : 1)
  await tap(heart)
  expect(heart.textContent).toBe(String(now))
  await vi.waitFor(() => expect(likesOf(content_id)).toHaveLength(now))
  refuseOnce('content/like', '操作太频繁')
  await tap(heart)
  await see('操作太频繁')
  await vi.waitFor(() => expect(heart.textContent).toBe(String(now)))
})

it('opens a tapped video at once, and appends further videos when they have loaded', async () => {
  const videos = community.posts.filter(one => one.content_type === 2 && one.status === 0)
  await openApp(home)
  await see(videos[1].content_title)
  const server = fetch
  let answer!: () => void
  const answered = new Promise<void>(done => (answer = done))
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (url.includes('start_id')) await answered
    return server(url, init)
  })
  await tap(videos[1].content_title)
  await waitForPage(
    `/addon/sow_community/pages/video/infoVideo?option=0&content_id=${videos[1].content_id}`,
  )
  await see(videos[1].content_title)
  await waitUntilGone(videos[2].content_title)
  answer()
  await see(videos[2].content_title)
})

it('reloads only the visible feed on a pull-down', async () => {
  await openApp(`${home}?is_follow=1`)
  await scrollToEnd()
  await see('为你推荐')
  await tap('发现')
  await see(post(0).content_title)
  const call = vi.spyOn(globalThis, 'fetch')
  const { startPullDownRefresh } = await import('@/platform/pages')
  await startPullDownRefresh()
  const asked = call.mock.calls
    .map(([url]) => /is_follow=\d/.exec(String(url))?.[0])
    .filter(Boolean)
  expect(asked).toEqual(['is_follow=0'])
})

it('shortens a long post without splitting an emoji', async () => {
  community.posts.find(one => isFollowed(1001, one.member_id) && !one.status)!.content =
    `${'海'.repeat(38)}🌊${'风'.repeat(9)}`
  await openApp(`${home}?is_follow=1`)
  await see(`${'海'.repeat(38)}...`)
})

it('follows a recommended member, and reverts that if the server refuses', async () => {
  const target = 2002
  community.follows = community.follows.filter(one => one.follow_member_id !== target)
  await openApp(`${home}?is_follow=1`)
  await scrollToEnd()
  await see('为你推荐')
  const button = async () =>
    [...document.querySelectorAll('article')]
      .find(card => /阿远内容/.test(card.textContent!))!
      .querySelector('[aria-pressed]')!
  refuseOnce('sow_community/follow', '关注人数已达上限')
  await tap(await button())
  await see('关注人数已达上限')
  await vi.waitFor(async () => expect((await button()).textContent).toBe('关注'))
  await tap(await button())
  await see('关注成功')
  expect((await button()).textContent).toBe('已关注')
  expect(isFollowed(1001, target)).toBe(true)
})

it('shows the posts of newly followed members when the feed is opened again, and reloads it only once', async () => {
  community.follows = []
  await openApp(`${home}?is_follow=1`)
  await see('为你推荐')
  await waitUntilGone('我是有底线的')
  const call = vi.spyOn(globalThis, 'fetch')
  const starts = () => call.mock.calls.filter(([url]) => /is_follow=1/.test(String(url))).length
  const followed = [2002, 2003]
  for (const id of followed) {
    const { nickname } = authorOf(id)!
    await tap(await within(`${nickname}内容`, '[aria-pressed]'))
    await vi.waitFor(() => expect(isFollowed(1001, id)).toBe(true))
    await see('关注成功')
  }
  expect(starts()).toBe(0)
  for (const _ of ['next', 'later']) {
    await tap('发现')
    await see('全部')
    await tap('关注')
    for (const id of followed)
      await see(community.posts.find(one => one.member_id === id && !one.status)!.content_title)
  }
  expect(starts()).toBe(1)
})

it('closes the side menu if it was opened as a page', async () => {
  await openApp('/addon/sow_community/components/side-menu/side-menu')
  await see('创作发布')
  await goBack()
  await waitForPage(home)
})

it('leads a visitor to the sign-in and back to the community', async () => {
  await openApp(home, { signedIn: false })
  await tap(await within(post(0).content_title, '[aria-pressed]'))
  await waitForPage('/app/pages/auth/verification')
  expect(getLocalItem('loginBack').url).toBe(home)
  const liked = community.posts.find(({ content_id }) =>
    likesOf(content_id).some(({ member_id }) => member_id === 1001),
  )!
  await signInByHand()
  await waitForPage(home)
  await vi.waitFor(async () =>
    expect((await within(liked.content_title, '[aria-pressed]')).getAttribute('aria-pressed')).toBe(
      'true',
    ),
  )

  localStorage.clear()
  await openApp(home, { signedIn: false })
  await see(post(0).content_title)
  await tap(document.querySelector('[aria-label=菜单]')!)
  await tap('创作发布')
  await waitForPage('/app/pages/auth/verification')
  expect(getLocalItem('loginBack').url).toBe(home)
})

it("shows the review status of a member's own posts, and deletes them", async () => {
  await openApp('/addon/sow_community/pages/member?member_id=1001')
  for (const text of ['编辑资料', '审核中...', '审核拒绝', '图片不清晰，请重新上传', '强制下架...'])
    await see(text)
  const hidden = community.posts.find(
    one => one.member_id === 1001 && one.status && one.content_type === 2,
  )!
  await tap(hidden.content_title)
  await waitForPage(`/addon/sow_community/pages/video/detail?content_id=${hidden.content_id}`)
  await goBack()
  const { content_id, content_title } = community.posts.find(
    one => one.member_id === 1001 && one.status === 1,
  )!
  await tap(await within(content_title, '[aria-label=删除]'))
  await tap('确定')
  await see('删除成功')
  await waitUntilGone(content_title)
  expect(community.posts.some(one => one.content_id === content_id)).toBe(false)
  await tap('赞过')
  await waitUntilGone('审核拒绝')
  expect(document.querySelector('[aria-label=删除]')).toBeNull()
})

it("shows another member's profile, and updates the follower count with the follow button", async () => {
  const fans = () => community.follows.filter(one => one.follow_member_id === 2003).length
  community.follows = community.follows.filter(
    one => one.member_id !== 1001 || one.follow_member_id !== 2003,
  )
  accounts.members[0].intro = '我的简介'
  await openApp('/addon/sow_community/pages/member?member_id=2003')
  await see('每天一点小甜')
  await see(`${fans()}粉丝`)
  const before = fans()
  await tap(document.querySelector('section [aria-pressed]')!)
  await see(`${before + 1}粉丝`)
  expect(getLocalItem('featuredVideosItem')).toEqual({ is_follow: true })
  const { useMemberStore } = await import('@/stores/member')
  expect(useMemberStore().info?.intro).toBe('我的简介')

  await openApp('/addon/sow_community/pages/member?member_id=1')
  await see('该会员不存在')
  await waitForPage(home)
})

it('finds followed members by name, and removes unfollowed ones', async () => {
  await openApp('/addon/sow_community/pages/follow?status=follow&member_id=1001')
  await see('青禾')
  await tap('南风知我意')
  await see('获赞')
  await tap('取消关注')
  await tap('确定')
  await vi.waitFor(() => expect(isFollowed(1001, 2010)).toBe(false))
  await goBack()
  await see('青禾')
  await waitUntilGone('南风知我意')
  await type('请输入搜索关键词', '林间')
  await tap(document.querySelector('[aria-label=搜索]')!)
  await waitUntilGone('青禾')
  await tap('取消关注')
  await tap('确定')
  await waitUntilGone('林间')
  expect(isFollowed(1001, 2004)).toBe(false)
  await tap('粉丝')
  await vi.waitFor(() => expect(document.querySelector('input')!.value).toBe(''))
})

it('finds posts by title and by topic', async () => {
  await openApp('/addon/sow_community/pages/search')
  await see(post(0).content_title)
  await type('请输入关键字', '戚风')
  await scrollToEnd()
  await see(post(12).content_title)
  await tap(document.querySelector('[aria-label=搜索]')!)
  await see('第一次做戚风就成功了')
  await waitUntilGone(post(0).content_title)

  await openApp('/addon/sow_community/pages/topic_list?topic_id=1&topic_name=下午茶')
  await see('欢迎加入下午茶讨论')
  await see('14篇')
  await type('请输入话题名称', ' ')
  await tap(document.querySelector('[aria-label=搜索]')!)
  await see('请输入话题名称')
  await type('请输入话题名称', '晨跑打卡')
  await tap(document.querySelector('[aria-label=搜索]')!)
  await see('# 晨跑打卡')
  await see('晨跑一百天')
})

it('serves byte ranges of a video, and snapshots of it', async () => {
  const piece = await sandbox.request('/upload/video/tea.mp4', {
    headers: { range: 'bytes=100-199' },
  })
  expect([
    piece.status,
    piece.headers.get('content-range')?.split('/')[0],
    (await piece.arrayBuffer()).byteLength,
  ]).toEqual([206, 'bytes 100-199', 100])
  const snapshot = await sandbox.request(
    '/upload/video/tea.mp4?x-oss-process=video/snapshot,t_1000,f_jpg',
  )
  expect(snapshot.headers.get('content-type')).toContain('image/')
})

it("sorts a topic's posts by likes, or by date if the member selects it", async () => {
  const topicId = 1
  const topicPosts = community.posts.filter(({ topic_ids }) => topic_ids.includes(topicId))
  const newestPost = topicPosts[0]
  const popularPost = topicPosts.at(-1)!
  community.likes = [{ member_id: 1002, content_id: popularPost.content_id }]
  const expectFirst = ({ content_title }: typeof newestPost) =>
    vi.waitFor(() =>
      expect(document.querySelector('article')?.textContent).toContain(content_title),
    )

  await openApp(`/addon/sow_community/pages/topic_list?topic_id=${topicId}`)
  await expectFirst(popularPost)
  await tap('最新')
  await expectFirst(newestPost)
})
