import { expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { authorOf, community, isFollowed, likesOf, type Post } from '../sandbox/state/community'
import {
  goBack,
  waitForPage,
  openApp,
  openTab,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  signInByHand,
  tap,
  type,
  getLocalItem,
  demoMember,
  tapByLabel,
  delayRequest,
  recordRequests,
} from './app'

const area = '/addon/sow_community/pages'
const home = `${area}/index`
const followFeed = `${home}?is_follow=1`
const demoMemberId = 1001
const newestPost = () => community.posts[0]
/** A post on the second page of lists. */
const laterPost = () => community.posts[12]
const findPost = (test: (post: Post) => unknown) => community.posts.find(test)!

/** Waits for an element inside the card or list item that contains this text. */
const findInCard = (cardText: string, selector: string) =>
  vi.waitFor(
    () =>
      [...document.querySelectorAll('article, li')]
        .find(card => card.textContent!.includes(cardText))
        ?.querySelector(selector) ?? Promise.reject(new Error(`${selector} of ${cardText}`)),
  )
/** The button that likes a post or follows a member. */
const toggleButton = '[aria-pressed]'

it('shows the names of its feeds even if its code has arrived after a change to another tab', async () => {
  await openApp('/addon/shop/pages/goods/cart')
  const hasOpened = openTab(home)
  await openTab('/addon/shop/pages/member/index')
  await hasOpened
  await vi.waitUntil(() => document.querySelector(`[data-page="${home.slice(1)}"] header`), 12000)
  await openTab(home)
  await see('关注 发现 精选')
})

it('loads posts page by page, and shows those of one category', async () => {
  await openApp(home)
  await see(newestPost().content_title)
  await scrollToEnd()
  await see(laterPost().content_title)
  await tap('萌宠')
  await see('猫咪为什么总推杯子')
  await waitUntilGone(newestPost().content_title)
})

it('changes a like at once, stores it, and reverts a change that is refused', async () => {
  const { content_id, content_title } = newestPost()
  const { length: likesBefore } = likesOf(content_id)
  await openApp(home)
  const likeButton = await findInCard(content_title, toggleButton)
  const wasLiked = likeButton.getAttribute('aria-pressed') === 'true'
  const likesAfter = likesBefore + (wasLiked ? -1 : 1)
  await tap(likeButton)
  expect(Number(likeButton.textContent)).toBe(likesAfter)
  await vi.waitFor(() => expect(likesOf(content_id)).toHaveLength(likesAfter))

  refuseOnce('content/like', '操作太频繁')
  await tap(likeButton)
  await see('操作太频繁')
  await vi.waitFor(() => expect(Number(likeButton.textContent)).toBe(likesAfter))
})

it('opens a tapped video at once, and appends further videos when they have loaded', async () => {
  const [, tappedVideo, nextVideo] = community.posts.filter(
    ({ content_type, status }) => content_type === 2 && status === 0,
  )
  await openApp(home)
  await see(tappedVideo.content_title)
  const releaseFurtherVideos = delayRequest('start_id')
  await tap(tappedVideo.content_title)
  await waitForPage(`${area}/video/infoVideo?option=0&content_id=${tappedVideo.content_id}`)
  await see(tappedVideo.content_title)
  await waitUntilGone(nextVideo.content_title)
  releaseFurtherVideos()
  await see(nextVideo.content_title)
})

it('reloads only the visible feed on a pull-down', async () => {
  await openApp(followFeed)
  await scrollToEnd()
  await see('为你推荐')
  await tap('发现')
  await see(newestPost().content_title)

  const feedRequests = recordRequests('is_follow')
  const { startPullDownRefresh } = await import('@/platform/pages')
  await startPullDownRefresh()
  expect(feedRequests.map(({ data }) => data.is_follow)).toEqual(['0'])
})

it('cuts a long post after 39 characters, but not within an emoji', async () => {
  const textBeforeEmoji = '海'.repeat(38)
  const post = findPost(({ member_id, status }) => isFollowed(demoMemberId, member_id) && !status)
  post.content = `${textBeforeEmoji}🌊${'风'.repeat(9)}`
  await openApp(followFeed)
  await see(`${textBeforeEmoji}...`)
})

it('follows a recommended member, and reverts that if the server refuses', async () => {
  const [authorId, authorCard] = [2002, '阿远 内容']
  community.follows = community.follows.filter(
    ({ follow_member_id }) => follow_member_id !== authorId,
  )
  await openApp(followFeed)
  await scrollToEnd()
  await see('为你推荐')
  refuseOnce('sow_community/follow', '关注人数已达上限')
  await tap(await findInCard(authorCard, toggleButton))
  await see('关注人数已达上限')
  const followButtonText = async () => (await findInCard(authorCard, toggleButton)).textContent
  await vi.waitFor(async () => expect(await followButtonText()).toBe('关注'))
  expect(isFollowed(demoMemberId, authorId)).toBe(false)

  await tap(await findInCard(authorCard, toggleButton))
  await see('关注成功')
  expect(await followButtonText()).toBe('已关注')
  expect(isFollowed(demoMemberId, authorId)).toBe(true)
})

it('shows the posts of newly followed members when the feed is opened again, and reloads it only once', async () => {
  community.follows = []
  await openApp(followFeed)
  await see('为你推荐')
  await waitUntilGone('我是有底线的')

  const feedRequests = recordRequests('is_follow=1')
  const newlyFollowed = [2002, 2003]
  for (const authorId of newlyFollowed) {
    const { nickname } = authorOf(authorId)!
    await tap(await findInCard(`${nickname} 内容`, toggleButton))
    await vi.waitFor(() => expect(isFollowed(demoMemberId, authorId)).toBe(true))
    await see('关注成功')
  }
  expect(feedRequests).toEqual([])

  async function reopenFeed() {
    await tap('发现')
    await see('全部')
    await tap('关注')
    for (const authorId of newlyFollowed)
      await see(findPost(post => post.member_id === authorId && !post.status).content_title)
  }
  await reopenFeed()
  await reopenFeed()
  expect(feedRequests).toHaveLength(1)
})

it('returns from the side menu to the community if the menu was opened as a page', async () => {
  await openApp('/addon/sow_community/components/side-menu/side-menu')
  await see('创作发布')
  await goBack()
  await waitForPage(home)
})

it('asks a visitor to sign in before a like or a new post, and returns to the community with their likes', async () => {
  await openApp(home, { signedIn: false })
  await tap(await findInCard(newestPost().content_title, toggleButton))
  await waitForPage('/app/pages/auth/verification')
  expect(getLocalItem('loginBack').url).toBe(home)
  await signInByHand()
  await waitForPage(home)
  const likedPost = findPost(({ content_id }) =>
    likesOf(content_id).some(({ member_id }) => member_id === demoMemberId),
  )
  await vi.waitFor(async () => {
    const likeButton = await findInCard(likedPost.content_title, toggleButton)
    expect(likeButton.getAttribute('aria-pressed')).toBe('true')
  })

  localStorage.clear()
  await openApp(home, { signedIn: false })
  await see(newestPost().content_title)
  await tapByLabel('菜单')
  await tap('创作发布')
  await waitForPage('/app/pages/auth/verification')
  expect(getLocalItem('loginBack').url).toBe(home)
})

it("shows the review status of a member's own posts, and deletes them, but no posts that the member only likes", async () => {
  const [inReview, videoType] = [1, 2]
  const findOwnPost = (test: (post: Post) => unknown) =>
    findPost(post => post.member_id === demoMemberId && test(post))
  await openApp(`${area}/member?member_id=${demoMemberId}`)
  for (const text of ['编辑资料', '审核中...', '审核拒绝', '图片不清晰，请重新上传', '强制下架...'])
    await see(text)
  const unpublishedVideo = findOwnPost(
    ({ status, content_type }) => status && content_type === videoType,
  )
  await tap(unpublishedVideo.content_title)
  await waitForPage(`${area}/video/detail?content_id=${unpublishedVideo.content_id}`)
  await goBack()

  const postInReview = findOwnPost(({ status }) => status === inReview)
  await tap(await findInCard(postInReview.content_title, '[aria-label=删除]'))
  await tap('确定')
  await see('删除成功')
  await waitUntilGone(postInReview.content_title)
  expect(community.posts).not.toContain(postInReview)

  await tap('赞过')
  await waitUntilGone('审核拒绝')
  expect(document.querySelector('[aria-label=删除]')).toBeNull()
})

it("shows another member's profile, and updates their follower count with the follow button", async () => {
  const otherMemberId = 2003
  const countFollowers = () =>
    community.follows.filter(({ follow_member_id }) => follow_member_id === otherMemberId).length
  community.follows = community.follows.filter(
    ({ member_id, follow_member_id }) =>
      member_id !== demoMemberId || follow_member_id !== otherMemberId,
  )
  demoMember().intro = '我的简介'
  await openApp(`${area}/member?member_id=${otherMemberId}`)
  await see('每天一点小甜')
  const followersBefore = countFollowers()
  await see(`${followersBefore}粉丝`)
  await tap(document.querySelector(`section ${toggleButton}`)!)
  await see(`${followersBefore + 1}粉丝`)
  // The video below this page reads the change from the storage.
  expect(getLocalItem('featuredVideosItem')).toEqual({ is_follow: true })
  // The profile does not replace the signed-in member's own data.
  const { useMemberStore } = await import('@/stores/member')
  expect(useMemberStore().info?.intro).toBe('我的简介')
})

it('reports a profile that does not exist, and opens the community instead', async () => {
  await openApp(`${area}/member?member_id=1`)
  await see('该会员不存在')
  await waitForPage(home)
})

it('finds followed members by name, and removes unfollowed ones', async () => {
  const [southWind, forest] = [
    { id: 2010, name: '南风知我意' },
    { id: 2004, name: '林间' },
  ]
  await openApp(`${area}/follow?status=follow&member_id=${demoMemberId}`)
  await see('青禾')

  // A member can be unfollowed on their own page.
  await tap(southWind.name)
  await see('获赞')
  await tap('取消关注')
  await tap('确定')
  await vi.waitFor(() => expect(isFollowed(demoMemberId, southWind.id)).toBe(false))
  await goBack()
  await see('青禾')
  await waitUntilGone(southWind.name)

  // And in the list, also while it is filtered.
  await type('请输入搜索关键词', forest.name)
  await tapByLabel('搜索')
  await waitUntilGone('青禾')
  await tap('取消关注')
  await tap('确定')
  await waitUntilGone(forest.name)
  expect(isFollowed(demoMemberId, forest.id)).toBe(false)

  // The other tab starts without the search text.
  await tap('粉丝')
  await vi.waitFor(() => expect(document.querySelector('input')!.value).toBe(''))
})

it('finds posts by title', async () => {
  await openApp(`${area}/search`)
  await see(newestPost().content_title)
  await type('请输入关键字', '戚风')
  // Text that was not searched for yet does not filter further pages.
  await scrollToEnd()
  await see(laterPost().content_title)
  await tapByLabel('搜索')
  await see('第一次做戚风就成功了')
  await waitUntilGone(newestPost().content_title)
})

it('shows the posts of a topic, and finds another topic by its name', async () => {
  await openApp(`${area}/topic_list?topic_id=1&topic_name=下午茶`)
  await see('欢迎加入下午茶讨论')
  await see('14篇')
  await type('请输入话题名称', ' ')
  await tapByLabel('搜索')
  await see('请输入话题名称')
  await type('请输入话题名称', '晨跑打卡')
  await tapByLabel('搜索')
  await see('# 晨跑打卡')
  await see('晨跑一百天')
})

it('sandbox: serves byte ranges of a video, and snapshots of it', async () => {
  const range = await sandbox.request('/upload/video/tea.mp4', {
    headers: { range: 'bytes=100-199' },
  })
  const partialContent = 206
  expect(range.status).toBe(partialContent)
  expect(range.headers.get('content-range')).toMatch(/^bytes 100-199\//)
  expect((await range.arrayBuffer()).byteLength).toBe(100)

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
