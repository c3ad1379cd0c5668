import { expect, it, vi } from 'vitest'
import { verification } from '../sandbox/app/verify'
import { refunds } from '../sandbox/refunds'
import { commentsOf } from '../sandbox/state/comments'
import { community, isFollowed } from '../sandbox/state/community'
import { coupons } from '../sandbox/state/coupons'
import { findGoods } from '../sandbox/state/goods'
import {
  delayResponse,
  demoMember,
  goBack,
  loseResponseOnce,
  openApp,
  returnToApp,
  scrollToEnd,
  see,
  tap,
  tapByLabel,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

/** `prepare` performs all steps but the last, and returns the button that sends the request. */
it.each([
  {
    change: 'a partner order is cancelled',
    path: 'order_cancel',
    async prepare() {
      await openApp('/addon/cps/pages/order/index?channel=fresh-flower')
      const findTab = () =>
        [...document.querySelectorAll('[role=tab]')].find(tab =>
          tab.textContent!.includes('待配送'),
        )
      await tap(await vi.waitUntil(findTab))
      await tap('取消订单')
      return '确定'
    },
    async expectChange() {
      await waitUntilGone('您确定要取消订单？')
      await see('暂无数据')
    },
  },
  {
    change: 'a code is redeemed at the counter',
    path: 'verify',
    async prepare() {
      await openApp('/app/pages/verify/verify?code=10086001')
      await tap('确认核销')
      return '确定'
    },
    async expectChange() {
      await waitForPage('/app/pages/verify/detail')
      const isUsed = 1
      expect(verification.tickets[0].is_used).toBe(isUsed)
    },
  },
  {
    change: 'the first payment password is set, which closes its dialog',
    path: 'setPwd',
    async prepare() {
      demoMember().pay_password = ''
      await openApp('/addon/shop/pages/member/index')
      await type('请输入支付密码', '246810')
      return '确定'
    },
    expectChange: () => waitUntilGone('请输入支付密码'),
  },
  {
    change: 'an invitation code is bound',
    path: 'bind_invite_code',
    async prepare() {
      demoMember().bind_code = ''
      await openApp('/addon/shop/pages/member/index')
      await tap('全民推广')
      await type('请输入邀请码', 'LX1002')
      return '确定'
    },
    async expectChange() {
      await see('绑定成功')
      await waitForPage('/addon/shop/pages/recommend/recommend')
    },
  },
  {
    change: 'returned goods are on their way',
    path: 'refund/delivery',
    async prepare() {
      const approvedRefund = refunds.list.find(({ status }) => status === '2')!
      await openApp(
        `/addon/shop/pages/refund/detail?type=logistics&order_refund_no=${approvedRefund.order_refund_no}`,
      )
      await type('请输入物流公司', '岚山速运')
      await type('请输入物流单号', 'LS1')
      return '提交'
    },
    expectChange: () => waitForPage('/addon/shop/pages/refund/list'),
  },
  {
    change: 'an avatar is deleted',
    path: 'avatar_del',
    async prepare() {
      await openApp('/addon/cjszr/pages/assets/index')
      await see('带货达人')
      await tapByLabel('更多：带货达人')
      await tap('删除')
      return '确定'
    },
    expectChange: () => waitUntilGone('带货达人'),
  },
  {
    change: 'a person for bookings is deleted',
    path: 'member/del',
    async prepare() {
      await openApp('/addon/teethClean/pages/credentialsList/index')
      await tap('删除')
      await see('确定要删除')
      return '确定'
    },
    expectChange: () => see('暂无预约人'),
  },
  {
    change: 'goods are removed from the favourites',
    path: 'goods/collect',
    method: 'PUT',
    async prepare() {
      await openApp('/addon/shop/pages/goods/collect')
      await tap('管理')
      await tapByLabel('智能运动手表')
      return '取消收藏'
    },
    expectChange: () => waitUntilGone('智能运动手表'),
  },
  {
    change: 'an address is deleted',
    path: 'member/address/',
    method: 'DELETE',
    async prepare() {
      await openApp('/app/pages/member/address')
      await tap('删除')
      await see('确定要删除该地址吗')
      return '确定'
    },
    async expectChange() {
      await waitUntilGone('林爷爷')
      await waitUntilGone('确定要删除该地址吗')
    },
  },
  {
    change: 'goods are removed from the cart',
    path: 'cart/delete',
    method: 'PUT',
    async prepare() {
      await openApp('/addon/shop/pages/goods/shopping')
      await tap('管理')
      await tapByLabel('补贴款平板电脑')
      return '删除'
    },
    expectChange: () => waitUntilGone('补贴款平板电脑'),
  },
])(
  'shows the change of a request whose response was lost: $change',
  async ({ path, method, prepare, expectChange }) => {
    const button = await prepare()
    loseResponseOnce(path, method)
    await tap(button)
    await expectChange()
  },
)

const demoMemberId = 1001
/** Values of a post's `content_type`. */
const [picturePost, videoPost] = [1, 2]
/** Finds the first published post of this type whose author fulfils a condition. */
const findPost = (type: number, isSuitable: (author: number) => boolean = () => true) =>
  community.posts.find(
    ({ member_id, content_type, status }) =>
      content_type === type && !status && isSuitable(member_id),
  )!
const findOwnPost = () => findPost(picturePost, author => author === demoMemberId)

it('updates the comment count on the card of a post after a comment on its own page', async () => {
  const post = findPost(picturePost, author => isFollowed(demoMemberId, author))
  const countBefore = commentsOf(post.content_id).length
  const expectCount = (count: number) =>
    vi.waitFor(async () => {
      const card = (await see(post.content_title)).closest('article')!
      const commentCount = card.querySelector('footer > :nth-child(2)')!
      expect(commentCount.textContent!.trim()).toBe(String(count))
    })
  await openApp('/addon/sow_community/pages/index?is_follow=1')
  await expectCount(countBefore)
  await tap(post.content_title)
  await tap('评论')
  await type('请输入关键字', '已经下单了')
  await tap('发送')
  await see('评论成功')
  await goBack()
  await expectCount(countBefore + 1)
})

const feed = '/addon/sow_community/pages/index'

it('updates the 发现 feed after a post was liked on its own page', async () => {
  const { content_title } = findOwnPost()
  const isLiked = async () => {
    const card = (await see(content_title)).closest('article')!
    return card.querySelector('[aria-pressed]')!.getAttribute('aria-pressed') === 'true'
  }
  await openApp(feed)
  await scrollToEnd()
  const wasLiked = await isLiked()
  await tap(content_title)
  await waitForPage('/addon/sow_community/pages/image/detail')
  const buttonOnOwnPost = '管理'
  await see(buttonOnOwnPost)
  const likeButton = '赞('
  await tap(likeButton)
  await goBack()
  await vi.waitFor(async () => expect(await isLiked()).toBe(!wasLiked))
})

it('removes a post from the 发现 feed after it was deleted on its own page', async () => {
  const { content_title } = findOwnPost()
  await openApp(feed)
  await scrollToEnd()
  await tap(content_title)
  await tap('管理')
  await tap('删除')
  await tap('确定')
  await waitForPage('/addon/sow_community/pages/member')
  await goBack()
  await waitForPage(feed)
  await waitUntilGone(content_title)
})

it.each([
  {
    action: 'adding goods to the favourites',
    page: () => '/addon/shop/pages/goods/detail?goods_id=103',
    path: 'goods/detail',
    button: 'footer [aria-pressed]',
    rename: (name: string) => (findGoods(103)!.detail.goods.goods_name = name),
  },
  {
    action: 'liking a video',
    page: () =>
      `/addon/sow_community/pages/video/detail?content_id=${findPost(videoPost).content_id}`,
    path: 'start_id',
    button: '[aria-label^=赞]',
    rename: (name: string) => (findPost(videoPost).content_title = name),
  },
  {
    action: 'claiming a coupon',
    page: () => '/addon/shop/pages/coupon/list',
    path: 'shop/coupon?',
    button: '[role=link] button',
    rename: (name: string) => (coupons.kinds.find(({ id }) => id === 5)!.title = name),
  },
])(
  'keeps the state of the button after $action, even if the page receives older data later',
  async ({ page, path, button, rename }) => {
    const readButton = () => document.querySelector(button)!.outerHTML
    await openApp(page())
    const buttonBefore = await vi.waitFor(readButton)

    // The page requests its data again, and the member taps before the response arrives.
    const newName = '换了名字'
    rename(newName)
    const releaseStaleResponse = delayResponse(path)
    returnToApp()
    await tap(document.querySelector(button)!)
    await vi.waitFor(() => {
      expect(readButton()).not.toBe(buttonBefore)
      expect(readButton()).not.toContain('loading')
    })
    const buttonAfterTap = readButton()

    // The stale response changes the name, but not the button.
    releaseStaleResponse()
    await see(newName)
    expect(readButton()).toBe(buttonAfterTap)
  },
)
