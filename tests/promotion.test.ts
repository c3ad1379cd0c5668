import { afterEach, expect, it, vi } from 'vitest'
import { applicant } from '../sandbox/little_demon_pusher'
import { memberByMobile, signIn } from '../sandbox/state/members'
import { promotions } from '../sandbox/state/promotions'
import {
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  scrollToEnd,
  see,
  waitUntilGone,
  requestSmsCode,
  tap,
  type,
  returnToApp,
} from './app'

const launch = vi.hoisted(() => ({ text: '' }))
vi.mock('@/platform/host', async original => ({
  ...(await original<object>()),
  getLaunchArguments: async () => launch.text,
}))
const page = (name: string) => `/addon/little_demon_pusher/pages/${name}/index`
afterEach(() => void delete (window as any).mobileApp)

it('applies only if the member confirms, finds an application that got no response, and sets up the tool', async () => {
  const member = memberByMobile(applicant.mobile)!
  member.voucher = '0.00'
  localStorage['app:wapToken'] = JSON.stringify(signIn(member))
  await openApp('/addon/saas_supply_chain/pages/shop/entryPage/index', { signedIn: false })
  await tap('开通岚栖分发')
  await tap('立即开通')
  await see('账户消费券需要超过')
  await tap('知道了')
  // The member gets vouchers outside the app.
  member.voucher = '268.50'
  returnToApp()
  await see('268.5')
  await tap('立即开通')
  await see('免收工具申请费')
  ;(await import('@/platform/pages')).pressBackKey()
  await waitUntilGone('免收工具申请费')
  expect(promotions.byMember[applicant.member_id]).toBeUndefined()
  await tap('立即开通')
  await see('免收工具申请费')
  loseResponseOnce('magic_push/apply')
  await tap('立即开通')
  await see('审核中')
  await goBack()
  await waitForPage('/addon/saas_supply_chain/pages/shop/shop_manage')

  const promotion = promotions.byMember[applicant.member_id]!
  promotion.approvedAt = 0
  await openApp(page('account'), { signedIn: false })
  await tap('每日任务')
  await tap('保存设置')
  await see('请输入每人推广次数')
  await type('请输入每人推广次数', '3')
  await tap(document.querySelector('[role=switch]')!)
  await tap('保存设置')
  await see('设置成功')
  expect(promotion).toMatchObject({
    is_open: 1,
    push_type: 2,
    everyone_times: '3',
    push_platform: '1,2,3',
  })
})

it('keeps saved settings instead of the defaults, and masks the password', async () => {
  await openApp(page('account'))
  await tap('保存设置')
  await see('设置成功')
  expect(promotions.byMember[1001]).toMatchObject({
    is_open: 1,
    push_type: 2,
    everyone_times: 2,
    push_platform: '1,2',
  })
  await waitUntilGone('Push@1001')
  await tap('••••')
  await see('Push@1001')
  // Mask the password again after leaving the page, as someone else may use the phone next.
  await (await import('@/platform/pages')).navigateTo('/app/pages/setting/index')
  await goBack()
  await waitUntilGone('Push@1001')
})

it.each([
  ['{"planet_id":"A"}', 'matrix_list', 'A', true],
  ['B', 'authorization', 'B', false],
  ['12345', 'authorization', 'A', true],
])('for the launch arguments %s, opens the page %s', async (text, next, stored, staysSignedIn) => {
  launch.text = text
  localStorage['app:planet_id'] = '"A"'
  await openApp(page('entryPage'))
  await waitForPage(page(next))
  expect([localStorage['app:planet_id'], !!localStorage.getItem('app:wapToken')]).toEqual([
    `"${stored}"`,
    staysSignedIn,
  ])
})

it('accepts an authorisation only from the host app, and lists the tasks of its account', async () => {
  const answer = (data: unknown, source: unknown = window) =>
    dispatchEvent(
      Object.defineProperty(
        new MessageEvent('message', { data: { event: 'oauth_result', data } }),
        'source',
        { value: source },
      ),
    )
  await openApp(page('authorization'), { signedIn: false })
  await see('使用星球号授权登录')
  // Any website can embed the app in a frame.
  const frame = {}
  vi.stubGlobal('parent', frame)
  answer({ error_code: 0, planet_id: 'stranger' }, frame)
  vi.stubGlobal('parent', window)
  Object.assign(window, { mobileApp: { postMessage() {} } })
  answer({ error_code: 0, planet_id: 'stranger' }, {})
  answer({ error_code: '0', planet_id: 'text' })
  await see('授权失败')
  expect(localStorage.getItem('app:planet_id')).toBeNull()
  answer('{"error_code":-1002,"planet_id":"77"}')
  await waitForPage(`${page('matrix_list')}?planet_id=77`)
  await tap('知道了')
  await see('金豆处理中')
  await scrollToEnd()
  await see('没有更多了')
  await tap('已完成(3)')
  await see('青丝造型（武林店）')
})

it('signs a visitor in by SMS code, and opens the promotion of the activity code', async () => {
  const open = vi.fn<(url: string) => Window>(() => window)
  vi.stubGlobal('open', open)
  await openApp(
    `${page('code_authorization')}?extend=${encodeURIComponent('{\\"apply_id\\":7}')}`,
    { signedIn: false },
  )
  await type('请输入手机号码', '13800138000')
  // `type` waits until the field is enabled. Fill it in before the captcha opens, whose field has
  // the same placeholder.
  await type('请输入验证码', '1234')
  await requestSmsCode()
  await tap('我已阅读并同意')
  await tap('立即登录')
  await vi.waitFor(() => expect(open.mock.calls[0][0]).toContain('/partner/promotion/7'))
  expect(localStorage['app:auth_planet_id']).toBe('"91001"')
})
