import { expect, it, onTestFinished, vi } from 'vitest'
import { accounts, memberById, memberByMobile } from '../sandbox/state/members'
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
  demoMember,
  openAppAs,
  tapByLabel,
} from './app'

const memberTab = '/addon/shop/pages/member/index'
const demoMemberId = 1001
const otherMember = { memberId: 1002, phone: '13900139000' }
/** Another account with the demo member's phone number. */
const subAccountId = 1003

/** The signed-in member, as the app has stored them. */
const storedSession = () => ({
  memberId: accounts.sessions[getLocalItem('wapToken')],
  planetId: getLocalItem('auth_planet_id'),
  phone: getLocalItem('auth_info')?.mobile,
})
const openAsVisitor = (path: string) => openApp(path, { signedIn: false })
/** Taps the form's submit button. Its text also appears elsewhere on the page. */
const submitForm = (buttonText: string) =>
  tap(
    [...document.querySelectorAll('[type=submit]')].findLast(
      button => button.textContent?.trim() === buttonText,
    )!,
  )

it('switches to another account of the same phone number, and stays in the current account if that fails', async () => {
  await openApp('/addon/shop/pages/switch/index')
  refuseOnce('switch_sub_account', '繁忙')
  await tap('岚小栖的小店')
  await see('切换失败')
  expect(storedSession().memberId).toBe(demoMemberId)

  await tap('岚小栖的小店')
  await see('切换成功')
  await waitForPage(memberTab)
  await see('星球号：91003')
  expect(storedSession()).toEqual({
    memberId: subAccountId,
    planetId: '91003',
    phone: '13800138000',
  })
  expect(getLocalItem('auth_info').country_code).toBe('86')
  // Partner services get the new account's token, too.
  expect(getLocalItem('saas_token')).toBe(getLocalItem('wapToken'))
})

it('signs in by user name once the agreements are accepted, and keeps no data of the previous member', async () => {
  setLocalItem('auth_planet_id', '91001')
  await openApp('/app/pages/auth/login')
  await type('请输入账号', otherMember.phone)
  await type('请输入密码', '123456')
  await submitForm('登录')
  await see('用户协议及隐私保护')
  await tap('同意并登录')
  await waitForPage(memberTab)
  expect(storedSession()).toEqual({ ...otherMember, planetId: null })
})

it('offers registration for an unknown phone number, and signs the new member in', async () => {
  const newPhone = '13511112222'
  await openAsVisitor('/app/pages/auth/login?type=mobile')
  await type('请输入手机验证码', '1234')
  await submitForm('登录')
  await see('请输入手机号码')
  await type('请输入手机号码', newPhone)
  await submitForm('登录')

  await tap('前往注册')
  await waitForPage(`/app/pages/auth/register?type=mobile&mobile=${newPhone}`)
  await type('请输入手机验证码', '1234')
  await tap('获取验证码')
  await see('请先阅读并同意协议')
  await tap('我已阅读并同意')
  await requestSmsCode()
  await submitForm('注册')
  await waitForPage(memberTab)
  const newMember = memberByMobile(newPhone)!
  expect(storedSession()).toMatchObject({
    memberId: newMember.member_id,
    planetId: newMember.planet_id,
  })
})

it('registers by user name and password, but not with digits only or the name of another member', async () => {
  await openAsVisitor('/app/pages/auth/register?type=username')
  await type('请输入密码', 'abc123')
  await type('请再次确认密码', 'abc123')
  await tap('我已阅读并同意')
  const refusedNames = { 123456: '账号不能是纯数字', lanxi_shop: '该账号已存在' }
  for (const [name, message] of Object.entries(refusedNames)) {
    await type('请输入账号', name)
    await submitForm('注册')
    await see(message)
  }

  await type('请输入账号', 'shanjian')
  await submitForm('注册')
  await waitForPage(memberTab)
  expect(memberById(storedSession().memberId)?.username).toBe('shanjian')
})

it('signs a visitor in through WeChat, and asks them to bind a phone number the first time only', async () => {
  vi.doMock('@/platform/wechat', () => ({ wechatAuthorize: async () => 'code' }))
  onTestFinished(() => vi.doUnmock('@/platform/wechat'))
  async function signInThroughWechat() {
    localStorage.clear()
    await openAsVisitor('/app/pages/auth/index')
    const { useSystemStore } = await import('@/stores/system')
    await vi.waitFor(() => expect(useSystemStore().initStatus).toBe('finish'))
    useSystemStore().appConfig.wechat_app_id = 'wx1'
    const releaseSignIn = delayRequest('wxapp/login')
    await tap('微信登录')
    await see('登录中')
    releaseSignIn()
  }

  await signInThroughWechat()
  await waitForPage('/app/pages/auth/bind?register_type=wechat')
  await type('请输入手机号码', otherMember.phone)
  await type('请输入手机验证码', '1234')
  await tap('我已阅读并同意')
  await requestSmsCode()
  await submitForm('绑定')
  await waitForPage(memberTab)
  expect(storedSession().memberId).toBe(otherMember.memberId)

  // The second time, the server knows which member the WeChat account belongs to.
  await signInThroughWechat()
  await waitForPage(memberTab)
  expect(storedSession().memberId).toBe(otherMember.memberId)
})

