import { expect, it, onTestFinished, vi } from 'vitest'
import { nextTick } from 'vue'
import { authorOf, community, isFollowed, likesOf, type Post } from '../sandbox/state/community'
import { signIn } from '../sandbox/state/members'
import { postReply } from '../sandbox/sow_community'
import {
  demoMember,
  getLocalItem,
  goBack,
  navigateTo,
  openApp,
  see,
  setLocalItem,
  sleep,
  tap,
  waitForPage,
  waitUntilGone,
} from './app'

const area = '/addon/sow_community/pages'
const player = `${area}/video/infoVideo`
const demoMemberId = 1001
const findVideos = () => community.posts.filter(post => post.content_type === 2 && !post.status)
/** Stores the videos that the player shows, as the previous page does. */
const storeFeed = (videos: Post[], overrides = {}) =>
  setLocalItem(
    'dataList',
    videos.map(video => ({ ...postReply(video, demoMember()), ...overrides })),
  )
function openPlayer(videos: Post[]) {
  storeFeed(videos)
  return openApp(player)
}

/** Waits for the video that plays with sound. Returns its container, which includes its buttons. */
const findCurrentVideo = () =>
  vi.waitFor(() => {
    const video = [...document.querySelectorAll('video')].find(({ muted }) => !muted)
    return video?.parentElement ?? Promise.reject(new Error('no video'))
  })
const expectCurrentVideo = ({ content_title }: Post) =>
  vi.waitFor(async () => expect((await findCurrentVideo()).textContent).toContain(content_title))
/** Returns the button of the current video whose label starts with this text, or null. */
const findButton = async (label: string) =>
  (await findCurrentVideo()).querySelector(`[aria-label^="${label}"]`)
const tapButton = async (label: string) => tap((await findButton(label))!)
const openAuthor = ({ member_id }: Post) => tapButton(authorOf(member_id)!.nickname)
/** Returns whether the current video has a button to follow its author. */
const canFollow = async () => !!(await findButton('关注'))
const expectLikes = (count: number) =>
  vi.waitFor(async () => expect((await findButton('赞'))!.textContent!.trim()).toBe(String(count)))
/** Scrolls to a video. Sets all heights, because the test environment has no layout. */
async function scrollToVideo(index: number) {
  const scroller = (await findCurrentVideo()).parentElement!
  const videoHeight = 100
  Object.defineProperties(scroller, {
    clientHeight: { value: videoHeight },
    scrollTop: { value: index * videoHeight, writable: true },
  })
  scroller.dispatchEvent(new Event('scroll'))
}

it.each([
  {
    rule: 'the video with the ID in the link',
    query: () => `content_id=${findVideos()[2].content_id}&option=0`,
    startIndex: 2,
  },
  {
    rule: 'the video at the index in the link (`option`) if the ID is unknown',
    query: () => 'content_id=99999&option=1',
    startIndex: 1,
  },
  {
    rule: 'the first video if ID and index are invalid',
    query: () => 'option=abc',
    startIndex: 0,
  },
])('starts the player with $rule', async ({ query, startIndex }) => {
  const videos = findVideos()
  storeFeed(videos.slice(0, 4))
  await openApp(`${player}?${query()}`)
  await expectCurrentVideo(videos[startIndex])
})

it.each([
  { stored: 'another video', storedIndex: 0 },
  { stored: 'old data of the tapped video', storedIndex: 1 },
])(
  'loads the tapped video and the next ones from the server if an earlier visit has stored $stored',
  async ({ storedIndex }) => {
    const videos = findVideos()
    const [, tappedVideo, nextVideo] = videos
    const oldLikes = 99
    storeFeed([videos[storedIndex]], { like_num: oldLikes })
    // With `is_joined`, the player loads the videos itself.
    await openApp(`${player}?content_id=${tappedVideo.content_id}&option=0&is_joined=1`)
    await expectCurrentVideo(tappedVideo)
    await expectLikes(likesOf(tappedVideo.content_id).length)
    await scrollToVideo(1)
    await expectCurrentVideo(nextVideo)
  },
)

it('mounts at most three players, of which one has sound', async () => {
  const videos = findVideos().slice(0, 9)
  await openPlayer(videos)
  // Scroll forwards, back by one, and over several videos at once.
  for (const index of [1, 2, 3, 4, 3, 8]) {
    await scrollToVideo(index)
    await expectCurrentVideo(videos[index])
    const players = [...document.querySelectorAll('video')]
    expect(players.length).toBeLessThanOrEqual(3)
    expect(players.filter(({ muted }) => !muted)).toHaveLength(1)
  }
})

it('shows a message if there is no video', async () => {
  await openPlayer([])
  await see('没有可以播放的视频')
})

it('follows an author on all of their videos', async () => {
  const [first, second] = findVideos()
  const secondOfSameAuthor = { ...second, member_id: first.member_id }
  community.follows = []
  await openPlayer([first, secondOfSameAuthor])
  await tapButton('关注')
  await see('关注成功')
  expect(isFollowed(demoMemberId, first.member_id)).toBe(true)
  // The previous page applies this change when the member returns.
  expect(getLocalItem('featuredVideosItem')).toEqual({ is_follow: true })
  await scrollToVideo(1)
  await expectCurrentVideo(second)
  expect(await canFollow()).toBe(false)
})

