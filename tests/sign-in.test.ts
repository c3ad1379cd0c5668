import { expect, it, vi } from 'vitest'
import { accounts, memberByMobile, signIn } from '../sandbox/state/members'
import {
  currentPage,
  goBack,
  setLocalItem,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  requestSmsCode,
  tap,
  type,
  getLocalItem,
  sleep,
  delayRequest,
} from './app'

const visit = (path: string) => openApp(path, { signedIn: false })
const back = () =>
  tap(document.querySelector('[data-page^="app/pages/auth"]:not([style*=none]) [aria-label=返回]')!)

it('signs in with a password, creates a missing cloud account and opens the member tab', async () => {
  // A link to an external website required the sign-in. The app cannot return there, and opens the
  // member tab.
  setLocalItem('loginBack', { url: 'https://lanxi.example/' })
  await visit(
    '/app/pages/auth/login-account?mobile=13900139000&country_code=86&cloud_exists=false&local_member=true&planet_id=',
  )
  await type('请输入密码', 'wrong')
  await tap('立即登录')
  await see('账号或密码错误')
  expect(getLocalItem('wapToken')).toBeNull()
  await type('请输入密码', '123456')
  await tap('立即登录')
  await waitForPage('/addon/shop/pages/member/index')
  expect(accounts.cloud['13900139000']).toBe('91002')
  expect(accounts.sessions[getLocalItem('wapToken')]).toBe(1002)
  expect([
    getLocalItem('saas_token'),
    getLocalItem('mobile'),
    getLocalItem('auth_info'),
    getLocalItem('auth_planet_id'),
  ]).toEqual([
    getLocalItem('wapToken'),
    '13900139000',
    { mobile: '13900139000', country_code: '86' },
    '91002',
  ])
})

it('completes the sign-in even if the member has gone back to the phone number during the request', async () => {
  await visit('/app/pages/auth/verification')
  await type('请输入手机号', '13800138000')
  await tap('我已阅读并同意')
  await tap('下一步')
  await type('请输入密码', '123456')
  const arrive = delayRequest('/login?')
  await tap('立即登录')
  await back()
  await waitForPage('/app/pages/auth/verification')
  arrive()
  await waitForPage('/addon/shop/pages/member/index')
})

it('keeps a password sign-in if the cloud account could not be created', async () => {
  refuseOnce('cloud/register', '繁忙')
  await visit('/app/pages/auth/login-account?mobile=13900139000')
  await type('请输入密码', '123456')
  await tap('立即登录')
  await see('云商账号同步失败，可稍后在个人中心重试')
  await waitForPage('/addon/shop/pages/member/index')
})

it('registers a new phone number once, and then retries only the cloud account', async () => {
  refuseOnce('cloud/register', '云商服务繁忙')
  await visit('/app/pages/auth/verification')
  await type('请输入手机号', '13500135000')
  await tap('我已阅读并同意')
  await tap('下一步')
  await see('激活账号')
  await requestSmsCode()
  await type('验证码', '1234')
  await type('请设置密码', 'abc12')
  await type('请确认密码', 'abc123')
  await tap('立即激活')
  await see('密码长度应为6-16位')
  await type('请设置密码', 'abc123')
  await tap('立即激活')
  await see('云商服务繁忙')
  expect(memberByMobile('13500135000')).toMatchObject({
    username: 'sub_13500135000',
    password: 'abc123',
    planet_id: '',
  })
  await tap('立即激活')
  await see('激活成功')
  await waitForPage('/addon/shop/pages/member/index')
  expect(getLocalItem('auth_planet_id')).toBe(memberByMobile('13500135000')!.planet_id)
})

