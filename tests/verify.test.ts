import { expect, it } from 'vitest'
import { verification } from '../sandbox/app/verify'
import { openApp, pressBackKey, see, tap, tapTwice, type, waitForPage, waitUntilGone } from './app'

it('reports an unknown voucher code', async () => {
  await openApp('/app/pages/verify/index')
  await type('请输入核销码', '777')
  await tap('查询')
  await see('未查询到核销码信息')
})

it('redeems a voucher code, and lists it in the record', async () => {
  const [ticket] = verification.tickets
  await openApp('/app/pages/verify/index')
  await type('请输入核销码', ticket.code)
  await tap('查询')
  await waitForPage('/app/pages/verify/verify')
  await see('待核销')
  await tap('确认核销')
  await see('确认核销该券码吗？')
  await tap('确定')
  await waitForPage('/app/pages/verify/detail')
  expect(ticket.is_used).toBe(1)
  await tap('核销其他')
  await tap('核销记录')
  await see(ticket.code)
})

it.each([
  { path: '/app/pages/verify/index', button: '扫码核销' },
  { path: '/addon/sow_community/components/side-menu/side-menu', button: '扫一扫' },
])('opens only one scanner if "$button" is tapped twice', async ({ path, button }) => {
  const buttonOfScanner = '从相册选择'
  await openApp(path)
  await tapTwice(button)
  await see(buttonOfScanner)
  // A second scanner would still be open after the back key.
  await pressBackKey()
  await waitUntilGone(buttonOfScanner)
})