it('no longer offers to follow an author who was followed on another page', async () => {
  const [video] = findVideos()
  const { member_id: author } = video
  const { member_id: otherAuthor } = findVideos().find(({ member_id }) => member_id !== author)!
  community.follows = []
  await openApp(`${area}/search`)
  const openVideo = () => tap(video.content_title)
  await openVideo()
  expect(await canFollow()).toBe(true)

  await navigateTo(`${area}/member?member_id=${author}`)
  await tap('关注')
  await see('关注成功')
  // Follow somebody else, too. The player must still know that the first author is followed.
  await navigateTo(`${area}/member?member_id=${otherAuthor}`)
  await tap('关注')
  await vi.waitFor(() => expect(isFollowed(demoMemberId, otherAuthor)).toBe(true))

  await goBack()
  await goBack()
  await waitForPage(player)
  expect(await canFollow()).toBe(false)

  // The button is also missing when the video opens again.
  await goBack()
  await openVideo()
  expect(await canFollow()).toBe(false)
})

it('likes a video on a double tap, and keeps the like on another double tap', async () => {
  const [video] = findVideos()
  community.likes = community.likes.filter(({ member_id }) => member_id !== demoMemberId)
  const likesWithOwn = likesOf(video.content_id).length + 1
  await openPlayer([video])
  const screen = (await findButton('暂停'))!
  async function doubleTap() {
    await tap(screen)
    await tap(screen)
  }
  await doubleTap()
  await doubleTap()
  await vi.waitFor(() => expect(likesOf(video.content_id)).toHaveLength(likesWithOwn))
  await expectLikes(likesWithOwn)
})

it('does not resume a video under another page if that page opens right after a tap on the video', async () => {
  const [video] = findVideos()
  await openPlayer([video])
  const media = (await findCurrentVideo()).querySelector('video')!
  const screen = (await findButton('暂停'))!
  await tap(screen)
  await openAuthor(video)
  await waitForPage(`${area}/member`)
  // The app handles a tap only when it can no longer be the start of a double tap.
  const doubleTapTime = 300
  await sleep(doubleTapTime + 100)
  expect(media.paused).toBe(true)
})

/** Gives the current video a duration of 100 seconds, and its progress bar a width of 100 px. */
async function prepareProgressBar() {
  const container = await findCurrentVideo()
  const video = container.querySelector('video')!
  Object.defineProperty(video, 'duration', { value: 100 })
  video.dispatchEvent(new Event('durationchange'))
  const bar = container.querySelector('[role=slider]')!
  bar.getBoundingClientRect = () => new DOMRect(0, 0, 100, 10)
  await nextTick()
  return { video, bar }
}

it('seeks to where the first finger leaves the progress bar, and ignores a second finger', async () => {
  await openPlayer(findVideos().slice(0, 1))
  const { video, bar } = await prepareProgressBar()
  const touch = (type: string, pointerId: number, clientX: number) =>
    bar.dispatchEvent(new PointerEvent(type, { pointerId, clientX }))
  const [firstFinger, secondFinger] = [1, 2]

  touch('pointerdown', firstFinger, 10)
  touch('pointermove', firstFinger, 20)
  touch('pointerdown', secondFinger, 80)
  touch('pointerup', secondFinger, 80)
  expect(video.currentTime).toBe(0)
  touch('pointerup', firstFinger, 20)
  expect(video.currentTime).toBe(20)
})

it('shows that a member has liked the video once they have signed in', async () => {
  const [video] = findVideos()
  const expectLiked = (isLiked: boolean) =>
    vi.waitFor(async () =>
      expect((await findButton('赞'))!.getAttribute('aria-pressed')).toBe(String(isLiked)),
    )
  community.likes.push({ content_id: video.content_id, member_id: demoMemberId })
  const replyForVisitor = postReply(video)
  setLocalItem('dataList', [replyForVisitor])
  await openApp(player, { signedIn: false })
  await expectLiked(false)
  const { useMemberStore } = await import('@/stores/member')
  useMemberStore().setToken(signIn(demoMember()))
  await expectLiked(true)
})

it('still offers to follow the author of a video after another author was followed', async () => {
  community.follows = []
  const [first, ...others] = findVideos()
  const videoOfOtherAuthor = others.find(
    ({ member_id }) => ![first.member_id, demoMemberId].includes(member_id),
  )!
  await openPlayer([first, videoOfOtherAuthor])
  await tapButton('关注')
  await see('关注成功')
  await scrollToVideo(1)
  await expectCurrentVideo(videoOfOtherAuthor)
  expect(await canFollow()).toBe(true)

  // The button is still there after a visit to the author's page.
  await openAuthor(videoOfOtherAuthor)
  await see('星球号')
  await goBack()
  expect(await canFollow()).toBe(true)
})

