import { expect, it } from 'vitest'
import { fill, openPhone, pathOf, see, tap } from './phone'

it('keeps a deep page over a reload and follows the back and forward keys', async () => {
  const phone = await openPhone('/app/pages/auth/verification')
  await fill(phone, '请输入手机号', '13800138000')
  await tap(phone, '我已阅读并同意')
  await tap(phone, '下一步')
  await phone.waitForURL('**/login-account?*')
  await phone.reload()
  expect(pathOf(phone)).toContain('/app/pages/auth/login-account?mobile=13800138000')
  await phone.goBack()
  await see(phone, '账号登录')
  await phone.goForward()
  await phone.waitForURL('**/login-account?*')
})