it('signs in with an SMS code, and offers registration for a number without an account', async () => {
  await visit('/app/pages/auth/login-sms?mobile=13511112222')
  await type('请输入验证码', '1234')
  await tap('立即登录')
  await see('该账号未注册，是否前往注册页面？')
  await tap('前往注册')
  await waitForPage('/app/pages/auth/register?mobile=13511112222&country_code=86')

  await visit('/app/pages/auth/login-sms?mobile=13700137000')
  await type('请输入验证码', '1234')
  await tap('立即登录')
  await see('手机验证码错误')
  // A new captcha picture clears the text entered for the old one.
  await tap('获取验证码')
  await see('请完成验证')
  const captcha = document.querySelector<HTMLInputElement>('.van-popup input')!
  captcha.value = '9999'
  captcha.dispatchEvent(new Event('input'))
  await tap('确认')
  await vi.waitFor(() => expect(captcha.value).toBe(''))
  await tap('取消')
  await requestSmsCode()
  // The phone ended the app while the member was reading the SMS.
  await visit('/app/pages/auth/login-sms?mobile=13700137000')
  await type('请输入验证码', '1234')
  await tap('立即登录')
  await waitForPage('/addon/sow_community/pages/index')
  expect(memberByMobile('13700137000')!.planet_id).toBe('97001')
  expect(accounts.sessions[getLocalItem('wapToken')]).toBe(memberByMobile('13700137000')!.member_id)
})

it('returns to the page that required the sign-in, also after signing in by SMS code', async () => {
  // Another member closed the app on the sign-in page, which left their return page in the storage.
  setLocalItem('loginBack', { url: '/app/pages/member/point', ownerId: 1002 })
  await visit('/app/pages/member/level')
  await type('请输入手机号', '13800138000')
  await tap('我已阅读并同意')
  await tap('下一步')
  await tap('短信登录')
  await type('请输入验证码', '1234')
  await requestSmsCode()
  await tap('立即登录')
  await waitForPage('/app/pages/member/level')
})

it('leads from a password reset to the password sign-in, unless the member has left the page', async () => {
  const reset = async (password: string) => {
    await tap('忘记密码?')
    await see('重置登录密码')
    await type('请输入验证码', '1234')
    await requestSmsCode()
    await type('请设置密码', password)
    await type('请确认重置密码', password)
    await tap('立即重置')
    await see('重置成功')
    expect(memberByMobile('13800138000')!.password).toBe(password)
  }
  await visit(
    '/app/pages/auth/login-account?mobile=13800138000&cloud_exists=true&local_member=true&planet_id=91001',
  )
  await reset('first-one')
  await back()
  await waitForPage('/app/pages/auth/login-account?mobile=13800138000&cloud_exists=true')
  await sleep(2100)
  expect(currentPage()).toContain('cloud_exists=true')
  await reset('second-one')
  await waitForPage('/app/pages/auth/login-account?mobile=13800138000&country_code=86')
})

it('sets a new payment password of six digits', async () => {
  await openApp('/addon/shop/pages/member/index')
  const { openPage, setLoginBack } = await import('@/utils/navigation')
  const { returnFromSignIn } = await import('@/hooks/useLogin')
  const open = () =>
    openPage({ url: '/app/pages/auth/pay-resetpwd', param: { mobile: '13800138000' } })
  await open()
  await type('请输入6位数字密码', '65432')
  await tap('立即重置')
  await see('密码必须是6位数字')
  await type('请输入6位数字密码', '654321')
  await type('请再次输入6位数字密码', '654320')
  await type('请输入验证码', '1234')
  await requestSmsCode()
  await tap('立即重置')
  await see('两次输入的密码不一致')
  await type('请再次输入6位数字密码', '654321')
  refuseOnce('resetPwd', '请先登录', 401)
  await tap('立即重置')
  await waitForPage('/app/pages/auth/verification')
  await goBack()
  await tap('立即重置')
  await waitForPage('/addon/shop/pages/member/index')
  expect(memberByMobile('13800138000')!.pay_password).toBe('654321')

  // A member who signs in with another phone number must not return to this page.
  await open()
  setLoginBack()
  await waitForPage('/app/pages/auth/verification')
  const { completeSignIn } = await import('@/stores/signIn')
  await completeSignIn({ token: signIn(accounts.members[1]), mobile: accounts.members[1].mobile })
  await returnFromSignIn()
  await waitForPage('/addon/shop/pages/member/index')
})
