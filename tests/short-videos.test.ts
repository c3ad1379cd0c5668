import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { authorOf, community, isFollowed, likesOf, type Post } from '../sandbox/state/community'
import { accounts, signIn } from '../sandbox/state/members'
import { postReply } from '../sandbox/sow_community'
import {
  goBack,
  setLocalItem,
  waitForPage,
  openApp,
  see,
  waitUntilGone,
  tap,
  getLocalItem,
} from './app'

const area = '/addon/sow_community/pages'
const player = `${area}/video/infoVideo`
const videos = () => community.posts.filter(post => post.content_type === 2 && !post.status)
const lay = (posts: Post[]) =>
  localStorage.setItem(
    'app:dataList',
    JSON.stringify(posts.map(post => postReply(post, accounts.members[0]))),
  )

/** Waits for the container of the video that plays with sound, including its buttons. */
const inView = () =>
  vi.waitFor(
    () =>
      [...document.querySelectorAll('video')].find(video => !video.muted)!.parentElement ??
      Promise.reject(new Error('no video')),
  )
const button = async (name: string) => (await inView()).querySelector(`[aria-label^="${name}"]`)!
/**
 * Scrolls to a video. The test environment has no layout, so each video is given a height of 100.
 */
async function scrollTo(place: number) {
  const scroller = (await inView()).parentElement!
  Object.defineProperties(scroller, {
    clientHeight: { value: 100 },
    scrollTop: { value: place * 100, writable: true },
  })
  scroller.dispatchEvent(new Event('scroll'))
}

it.each([
  ['the post that was tapped', () => `content_id=${videos()[2].content_id}&option=0`, 2],
  ['the post at the same index if the tapped one is missing', () => 'content_id=99999&option=1', 1],
  ['the first one without a valid query', () => 'option=abc', 0],
])('starts with %s', async (_, query, place) => {
  lay(videos().slice(0, 4))
  await openApp(`${player}?${query()}`)
  expect((await inView()).textContent).toContain(videos()[place].content_title)
})

it('shows a tapped video with current data, whatever list an earlier visit has stored', async () => {
  const [other, post, next] = videos()
  const likes = String(likesOf(post.content_id).length)
  for (const laidOut of [other, post]) {
    lay([laidOut])
    setLocalItem(
      'dataList',
      getLocalItem('dataList').map((one: object) => ({ ...one, like_num: 99 })),
    )
    await openApp(`${player}?content_id=${post.content_id}&option=0&is_joined=1`)
    expect((await inView()).textContent).toContain(post.content_title)
    await vi.waitFor(async () => expect((await button('赞')).textContent).toBe(likes))
  }
  await scrollTo(1)
  await vi.waitFor(async () => expect((await inView()).textContent).toContain(next.content_title))
})

it('mounts at most three players, and shows a message if there is no video', async () => {
  lay(videos().slice(0, 9))
  await openApp(player)
  for (const place of [1, 2, 3, 4, 3, 8]) {
    await scrollTo(place)
    await vi.waitFor(async () =>
      expect((await inView()).textContent).toContain(videos()[place].content_title),
    )
    const players = [...document.querySelectorAll('video')]
    expect(players.length).toBeLessThanOrEqual(3)
    expect(players.filter(video => !video.muted)).toHaveLength(1)
  }
  lay([])
  await openApp(player)
  await see('没有可以播放的视频')
})

it('follows an author on all of their videos, and never removes a like on a double tap', async () => {
  const [first, second] = videos()
  Object.assign(community, {
    follows: [],
    likes: community.likes.filter(({ member_id }) => member_id !== 1001),
  })
  lay([first, { ...second, member_id: first.member_id }])
  await openApp(player)
  await tap(await button('关注'))
  await see('关注成功')
  expect(isFollowed(1001, first.member_id)).toBe(true)
  expect(getLocalItem('featuredVideosItem')).toEqual({ is_follow: true })
  const likes = likesOf(first.content_id).length
  const screen = await button('暂停')
  for (let taps = 0; taps < 4; taps++) await tap(screen)
  await vi.waitFor(() => expect(likesOf(first.content_id)).toHaveLength(likes + 1))
  expect((await button('赞')).textContent).toBe(String(likes + 1))
  await scrollTo(1)
  await vi.waitFor(async () => expect((await inView()).textContent).toContain(second.content_title))
  expect(await button('关注')).toBeNull()
})

it('seeks to where the first finger on the progress bar is lifted, not a second one', async () => {
  lay(videos().slice(0, 1))
  await openApp(player)
  const video = (await inView()).querySelector('video')!
  const duration = 100
  Object.defineProperty(video, 'duration', { value: duration })
  video.dispatchEvent(new Event('durationchange'))
  const bar = (await inView()).querySelector('[role=slider]')!
  bar.getBoundingClientRect = () => new DOMRect(0, 0, duration, 10)
  const touch = (type: string, pointerId: number, clientX: number) =>
    bar.dispatchEvent(new PointerEvent(type, { pointerId, clientX }))
  await nextTick()
  touch('pointerdown', 1, 10)
  touch('pointermove', 1, 20)
  touch('pointerdown', 2, 80)
  touch('pointerup', 2, 80)
  expect(video.currentTime).toBe(0)
  touch('pointerup', 1, 20)
  expect(video.currentTime).toBe(20)
})