it('no longer offers to follow an author after the member has followed them and watched their video again', async () => {
  community.follows = []
  const [video] = findVideos()
  await openPlayer([video])
  await openAuthor(video)
  await see('星球号')
  await tap('关注')
  await see('关注成功')
  const openVideoFromAuthor = () => tap(video.content_title)
  await openVideoFromAuthor()
  await see('短视频')

  await goBack()
  await goBack()
  await expectCurrentVideo(video)
  expect(await canFollow()).toBe(false)
})

it('shows neither comments nor a comment field if the comments of a video are closed', async () => {
  const [video] = findVideos()
  video.is_closed = true
  await openPlayer([video])
  await tapButton('评论')
  await see('暂无评论')
  const commentField = '有爱评论'
  await waitUntilGone(commentField)
})

it("offers the phone's settings if the app may not access the album", async () => {
  await openPlayer(findVideos().slice(0, 1))
  const album = await import('@/platform/album')
  vi.spyOn(album, 'saveToAlbum').mockRejectedValue({ code: 'accessDenied' })
  const openSettings = vi.spyOn(await import('@/platform/system'), 'openAppSettings')
  await tap('分享')
  await tap('保存视频')
  await tap('立即授权')
  await vi.waitFor(() => expect(openSettings).toHaveBeenCalled())
})

it('shows another video below a shared one, and counts its view', async () => {
  const [shared, next] = findVideos()
  await openApp(`${area}/video/detail?content_id=${shared.content_id}`)
  await expectCurrentVideo(shared)
  const viewsBefore = next.views
  await scrollToVideo(1)
  await expectCurrentVideo(next)
  await vi.waitFor(() => expect(next.views).toBe(viewsBefore + 1))
})

it('shows a message if a shared video no longer exists, and plays others', async () => {
  const [deletedVideo, otherVideo] = findVideos()
  community.posts = community.posts.filter(post => post !== deletedVideo)
  await openApp(`${area}/video/detail?content_id=${deletedVideo.content_id}`)
  await see('找不到该内容')
  await expectCurrentVideo(otherVideo)
})

it("stays at the current video, with its new likes, after a visit to the author's page", async () => {
  const [shared, next, third] = findVideos()
  await openApp(`${area}/video/detail?content_id=${shared.content_id}`)
  await expectCurrentVideo(shared)
  await scrollToVideo(1)
  await expectCurrentVideo(next)
  await openAuthor(next)
  await waitForPage(`${area}/member?member_id=${next.member_id}`)

  // Meanwhile, another video is deleted, and the current one receives three likes.
  community.posts = community.posts.filter(post => post !== third)
  for (const member_id of [1, 2, 3])
    community.likes.push({ member_id, content_id: next.content_id })
  await goBack()
  await expectLikes(likesOf(next.content_id).length)
  await expectCurrentVideo(next)
})

it('lets authors edit or delete a rejected video', async () => {
  const [video] = findVideos()
  const rejected = -1
  Object.assign(video, { member_id: demoMemberId, status: rejected })
  await openApp(`${area}/video/detail?content_id=${video.content_id}`)
  await tapButton('更多')
  await see('编辑')
  await tap('删除')
  await see('确定删除该内容吗')
  await tap('确定')
  await waitForPage(`${area}/member?member_id=${demoMemberId}`)
  expect(community.posts).not.toContain(video)
})

const findVideoWithGoods = () => findVideos().find(({ treasure_ids }) => treasure_ids.length)!
const hostedVideo = ({ content_id }: Post) => `${area}/video/min_detail?content_id=${content_id}`
/** Opens a video in the web view of a host app, which adds the member's token to the link. */
async function openInHostApp(video: Post) {
  const postMessage = vi.fn()
  Object.assign(window, { mobileApp: { postMessage } })
  onTestFinished(() => void Reflect.deleteProperty(window, 'mobileApp'))
  const token = signIn(demoMember())
  await openApp(`${hostedVideo(video)}&saas_token=${token}`, { signedIn: false })
  return { postMessage, token }
}

it("asks the host app to open the author's page and the goods of a video", async () => {
  const video = findVideoWithGoods()
  const { postMessage } = await openInHostApp(video)
  await openAuthor(video)
  await tap('购买')
  const sentData = postMessage.mock.calls.map(([message]) => message.detail.data)
  expect(sentData).toEqual([
    { type: 'toUseInfo', member_id: video.member_id },
    {
      type: 'goGoodsDetails',
      url: expect.stringContaining('goods_id='),
      sow_content_member_id: video.member_id,
    },
  ])
})

it('opens goods in this app if there is no host app', async () => {
  await openApp(hostedVideo(findVideoWithGoods()))
  await tap('购买')
  await waitForPage('/addon/saas_supply_chain/pages/goods/detail')
})

it('signs the member in with the token of the host app, without a confirmation', async () => {
  const video = findVideoWithGoods()
  const { token } = await openInHostApp(video)
  await expectCurrentVideo(video)
  expect(getLocalItem('wapToken')).toBe(token)
  await waitUntilGone('授权登录')
})
