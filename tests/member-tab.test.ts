import { expect, it, vi } from 'vitest'
import { pageConfigs } from '../sandbox/app/pages'
import { accounts, memberByMobile, signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import {
  goBack,
  setLocalItem,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
} from './app'

const tab = '/addon/shop/pages/member/index'
async function openAs(mobile: string) {
  const member = memberByMobile(mobile)!
  setLocalItem('wapToken', signIn(member))
  setLocalItem('auth_planet_id', member.planet_id)
  await openApp(tab, { signedIn: false })
}

it("shows a member's balances and the number of their orders by status", async () => {
  pageConfigs[3] = { person_bk_image: 'upload/banner/sun.png' }
  orders.list.push(
    ...Array.from({ length: 99 }, () => ({
      ...orders.list.find(({ order_id }) => order_id === 5001)!,
    })),
  )
  await openAs('13800138000')
  await see('星球号：91001')
  await see('268.50')
  await see('36.00')
  await see('99+')
  await vi.waitFor(() =>
    expect(document.querySelector('[style*="upload/banner/sun.png"]')).toBeTruthy(),
  )
  await tap('待收货')
  await waitForPage('/addon/shop/pages/order/list?status=3')
})

it('always leads a visitor to the sign-in, even if the tab was opened to enter an invitation code', async () => {
  setLocalItem('is_invitation_code', 1)
  await openApp(tab, { signedIn: false })
  await waitForPage('/app/pages/auth/verification')
  expect(localStorage.getItem('app:is_invitation_code')).toBeNull()
  await tap(document.querySelector('[data-page="app/pages/auth/verification"] [aria-label=返回]')!)
  await tap('登录/注册')
  await waitForPage('/app/pages/auth/verification')
})

it('requires a member without a payment password to set one', async () => {
  accounts.members[0].pay_password = ''
  await openAs('13800138000')
  await see('首次使用，请设置6位支付密码')
  ;(await import('@/platform/pages')).pressBackKey()
  await tap('确定')
  await see('支付密码不能为空')
  await type('请输入支付密码', '123')
  await tap('确定')
  await see('支付密码必须是6位数字')
  await type('请输入支付密码', '246810')
  await tap('确定')
  await see('操作成功')
  await waitUntilGone('请输入支付密码')
  expect(accounts.members[0].pay_password).toBe('246810')
})

it('closes the payment password dialog if the session ends before the password is set', async () => {
  accounts.members[0].pay_password = ''
  await openAs('13800138000')
  refuseOnce('setPwd', '请先登录', 401)
  await type('请输入支付密码', '246810')
  await tap('确定')
  await waitForPage('/app/pages/auth/verification')
  await goBack()
  await waitForPage(tab)
  await waitUntilGone('请输入支付密码')
})

it('asks for an invitation code before opening the promotion page', async () => {
  await openAs('13900139000')
  await tap('全民推广')
  await see('绑定邀请码')
  for (const [code, message] of [
    [' ', '请输入邀请码'],
    ['LX1002', '不能绑定自己'],
    ['LX1000', '邀请码已被使用'],
    ['LX1001', '绑定成功'],
  ]) {
    await type('请输入邀请码', code)
    await tap('确定')
    await see(message)
  }
  await waitForPage('/addon/shop/pages/recommend/recommend')
  expect(memberByMobile('13900139000')!.bind_code).toBe('LX1001')
})

it.each<[string, (pages: typeof import('@/platform/pages')) => unknown, string]>([
  ['the back key', pages => pages.pressBackKey(), '我的订单'],
  ['a page that a link opens', pages => pages.navigateTo('/app/pages/setting/index'), '关于我们'],
])('closes the scanner with %s', async (_, leave, text) => {
  await openAs('13800138000')
  await see('我的订单')
  await tap(document.querySelector('[aria-label=扫一扫]')!)
  await see('从相册选择')
  await vi.waitUntil(() => document.querySelector('[data-page][aria-hidden]'))
  expect(await leave(await import('@/platform/pages'))).toBe(true)
  await waitUntilGone('从相册选择')
  await see(text)
})