it("shows a visitor's own like after they have signed in", async () => {
  const post = videos()[0]
  community.likes.push({ content_id: post.content_id, member_id: 1001 })
  localStorage.setItem('app:dataList', JSON.stringify([postReply(post)]))
  await openApp(player, { signedIn: false })
  expect((await button('赞')).getAttribute('aria-pressed')).toBe('false')
  const { useMemberStore } = await import('@/stores/member')
  useMemberStore().setToken(signIn(accounts.members[0]))
  await vi.waitFor(async () =>
    expect((await button('赞')).getAttribute('aria-pressed')).toBe('true'),
  )
})

it('does not show an author as followed after the author of the previous video was followed', async () => {
  community.follows = []
  const [first] = videos()
  lay([first, videos().find(({ member_id }) => ![first.member_id, 1001].includes(member_id))!])
  await openApp(player)
  await tap(await button('关注'))
  await see('关注成功')
  await scrollTo(1)
  await vi.waitFor(async () => expect(await button('关注')).not.toBeNull())
  await tap((await button('关注')).previousElementSibling!)
  await see('星球号')
  await goBack()
  expect(await button('关注')).not.toBeNull()
})

it('shows closed comments as empty', async () => {
  const [first] = videos()
  lay([Object.assign(first, { is_closed: true })])
  await openApp(player)
  await tap(await button('评论'))
  await see('暂无评论')
  await waitUntilGone('有爱评论')
})

it("offers the phone's settings if the app may not access the album", async () => {
  lay(videos().slice(0, 1))
  await openApp(player)
  vi.spyOn(await import('@/platform/album'), 'saveToAlbum').mockRejectedValue({
    code: 'accessDenied',
  })
  const settings = vi.spyOn(await import('@/platform/system'), 'openAppSettings')
  await tap('分享')
  await tap('保存视频')
  await tap('立即授权')
  await vi.waitFor(() => expect(settings).toHaveBeenCalled())
})

it('continues from a shared video to others, and stays at the current video after a return', async () => {
  const [first, second, third] = videos()
  await openApp(`${area}/video/detail?content_id=${first.content_id}`)
  expect((await inView()).textContent).toContain(first.content_title)
  const { views } = second
  await scrollTo(1)
  await vi.waitFor(() => expect(second.views).toBe(views + 1))
  await tap(await button(authorOf(second.member_id)!.nickname))
  await waitForPage(`${area}/member?member_id=${second.member_id}`)
  // Meanwhile, one video has been deleted, and the current one has received likes.
  community.posts = community.posts.filter(post => post !== third)
  community.likes.push(
    ...[1, 2, 3].map(member_id => ({ member_id, content_id: second.content_id })),
  )
  await goBack()
  await vi.waitFor(async () =>
    expect((await button('赞')).textContent).toBe(String(likesOf(second.content_id).length)),
  )
  expect((await inView()).textContent).toContain(second.content_title)
})

it('lets authors edit or delete a rejected video', async () => {
  const own = videos()[0]
  Object.assign(own, { member_id: 1001, status: -1 })
  await openApp(`${area}/video/detail?content_id=${own.content_id}`)
  await tap(await button('更多'))
  await see('编辑')
  await tap('删除')
  await see('确定删除该内容吗')
  await tap('确定')
  await waitForPage(`${area}/member?member_id=1001`)
  expect(community.posts).not.toContain(own)
})

it('lets the host app open members and goods, and opens them in this app if there is no host', async () => {
  const post = videos().find(one => one.treasure_ids.length)!
  const path = `${area}/video/min_detail?content_id=${post.content_id}&saas_token=${signIn(accounts.members[0])}`
  const host = { postMessage: vi.fn() }
  vi.stubGlobal('mobileApp', host)
  await openApp(path, { signedIn: false })
  await tap(await button(authorOf(post.member_id)!.nickname))
  await tap('购买')
  const goods = {
    type: 'goGoodsDetails',
    url: expect.stringContaining('goods_id='),
    sow_content_member_id: post.member_id,
  }
  expect(host.postMessage.mock.calls.map(([message]) => message.detail.data)).toEqual([
    { type: 'toUseInfo', member_id: post.member_id },
    goods,
  ])
  vi.stubGlobal('mobileApp', undefined)
  await tap('购买')
  await waitForPage('/addon/saas_supply_chain/pages/goods/detail')
  expect(getLocalItem('wapToken')).toContain('demo-1001')
  await waitUntilGone('授权登录')
})