it("signs in the member whom a host app has authorised, without the previous member's data, and accepts the authorisation code only once", async () => {
  const page = '/addon/authorization/pages/authorization/index?planet_id=91003&auth_code=20260601'
  const ownInviter = 88
  setLocalItem('pid', ownInviter)
  setLocalItem('privacy_consent', '1')
  await openApp(page)
  await tap('星球授权登录')
  await see('请阅读并同意协议')
  await tap('我已仔细阅读并同意')
  await tap('星球授权登录')

  // Another member is signed in, so the change needs a confirmation.
  await see('该授权属于会员 138****8000，是否以该会员的身份登录？')
  expect(storedSession().memberId).toBe(demoMemberId)
  expect(getLocalItem('pid')).toBe(ownInviter)

  // Delay the member's record. The sign-in must not wait for it, because the storage was cleared
  // and there is no previous member to compare with.
  delayRequest('member/member')
  await tap('确定')
  await vi.waitFor(() => expect(storedSession().memberId).toBe(subAccountId), 4000)
  await waitForPage('/addon/shop/pages/goods/cart')
  expect(storedSession()).toEqual({
    memberId: subAccountId,
    planetId: '91003',
    phone: '13800138000',
  })
  // The stored inviter belongs to the previous member, but the consent to this phone.
  expect(getLocalItem('pid')).toBeNull()
  expect(getLocalItem('privacy_consent')).toBe('1')

  // A used code changes neither the member nor the stored data.
  const newInviter = 99
  setLocalItem('pid', newInviter)
  await openApp(page)
  await tap('我已仔细阅读并同意')
  await tap('星球授权登录')
  await see('授权码无效或已使用')
  expect(storedSession().memberId).toBe(demoMemberId)
  expect(getLocalItem('pid')).toBe(newInviter)
})

it('signs out on demand, and also when an account deletion was refused or got no response', async () => {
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
  expect(getLocalItem('wapToken')).toBeNull()
  expect(memberByMobile('13800138000')?.member_id).toBe(demoMemberId)

  await openApp('/app/pages/setting/index')
  loseResponseOnce('lock_account')
  await tap('注销账户')
  await tap('确认删除')
  await see('注销结果尚未确认')
  await vi.waitFor(() => expect(getLocalItem('wapToken')).toBeNull())
})

it('requires a phone number before a password reset, and a sign-in before the phone number is bound', async () => {
  demoMember().mobile = ''
  await openApp('/app/pages/setting/index')
  await tap('重置支付密码')
  await waitForPage('/app/pages/auth/bind')

  // The session ends and the app restarts. Binding must ask the member to sign in again, not create
  // another account, however often the member tries.
  const newPhone = '13511112222'
  localStorage.removeItem('app:wapToken')
  setLocalItem('openid', 'wx-member')
  await openAsVisitor('/app/pages/auth/bind')
  await type('请输入手机号码', newPhone)
  await type('请输入手机验证码', '1234')
  await tap('我已阅读并同意')
  await requestSmsCode()
  for (const _attempt of [1, 2]) {
    await submitForm('绑定')
    await waitForPage('/app/pages/auth/verification')
    await goBack()
    await waitForPage('/app/pages/auth/bind')
  }
  expect(memberByMobile(newPhone)).toBeUndefined()
})

it("requires consent to the agreements if the shop's login settings fail to load", async () => {
  refuseOnce(endpoints.loginConfig, '繁忙')
  await openAsVisitor('/app/pages/auth/verification')
  await type('请输入手机号', '13800138000')
  await tap('下一步')
  await see('请先阅读并同意用户协议和隐私协议')
  await see('我已阅读并同意')
})

it('lets main accounts reset both passwords, and other accounts only the payment password', async () => {
  await openApp('/app/pages/setting/index')
  await see('重置支付密码')
  await see('重置登录密码')

  await openAppAs(subAccountId, '/app/pages/setting/index')
  await see('重置支付密码')
  await waitUntilGone('重置登录密码')
})

it('turns the professional mode off in the settings, and returns from there to the member tab', async () => {
  setLocalItem('pro_type', 1)
  await openApp('/app/pages/setting/index?isReturn=true')
  await see('重置支付密码')
  await tap(document.querySelector('[aria-label=岚栖Pro][aria-checked=true]')!)
  expect(getLocalItem('pro_type')).toBe(0)
  await tapByLabel('返回')
  await waitForPage(memberTab)
})
