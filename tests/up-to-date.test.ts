import { expect, it, vi } from 'vitest'
import { verification } from '../sandbox/app/verify'
import { refunds } from '../sandbox/refunds'
import { commentsOf } from '../sandbox/state/comments'
import { community, isFollowed } from '../sandbox/state/community'
import { coupons } from '../sandbox/state/coupons'
import { findGoods } from '../sandbox/state/goods'
import { accounts } from '../sandbox/state/members'
import {
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  tapByLabel,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  delayResponse,
} from './app'

it.each([
  {
    what: 'a cancelled order of a partner',
    path: 'order_cancel',
    async act() {
      await openApp('/addon/cps/pages/order/index?channel=fresh-flower')
      await tap(
        await vi.waitUntil(() =>
          [...document.querySelectorAll('[role=tab]')].find(tab =>
            tab.textContent!.includes('待配送'),
          ),
        ),
      )
      await tap('取消订单')
      return '确定'
    },
    async seen() {
      await waitUntilGone('您确定要取消订单？')
      await see('暂无数据')
    },
  },
  {
    what: 'a code that was used at the counter',
    path: 'verify',
    async act() {
      await openApp('/app/pages/verify/verify?code=10086001')
      await tap('确认核销')
      return '确定'
    },
    async seen() {
      await waitForPage('/app/pages/verify/detail')
      expect(verification.tickets[0].is_used).toBe(1)
    },
  },
  {
    what: 'a first pay password, whose question has no way out',
    path: 'setPwd',
    async act() {
      accounts.members[0].pay_password = ''
      await openApp('/addon/shop/pages/member/index')
      await type('请输入支付密码', '246810')
      return '确定'
    },
    seen: () => waitUntilGone('请输入支付密码'),
  },
  {
    what: 'a bound invitation code',
    path: 'bind_invite_code',
    async act() {
      accounts.members[0].bind_code = ''
      await openApp('/addon/shop/pages/member/index')
      await tap('全民推广')
      await type('请输入邀请码', 'LX1002')
      return '确定'
    },
    async seen() {
      await see('绑定成功')
      await waitForPage('/addon/shop/pages/recommend/recommend')
    },
  },
  {
    what: 'goods that have been sent back',
    path: 'refund/delivery',
    async act() {
      const { order_refund_no } = refunds.list.find(({ status }) => status === '2')!
      await openApp(
        `/addon/shop/pages/refund/detail?type=logistics&order_refund_no=${order_refund_no}`,
      )
      await type('请输入物流公司', '岚山速运')
      await type('请输入物流单号', 'LS1')
      return '提交'
    },
    seen: () => waitForPage('/addon/shop/pages/refund/list'),
  },
  {
    what: 'a deleted avatar',
    path: 'avatar_del',
    async act() {
      await openApp('/addon/cjszr/pages/assets/index')
      await see('带货达人')
      await tapByLabel('更多：带货达人')
      await tap('删除')
      return '确定'
    },
    seen: () => waitUntilGone('带货达人'),
  },
  {
    what: 'a deleted booking person',
    path: 'member/del',
    async act() {
      await openApp('/addon/teethClean/pages/credentialsList/index')
      await tap('删除')
      await see('确定要删除')
      return '确定'
    },
    seen: () => see('暂无预约人'),
  },
  {
    what: 'goods that have left the favourites',
    path: 'goods/collect',
    method: 'PUT',
    async act() {
      await openApp('/addon/shop/pages/goods/collect')
      await tap('管理')
      await tapByLabel('智能运动手表')
      return '取消收藏'
    },
    seen: () => waitUntilGone('智能运动手表'),
  },
  {
    what: 'a deleted address',
    path: 'member/address/',
    method: 'DELETE',
    async act() {
      await openApp('/app/pages/member/address')
      await tap('删除')
      await see('确定要删除该地址吗')
      return '确定'
    },
    async seen() {
      await waitUntilGone('林爷爷')
      await waitUntilGone('确定要删除该地址吗')
    },
  },
  {
    what: 'goods that have left the cart',
    path: 'cart/delete',
    method: 'PUT',
    async act() {
      await openApp('/addon/shop/pages/goods/shopping')
      await tap('管理')
      await tapByLabel('补贴款平板电脑')
      return '删除'
    },
    seen: () => waitUntilGone('补贴款平板电脑'),
  },
])('shows $what even if the response was lost', async ({ path, method, act, seen }) => {
  const button = await act()
  loseResponseOnce(path, method)
  await tap(button)
  await seen()
})

