import { beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { orderNumber } from '../sandbox/basics'
import { openApp, returnToApp, see, sleep, tap, waitForPage, waitUntilGone } from './app'
import { plugins, rejectWith } from './native'

/** Simulates what the member does in WeChat. The result is WeChat's response to the app. */
let useWechat: (request: any) => unknown
beforeEach(() => {
  plugins.CapacitorWechat = {
    sendPaymentRequest: request => useWechat(request),
    auth: request => useWechat(request),
  }
})
const payInWechat = ({ prepayId }: { prepayId: string }) =>
  sandbox.request(`/wechat/${prepayId}`, { method: 'POST' })
/** The member switches back to the app by hand, so WeChat sends no response. */
function returnWithoutResponse() {
  setTimeout(returnToApp)
  return new Promise(() => {})
}

async function payOrderWithWechat() {
  const unpaidOrderId = 5021
  await openApp(`/addon/shop/pages/order/detail?order_id=${unpaidOrderId}`)
  await tap('去支付')
  await tap('微信支付')
  await tap('确认支付')
}

it('passes the order to WeChat as the server signed it', async () => {
  useWechat = vi.fn(payInWechat)
  await payOrderWithWechat()
  await see('支付成功')
  const anyText = expect.stringMatching(/./)
  expect(useWechat).toHaveBeenCalledWith({
    partnerId: anyText,
    prepayId: anyText,
    nonceStr: anyText,
    timeStamp: expect.stringMatching(/^\d{10}$/),
    package: anyText,
    sign: anyText,
  })
})

it('looks up on the server whether an order is paid if the member returns without a response from WeChat', async () => {
  useWechat = returnWithoutResponse
  await payOrderWithWechat()
  await see('未查到付款')

  // This time, the member pays before they return.
  useWechat = request => {
    payInWechat(request)
    return returnWithoutResponse()
  }
  await tap('确认支付')
  await see('支付成功')
})

/** Opens the sign-in and chooses WeChat, which rejects the request with this message. */
async function failToSignIn(wechatMessage: string) {
  await openApp('/app/pages/auth/index', { signedIn: false })
  const { useSystemStore } = await import('@/stores/system')
  await vi.waitFor(() => expect(useSystemStore().initStatus).toBe('finish'))
  useSystemStore().appConfig.wechat_app_id = 'wx1'
  useWechat = vi.fn(() => rejectWith(wechatMessage))
  await tap('微信登录')
  await vi.waitFor(() => expect(useWechat).toHaveBeenCalled())
}

it.each([
  { wechatMessage: 'WeChat is not installed on this device.', shown: '请先安装微信' },
  {
    wechatMessage: 'WeChat SDK is not configured. Call initialize() or set plugin config.',
    shown: '未检测到微信',
  },
  { wechatMessage: 'WeChat error (-1)', shown: '登录失败，请稍后再试' },
])('shows $shown if a sign-in fails with $wechatMessage', async ({ wechatMessage, shown }) => {
  await failToSignIn(wechatMessage)
  await see(shown)
  await waitForPage('/app/pages/auth/index')
})

it('shows no failure if the member cancelled the sign-in in WeChat', async () => {
  await failToSignIn('User cancelled')
  await sleep(50)
  await waitUntilGone('失败')
  await waitForPage('/app/pages/auth/index')
})

it('reports that WeChat is not installed if a payment needs it', async () => {
  plugins.AppLauncher = { openUrl: () => ({ completed: false }) }
  // The server returns a link to WeChat instead of one to its cashier.
  const originalFetch = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const response = await originalFetch(url, init)
    if (!url.endsWith('/aggregate_payment/pay')) return response
    return new Response((await response.text()).replace(/http[^"]*cashier/, 'weixin://dl/business'))
  })
  await openApp(
    `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&channel=cps&mold=freshFlower`,
  )
  await tap('微信支付')
  await tap('确认支付')
  await see('请先安装微信')
})
