/*
 * Tests the member tab of the shop: what it shows to a member, how it treats a visitor, and the
 * dialogs it opens for a payment password, an invitation code and the scanner. `openMemberTab`
 * stores a session before the app starts, while the tests for visitors open the same page without
 * one. Several tests change the member in the sandbox first, because the page decides from that
 * data which dialog to show.
 */
import { expect, it, vi } from 'vitest'
import { pageConfigs } from '../sandbox/app/pages'
import { memberByMobile, signIn } from '../sandbox/state/members'
import { orders, type Order } from '../sandbox/state/orders'
import {
  delayResponse,
  demoMember,
  getLocalItem,
  goBack,
  navigateTo,
  openApp,
  pressBackKey,
  refuseOnce,
  see,
  setLocalItem,
  sleep,
  tap,
  tapByLabel,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const memberTab = '/addon/shop/pages/member/index'
const memberWithoutInviter = '13900139000'
/**
 * Signs in by storing the token and the member's ID, as the app would find them from an earlier
 * visit. Hence `signedIn: false`: the session is already in place.
 */
async function openMemberTab(mobile = '13800138000') {
  const member = memberByMobile(mobile)!
  setLocalItem('wapToken', signIn(member))
  setLocalItem('auth_planet_id', member.planet_id)
  await openApp(memberTab, { signedIn: false })
}

it('shows the ID and the balances of the member', async () => {
  const { planet_id, voucher, gold_bean } = demoMember()
  await openMemberTab()
  await see(`星球号：${planet_id}`)
  await see(voucher)
  await see(gold_bean.toFixed(2))
})

it('shows the configured background picture', async () => {
  const memberTabId = 3
  // Has to be set before the page opens and loads its configuration.
  pageConfigs[memberTabId] = { person_bk_image: 'upload/banner/sun.png' }
  await openMemberTab()
  await vi.waitFor(() =>
    expect(document.querySelector('[style*="upload/banner/sun.png"]')).not.toBeNull(),
  )
})

it('counts the orders of a status up to 99', async () => {
  const unpaid = '1'
  const isUnpaid = ({ status, trade_type }: Order) => status === unpaid && trade_type === 'shop'
  const unpaidOrder = orders.list.find(isUnpaid)!
  // With the original order, this makes at least 101 unpaid shop orders, which is above the limit
  // of 99.
  for (let count = 0; count < 100; count++) orders.list.push({ ...unpaidOrder })
  await openMemberTab()
  await see('99+')
})

it('opens the orders of a status', async () => {
  const shipped = 3
  await openMemberTab()
  await tap('待收货')
  await waitForPage(`/addon/shop/pages/order/list?status=${shipped}`)
})

it('redirects a visitor to the sign-in, instead of asking for an invitation code', async () => {
  // Another page has sent the visitor here to enter an invitation code.
  setLocalItem('is_invitation_code', 1)
  await openApp(memberTab, { signedIn: false })
  await waitForPage('/app/pages/auth/verification')
  // The app deletes this flag, so that it does not ask for an invitation code after the sign-in.
  expect(getLocalItem('is_invitation_code')).toBeNull()
})

it('offers the sign-in again to a visitor who has left it', async () => {
  await openApp(memberTab, { signedIn: false })
  await tap('登录/注册')
  await waitForPage('/app/pages/auth/verification')
  await tapByLabel('返回')
  await waitForPage(memberTab)
  // Repeats the first tap, because having opened and left the sign-in once must not block it.
  await tap('登录/注册')
  await waitForPage('/app/pages/auth/verification')
})

it('requires a member without a payment password to set one of six digits', async () => {
  const member = demoMember()
  member.pay_password = ''
  await openMemberTab()
  await see('首次使用，请设置6位支付密码')
  // The back key does not close the dialog.
  await pressBackKey()
  // The dialog stays open through two rejected entries: an empty one, then 123, which has three
  // digits instead of six.
  await tap('确定')
  await see('支付密码不能为空')

  await type('请输入支付密码', '123')
  await tap('确定')
  await see('支付密码必须是6位数字')

  await type('请输入支付密码', '246810')
  await tap('确定')
  await see('操作成功')
  await waitUntilGone('首次使用，请设置6位支付密码')
  expect(member.pay_password).toBe('246810')
})

it('closes the payment password dialog if the session ends before the password is set', async () => {
  demoMember().pay_password = ''
  await openMemberTab()
  // Code 401 ends the session, so the page leads to the sign-in instead of just showing the
  // message.
  refuseOnce('setPwd', '请先登录', 401)
  await type('请输入支付密码', '246810')
  await tap('确定')
  await waitForPage('/app/pages/auth/verification')
  await goBack()
  await waitForPage(memberTab)
  await waitUntilGone('首次使用，请设置6位支付密码')
})

it("does not ask a visitor for the former member's payment password", async () => {
  demoMember().pay_password = ''
  // Holds back the answer about the former member's password until the session has been cleared,
  // so that it reaches a page without a member.
  const releaseCheck = delayResponse('validatePwd')
  await openMemberTab()
  await see('我的订单')
  const { useMemberStore } = await import('@/stores/member')
  useMemberStore().clearSession()
  releaseCheck()
  // Wait until the dialog would have opened.
  await sleep(50)
  // This also succeeds if the dialog never opened, which is why the pause above is needed.
  await waitUntilGone('首次使用，请设置6位支付密码')
})

it('requires a valid invitation code before it opens the promotion page', async () => {
  await openMemberTab(memberWithoutInviter)
  await tap('全民推广')
  await see('绑定邀请码')
  async function enterCode(code: string) {
    await type('请输入邀请码', code)
    await tap('确定')
  }
  // All three attempts use the same open dialog, so a rejected code must not close it. A single
  // space counts as no code.
  for (const { invalidCode, message } of [
    { invalidCode: ' ', message: '请输入邀请码' },
    { invalidCode: 'LX1002', message: '不能绑定自己' },
    { invalidCode: 'LX1000', message: '邀请码已被使用' },
  ]) {
    await enterCode(invalidCode)
    await see(message)
  }

  const validCode = 'LX1001'
  await enterCode(validCode)
  await see('绑定成功')
  await waitForPage('/addon/shop/pages/recommend/recommend')
  // The code has to be stored with the member, not just accepted by the page.
  expect(memberByMobile(memberWithoutInviter)!.bind_code).toBe(validCode)
})

it.each([
  { action: 'the back key', closeScanner: pressBackKey, nextText: '我的订单' },
  {
    action: 'a page that a link opens',
    closeScanner: () => navigateTo('/app/pages/setting/index'),
    nextText: '关于我们',
  },
])('closes the scanner with $action', async ({ closeScanner, nextText }) => {
  await openMemberTab()
  await see('我的订单')
  await tapByLabel('扫一扫')
  await see('从相册选择')
  // The scanner is open once it has hidden the page below.
  await vi.waitUntil(() => document.querySelector('[data-page][aria-hidden]'))
  // Both ways of closing have to report success by resolving to true.
  expect(await closeScanner()).toBe(true)
  await waitUntilGone('从相册选择')
  await see(nextText)
})
