import { beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { orderNumber } from '../sandbox/basics'
import {
  allowTimeToReact,
  answerRequests,
  openApp,
  returnToApp,
  see,
  tap,
  waitForPage,
  waitUntilGone,
} from './app'
import { plugins, rejectWith } from './native'

/** Simulates WeChat: receives the request for a payment or sign-in, and returns the response. */
let handleInWechat: (request: any) => unknown
beforeEach(() => {
  plugins.CapacitorWechat = {
    sendPaymentRequest: request => handleInWechat(request),
    auth: request => handleInWechat(request),
  }
})
const payInWechat = ({ prepayId }: { prepayId: string }) =>
  sandbox.request(`/wechat/${prepayId}`, { method: 'POST' })
/** Simulates that the member switches back to the app themselves, so that WeChat never responds. */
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

it('passes all fields to WeChat that a payment requires', async () => {
  handleInWechat = vi.fn(payInWechat)
  await payOrderWithWechat()
  await see('支付成功')
  const anyText = expect.stringMatching(/./)
  expect(handleInWechat).toHaveBeenCalledWith({
    partnerId: anyText,
    prepayId: anyText,
    nonceStr: anyText,
    timeStamp: expect.stringMatching(/^\d{10}$/),
    package: anyText,
    sign: anyText,
  })
})

it('asks the server whether an order is paid if WeChat sends no response', async () => {
  // The member returns without having paid.
  handleInWechat = returnWithoutResponse
  await payOrderWithWechat()
  await see('未查到付款')

  // The member pays, and then returns.
  handleInWechat = request => {
    payInWechat(request)
    return returnWithoutResponse()
  }
  await tap('确认支付')
  await see('支付成功')
})

/** Opens the sign-in with WeChat, which rejects the request with this message. */
async function failToSignIn(wechatMessage: string) {
  await openApp('/app/pages/auth/index', { signedIn: false })
  const { useSystemStore } = await import('@/stores/system')
  await vi.waitFor(() => expect(useSystemStore().initStatus).toBe('finish'))
  useSystemStore().appConfig.wechat_app_id = 'wx1'
  handleInWechat = vi.fn(() => rejectWith(wechatMessage))
  await tap('微信登录')
  await vi.waitFor(() => expect(handleInWechat).toHaveBeenCalled())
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
  await allowTimeToReact()
  await waitUntilGone('失败')
  await waitForPage('/app/pages/auth/index')
})

it('reports that WeChat is not installed if the phone cannot open a payment link to WeChat', async () => {
  plugins.AppLauncher = { openUrl: () => ({ completed: false }) }
  const linkToWechat = 'weixin://dl/business'
  answerRequests('/aggregate_payment/pay', async send => {
    const reply = await (await send()).text()
    return new Response(reply.replace(/http[^"]*cashier/, linkToWechat))
  })
  await openApp(
    `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&channel=cps&mold=freshFlower`,
  )
  await tap('微信支付')
  await tap('确认支付')
  await see('请先安装微信')
})