it('updates the comment count on the card of the post', async () => {
  const { content_title, content_id } = community.posts.find(
    one => isFollowed(1001, one.member_id) && one.content_type === 1 && !one.status,
  )!
  const count = commentsOf(content_id).length
  await openApp('/addon/sow_community/pages/index?is_follow=1')
  const card = async () =>
    (await see(content_title)).closest('article')!.querySelector('footer > :nth-child(2)')!
      .textContent
  expect(await card()).toBe(String(count))
  await tap(content_title)
  await tap('评论')
  await type('请输入关键字', '已经下单了')
  await tap('发送')
  await see('评论成功')
  await goBack()
  await vi.waitFor(async () => expect(await card()).toBe(String(count + 1)))
})

it('updates the 发现 feed after a post was liked or deleted on its own page', async () => {
  const { content_title } = community.posts.find(
    one => one.member_id === 1001 && one.content_type === 1 && !one.status,
  )!
  await openApp('/addon/sow_community/pages/index')
  await scrollToEnd()
  const heart = async () =>
    (await see(content_title)).closest('article')!.querySelector('[aria-pressed]')!
  const wasLiked = (await heart()).getAttribute('aria-pressed')
  await tap(content_title)
  await waitForPage('/addon/sow_community/pages/image/detail')
  await see('管理')
  await tap([...document.querySelectorAll('footer [aria-pressed]')].at(-1)!)
  await goBack()
  await vi.waitFor(async () =>
    expect((await heart()).getAttribute('aria-pressed')).not.toBe(wasLiked),
  )

  await tap(content_title)
  await tap('管理')
  await tap('删除')
  await tap('确定')
  await waitForPage('/addon/sow_community/pages/member')
  await goBack()
  await waitForPage('/addon/sow_community/pages/index')
  await waitUntilGone(content_title)
})

const video = () => community.posts.find(one => one.content_type === 2 && !one.status)!
it.each([
  {
    what: 'goods among the favourites',
    address: () => '/addon/shop/pages/goods/detail?goods_id=103',
    path: 'goods/detail',
    button: 'footer [aria-pressed]',
    rename: (name: string) => (findGoods(103)!.detail.goods.goods_name = name),
  },
  {
    what: 'the heart of a video',
    address: () => `/addon/sow_community/pages/video/detail?content_id=${video().content_id}`,
    path: 'start_id',
    button: '[aria-label^=赞]',
    rename: (name: string) => (video().content_title = name),
  },
  {
    what: 'a coupon',
    address: () => '/addon/shop/pages/coupon/list',
    path: 'shop/coupon?',
    button: '[role=link] button',
    rename: (name: string) => (coupons.kinds.find(({ id }) => id === 5)!.title = name),
  },
])(
  'keeps the new state of $what if an older response arrives after the tap',
  async ({ address, path, button, rename }) => {
    await openApp(address())
    const look = () => document.querySelector(button)!.outerHTML
    const before = await vi.waitFor(look)
    rename('换了名字')
    const release = delayResponse(path)
    returnToApp()
    await tap(document.querySelector(button)!)
    await vi.waitFor(() => {
      expect(look()).not.toBe(before)
      expect(look()).not.toContain('loading')
    })
    const after = look()
    release()
    await see('换了名字')
    expect(look()).toBe(after)
  },
)
