import { expect, it, vi } from 'vitest'
import { accounts, memberByMobile, signIn } from '../sandbox/state/members'
import { endpoints } from '@/config/endpoints'
import {
  goBack,
  setLocalItem,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  requestSmsCode,
  tap,
  type,
  getLocalItem,
  delayRequest,
} from './app'

const memberTab = '/addon/shop/pages/member/index'
const whoIsIn = () => accounts.sessions[getLocalItem('wapToken')]
const visit = (path: string) => openApp(path, { signedIn: false })
/** The form's submit button: its text also appears elsewhere on the page. */
const submit = (word: string) =>
  tap(
    [...document.querySelectorAll('[type=submit]')].findLast(
      button => button.textContent?.trim() === word,
    )!,
  )

it('switches to another account of the same phone number, and stays in the current account if that fails', async () => {
  await openApp('/addon/shop/pages/switch/index')
  refuseOnce('switch_sub_account', '繁忙')
  await tap('岚小栖的小店')
  await see('切换失败')
  expect(whoIsIn()).toBe(1001)
  await tap('岚小栖的小店')
  await see('切换成功')
  await waitForPage(memberTab)
  expect([
    whoIsIn(),
    getLocalItem('saas_token'),
    getLocalItem('auth_planet_id'),
    getLocalItem('auth_info'),
  ]).toEqual([
    1003,
    getLocalItem('wapToken'),
    '91003',
    { mobile: '13800138000', country_code: '86' },
  ])
  await see('星球号：91003')
})

it('signs in by user name once the agreements are accepted, and keeps no data of the previous member', async () => {
  setLocalItem('auth_planet_id', '91001')
  await openApp('/app/pages/auth/login')
  await type('请输入账号', '13900139000')
  await type('请输入密码', '123456')
  await submit('登录')
  await see('用户协议及隐私保护')
  await tap('同意并登录')
  await waitForPage(memberTab)
  expect([whoIsIn(), getLocalItem('auth_planet_id'), getLocalItem('auth_info').mobile]).toEqual([
    1002,
    null,
    '13900139000',
  ])
})

it('offers registration for an unknown phone number, and signs the new member in', async () => {
  await visit('/app/pages/auth/login?type=mobile')
  await type('请输入手机验证码', '1234')
  await submit('登录')
  await see('请输入手机号码')
  await type('请输入手机号码', '13511112222')
  await submit('登录')
  await tap('前往注册')
  await waitForPage('/app/pages/auth/register?type=mobile&mobile=13511112222')
  await type('请输入手机验证码', '1234')
  await tap('获取验证码')
  await see('请先阅读并同意协议')
  await tap('我已阅读并同意')
  await requestSmsCode()
  await submit('注册')
  await waitForPage(memberTab)
  const member = memberByMobile('13511112222')!
  expect([whoIsIn(), getLocalItem('auth_planet_id')]).toEqual([member.member_id, member.planet_id])
})

it('registers by user name and password', async () => {
  await visit('/app/pages/auth/register?type=username')
  await type('请输入密码', 'abc123')
  await type('请再次确认密码', 'abc123')
  await tap('我已阅读并同意')
  for (const [name, message] of [
    ['123456', '账号不能是纯数字'],
    ['lanxi_shop', '该账号已存在'],
  ]) {
    await type('请输入账号', name)
    await submit('注册')
    await see(message)
  }
  await type('请输入账号', 'shanjian')
  await submit('注册')
  await waitForPage(memberTab)
  expect(accounts.members.find(one => one.member_id === whoIsIn())?.username).toBe('shanjian')
})

it('signs a visitor in through WeChat, and asks them to bind a phone number the first time', async () => {
  vi.doMock('@/platform/wechat', () => ({ wechatAuthorize: async () => 'code' }))
  for (const isKnown of [false, true]) {
    localStorage.clear()
    await visit('/app/pages/auth/index')
    const { useSystemStore } = await import('@/stores/system')
    await vi.waitFor(() => expect(useSystemStore().initStatus).toBe('finish'))
    useSystemStore().appConfig.wechat_app_id = 'wx1'
    const arrive = delayRequest('wxapp/login')
    await tap('微信登录')
    await see('登录中')
    arrive()
    if (!isKnown) {
      await waitForPage('/app/pages/auth/bind?register_type=wechat')
      await type('请输入手机号码', '13900139000')
      await type('请输入手机验证码', '1234')
      await tap('我已阅读并同意')
      await requestSmsCode()
      await submit('绑定')
    }
    await waitForPage(memberTab)
    expect(whoIsIn()).toBe(1002)
  }
  vi.doUnmock('@/platform/wechat')
})

