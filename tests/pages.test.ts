import { expect, it, onTestFinished, vi } from 'vitest'
import { currentPage, openApp, see, tap, tapByLabel, type, waitForPage } from './app'

const homePage = '/addon/shop/pages/goods/cart'

it('opens the sign-in instead of a page for members, and the home page if the visitor leaves the sign-in', async () => {
  await openApp('/addon/shop/pages/order/list?status=3', { signedIn: false })
  await waitForPage('/app/pages/auth/verification')
  await see('账号登录')
  await tapByLabel('返回')
  await waitForPage(homePage)
})

it('requires a phone number and the agreement before it asks a known member for the password', async () => {
  await openApp('/app/pages/auth/verification', { signedIn: false })
  await type('请输入手机号', '138')
  await tap('下一步')
  await see('请输入正确的手机号')
  await type('请输入手机号', '13800138000')
  await tap('下一步')
  await see('请先阅读并同意用户协议和隐私协议')
  await tap('我已阅读并同意')
  await tap('下一步')
  const passwordPage = '/app/pages/auth/login-account'
  await waitForPage(passwordPage)
  // The page fills in the mobile number. The other values show whether it must also create a cloud
  // account, or link an existing one.
  expect(currentPage()).toContain(
    'mobile=13800138000&country_code=86&cloud_exists=true&local_member=true&planet_id=91001',
  )
})

it('lets the member open other tabs if the code of the current tab fails to load', async () => {
  // After a first failure, the app would reload itself. Pretend that it already has.
  sessionStorage.setItem('restartedFor', 'addon/shop/pages/member/index')
  vi.doMock('@/config/page-files', () => ({
    loadPage: () => Promise.reject(new TypeError('lost')),
    loadNextPages: async () => {},
  }))
  onTestFinished(() => void vi.doUnmock('@/config/page-files'))
  await openApp('/addon/shop/pages/member/index')
  await see('加载失败，点击重试')
  await tap('首页')
  await waitForPage(homePage)
})
