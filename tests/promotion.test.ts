import { afterEach, expect, it, vi } from 'vitest'
import { applicant } from '../sandbox/little_demon_pusher'
import { memberByMobile, signIn } from '../sandbox/state/members'
import { promotions } from '../sandbox/state/promotions'
import {
  getLocalItem,
  goBack,
  loseResponseOnce,
  navigateTo,
  openApp,
  pressBackKey,
  requestSmsCode,
  returnToApp,
  scrollToEnd,
  see,
  setLocalItem,
  tap,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const host = vi.hoisted(() => ({ launchArguments: '' }))
vi.mock('@/platform/host', async original => ({
  ...(await original<object>()),
  getLaunchArguments: async () => host.launchArguments,
}))
const page = (name: string) => `/addon/little_demon_pusher/pages/${name}/index`
afterEach(() => void delete (window as any).mobileApp)

/** Signs in a member who can apply for the tool, and taps the button that applies. */
async function tapApply(voucher: string) {
  const member = memberByMobile(applicant.mobile)!
  member.voucher = voucher
  setLocalItem('wapToken', signIn(member))
  await openApp('/addon/saas_supply_chain/pages/shop/entryPage/index', { signedIn: false })
  await tap('开通岚栖分发')
  await tap('立即开通')
  return member
}
const enoughVouchers = '268.50'
const findPromotion = () => promotions.byMember[applicant.member_id]

it('requires vouchers for the tool, and notices new ones when the member returns to the app', async () => {
  const member = await tapApply('0.00')
  await see('账户消费券需要超过')
  await tap('知道了')
  member.voucher = enoughVouchers
  returnToApp()
  await see('268.5')
  await tap('立即开通')
  await see('免收工具申请费')
})

it('does not apply for the tool if the back key closes the confirmation', async () => {
  await tapApply(enoughVouchers)
  await see('免收工具申请费')
  await pressBackKey()
  await waitUntilGone('免收工具申请费')
  expect(findPromotion()).toBeUndefined()
})

it('applies for the tool even if the response is lost, and stores its first settings after the approval', async () => {
  await tapApply(enoughVouchers)
  await see('免收工具申请费')
  loseResponseOnce('magic_push/apply')
  await tap('立即开通')
  await see('审核中')
  await goBack()
  await waitForPage('/addon/saas_supply_chain/pages/shop/shop_manage')

  const promotion = findPromotion()!
  const longAgo = 0
  promotion.approvedAt = longAgo
  await openApp(page('account'), { signedIn: false })
  await tap('每日任务')
  await tap('保存设置')
  await see('请输入每人推广次数')
  await type('请输入每人推广次数', '3')
  const activeSwitch = document.querySelector('[role=switch]')!
  await tap(activeSwitch)
  await tap('保存设置')
  await see('设置成功')
  expect(promotion).toMatchObject({
    is_open: 1,
    push_type: 2,
    everyone_times: '3',
    push_platform: '1,2,3',
  })
})

it('keeps saved settings instead of the defaults', async () => {
  await openApp(page('account'))
  await tap('保存设置')
  await see('设置成功')
  // By default, all three platforms are selected.
  expect(promotions.byMember[1001]).toMatchObject({
    is_open: 1,
    push_type: 2,
    everyone_times: 2,
    push_platform: '1,2',
  })
})

it('shows the password only after a tap, and masks it again when the member leaves the page', async () => {
  await openApp(page('account'))
  await see('••••')
  await waitUntilGone('Push@1001')
  await tap('••••')
  await see('Push@1001')
  await navigateTo('/app/pages/setting/index')
  await goBack()
  await see('••••')
  await waitUntilGone('Push@1001')
})

it.each([
  {
    user: 'the same member',
    launchArguments: '{"planet_id":"A"}',
    opens: 'matrix_list',
    storedId: 'A',
    staysSignedIn: true,
  },
  {
    user: 'another member',
    launchArguments: 'B',
    opens: 'authorization',
    storedId: 'B',
    staysSignedIn: false,
  },
  {
    user: 'nobody, as the ID is invalid',
    launchArguments: '12345',
    opens: 'authorization',
    storedId: 'A',
    staysSignedIn: true,
  },
])(
  'opens the page $opens if the host app was started by $user',
  async ({ launchArguments, opens, storedId, staysSignedIn }) => {
    host.launchArguments = launchArguments
    setLocalItem('planet_id', 'A')
    await openApp(page('entryPage'))
    await waitForPage(page(opens))
    expect(getLocalItem('planet_id')).toBe(storedId)
    expect(getLocalItem('wapToken') !== null).toBe(staysSignedIn)
  },
)

function sendAuthorisation(data: unknown, source: unknown = window) {
  const message = new MessageEvent('message', { data: { event: 'oauth_result', data } })
  Object.defineProperty(message, 'source', { value: source })
  dispatchEvent(message)
}
const enterHostApp = () => Object.assign(window, { mobileApp: { postMessage() {} } })

it('accepts an authorisation only from the host app, and only if it is valid', async () => {
  await openApp(page('authorization'), { signedIn: false })
  await see('使用星球号授权登录')

  // Any website can embed the app in a frame.
  const embeddingWebsite = {}
  vi.stubGlobal('parent', embeddingWebsite)
  sendAuthorisation({ error_code: 0, planet_id: 'stranger' }, embeddingWebsite)
  vi.stubGlobal('parent', window)

  // In the host app, other windows and invalid results are ignored, too.
  enterHostApp()
  const otherWindow = {}
  sendAuthorisation({ error_code: 0, planet_id: 'stranger' }, otherWindow)
  sendAuthorisation({ error_code: '0', planet_id: 'text' })
  await see('授权失败')
  expect(getLocalItem('planet_id')).toBeNull()
})

it('lists the tasks of the account that the host app has authorised', async () => {
  enterHostApp()
  await openApp(page('authorization'), { signedIn: false })
  await see('使用星球号授权登录')
  // The result may be text instead of an object. The code -1002 is a success, like 0.
  sendAuthorisation('{"error_code":-1002,"planet_id":"77"}')
  await waitForPage(`${page('matrix_list')}?planet_id=77`)
  await tap('知道了')
  await see('金豆处理中')
  await scrollToEnd()
  await see('没有更多了')
  await tap('已完成(3)')
  await see('青丝造型（武林店）')
})

it('signs a visitor in by SMS code, and opens the promotion of the activity code', async () => {
  const openWindow = vi.fn<(url: string) => Window>(() => window)
  vi.stubGlobal('open', openWindow)
  const activityCode = encodeURIComponent('{\\"apply_id\\":7}')
  await openApp(`${page('code_authorization')}?extend=${activityCode}`, { signedIn: false })
  await type('请输入手机号码', '13800138000')
  // `type` waits until the field is enabled. Fill it in before the captcha opens, whose field has
  // the same placeholder.
  await type('请输入验证码', '1234')
  await requestSmsCode()
  await tap('我已阅读并同意')
  await tap('立即登录')
  await vi.waitFor(() => expect(openWindow.mock.calls[0][0]).toContain('/partner/promotion/7'))
  expect(getLocalItem('auth_planet_id')).toBe('91001')
})