it('signs in the member whom a host app has authorised, and accepts the authorisation code only once', async () => {
  const page = '/addon/authorization/pages/authorization/index?planet_id=91003&auth_code=20260601'
  setLocalItem('pid', 88)
  setLocalItem('privacy_consent', '1')
  await openApp(page)
  await tap('星球授权登录')
  await see('请阅读并同意协议')
  await tap('我已仔细阅读并同意')
  await tap('星球授权登录')
  await see('该授权属于会员 138****8000，是否以该会员的身份登录？')
  expect([whoIsIn(), getLocalItem('pid')]).toEqual([1001, 88])
  // Delay the member's record. The sign-in must not wait for it, because the storage was cleared
  // and there is no previous member to compare with.
  delayRequest('member/member')
  await tap('确定')
  await vi.waitFor(() => expect(whoIsIn()).toBe(1003), 4000)
  await waitForPage('/addon/shop/pages/goods/cart')
  expect([
    whoIsIn(),
    getLocalItem('auth_planet_id'),
    getLocalItem('auth_info').mobile,
    getLocalItem('pid'),
    getLocalItem('privacy_consent'),
  ]).toEqual([1003, '91003', '13800138000', null, '1'])
  setLocalItem('pid', 99)
  await openApp(page)
  await tap('我已仔细阅读并同意')
  await tap('星球授权登录')
  await see('授权码无效或已使用')
  expect([whoIsIn(), getLocalItem('pid')]).toEqual([1001, 99])
})

it('signs out, also when an account deletion was refused or its outcome is unconfirmed', async () => {
  await openApp('/app/pages/setting/index?isReturn=true')
  await tap('退出登录')
  await waitForPage('/app/pages/auth/verification')
  expect(getLocalItem('wapToken')).toBeNull()

  await openApp('/app/pages/setting/index')
  refuseOnce('lock_account', '还有未完成的订单')
  await tap('注销账户')
  await tap('确认删除')
  await waitForPage('/app/pages/auth/verification')
  await see('还有未完成的订单')
  expect(memberByMobile('13800138000')?.member_id).toBe(1001)

  await openApp('/app/pages/setting/index')
  loseResponseOnce('lock_account')
  await tap('注销账户')
  await tap('确认删除')
  await see('注销结果尚未确认')
})

it('asks a member without a phone number to bind one before resetting a password', async () => {
  accounts.members[0].mobile = ''
  await openApp('/app/pages/setting/index')
  await tap('重置支付密码')
  await waitForPage('/app/pages/auth/bind')

  // The session ends and the app restarts. Binding must ask the member to sign in again, not create
  // another account.
  localStorage.removeItem('app:wapToken')
  setLocalItem('openid', 'wx-member')
  await openApp('/app/pages/auth/bind', { signedIn: false })
  await type('请输入手机号码', '13511112222')
  await type('请输入手机验证码', '1234')
  await tap('我已阅读并同意')
  await requestSmsCode()
  for (const _ of ['first', 'again']) {
    await submit('绑定')
    await waitForPage('/app/pages/auth/verification')
    await goBack()
    await waitForPage('/app/pages/auth/bind')
  }
  expect(memberByMobile('13511112222')).toBeUndefined()
})

it("requires consent to the agreements if the shop's login settings fail to load", async () => {
  refuseOnce(endpoints.loginConfig, '繁忙')
  await visit('/app/pages/auth/verification')
  await type('请输入手机号', '13800138000')
  await tap('下一步')
  await see('请先阅读并同意用户协议和隐私协议')
  await see('我已阅读并同意')
})

it('offers a login password reset to main accounts only, and turns the professional mode off', async () => {
  setLocalItem('pro_type', 1)
  setLocalItem('wapToken', signIn(accounts.members[2]))
  await openApp('/app/pages/setting/index?isReturn=true', { signedIn: false })
  await see('重置支付密码')
  await waitUntilGone('重置登录密码')
  await tap(document.querySelector('[aria-label=岚栖Pro][aria-checked=true]')!)
  expect(getLocalItem('pro_type')).toBe(0)
  await tap(document.querySelector('[aria-label=返回]')!)
  await waitForPage(memberTab)
})
