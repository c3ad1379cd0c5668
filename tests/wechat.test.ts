import { beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { orderNumber } from '../sandbox/basics'
import { waitForPage, openApp, see, returnToApp, waitUntilGone, tap } from './app'
import { plugins, rejectWith } from './native'

const order = '/addon/shop/pages/order/detail?order_id=5021'
/** Simulates what the member does in WeChat. */
let inWechat: (given: any) => unknown
const silence = new Promise(() => {})
beforeEach(() => {
  plugins.CapacitorWechat = {
    sendPaymentRequest: given => inWechat(given),
    auth: given => inWechat(given),
  }
})
const take = ({ prepayId }: { prepayId: string }) =>
  sandbox.request(`/wechat/${prepayId}`, { method: 'POST' })

async function pay() {
  await openApp(order)
  await tap('去支付')
  await tap('微信支付')
  await tap('确认支付')
}

it('passes the order to WeChat as the server signed it', async () => {
  const text = expect.stringMatching(/./)
  inWechat = vi.fn(take)
  await pay()
  await see('支付成功')
  const signed = {
    partnerId: text,
    prepayId: text,
    nonceStr: text,
    timeStamp: expect.stringMatching(/^\d{10}$/),
    package: text,
    sign: text,
  }
  expect(inWechat).toHaveBeenCalledWith(signed)
})

it('asks the server for the outcome of a payment if the member returns to the app without a response from WeChat', async () => {
  inWechat = () => (setTimeout(returnToApp), silence)
  await pay()
  await see('未查到付款')
  inWechat = given => (setTimeout(returnToApp), take(given), silence)
  await tap('确认支付')
  await see('支付成功')
})

it.each([
  ['User cancelled', ''],
  ['WeChat is not installed on this device.', '请先安装微信'],
  ['WeChat SDK is not configured. Call initialize() or set plugin config.', '未检测到微信'],
  ['WeChat error (-1)', '登录失败，请稍后再试'],
])('shows why a sign-in through WeChat failed: "%s"', async (words, told) => {
  await openApp('/app/pages/auth/index', { signedIn: false })
  const { useSystemStore } = await import('@/stores/system')
  await vi.waitFor(() => expect(useSystemStore().initStatus).toBe('finish'))
  useSystemStore().appConfig.wechat_app_id = 'wx1'
  inWechat = vi.fn(() => rejectWith(words))
  await tap('微信登录')
  await vi.waitFor(() => expect(inWechat).toHaveBeenCalled())
  if (told) await see(told)
  else await waitUntilGone('失败')
  await waitForPage('/app/pages/auth/index')
})

it('reports that WeChat is not installed if a payment needs it', async () => {
  plugins.AppLauncher = { openUrl: () => ({ completed: false }) }
  const answer = fetch
  vi.stubGlobal('fetch', async (...given: Parameters<typeof fetch>) => {
    const reply = await answer(...given)
    return String(given[0]).endsWith('/aggregate_payment/pay')
      ? new Response((await reply.text()).replace(/http[^"]*cashier/, 'weixin://dl/business'))
      : reply
  })
  await openApp(
    `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&channel=cps&mold=freshFlower`,
  )
  await tap('微信支付')
  await tap('确认支付')
  await see('请先安装微信')
})
