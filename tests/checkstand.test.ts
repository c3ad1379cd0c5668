import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { accounts, signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import { payments } from '../sandbox/state/payment'
import {
  currentPage,
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  signInByHand,
  tap,
  type,
  returnToApp,
  sleep,
  delayRequest,
} from './app'

const checkstand = '/addon/pay/pages/checkstand/checkstand'
const flowers = `${checkstand}?orderNo=${orderNumber(6001)}&channel=cps&mold=freshFlower`
const merchant = `${checkstand}?orderNo=${orderNumber(6002)}&channel=locallife&payOrderChannel=locallife&payAmount=59&pmoAuthCode=5&mold=locallife`
const flowerOrder = () => orders.list.find(({ order_id }) => order_id === 6001)!

/** All requests of the app: URL and JSON body. */
let sent: Record<string, any>[] = []
const sentTo = (path: string) => sent.filter(one => one.url.includes(path))
beforeEach(() => {
  sent = []
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    sent.push({ url, ...JSON.parse(String(init?.body ?? '{}')) })
    return server(url, init)
  })
})
afterEach(() => vi.unstubAllEnvs())

async function give(placeholder: string, text: string) {
  await type(`请输入${placeholder}`, text)
  await tap('确认')
}

it.each([
  ['余额支付', [], [['支付密码', '123456']], '余额支付'],
  ['余额支付', ['沐禾卡'], [['支付密码', '123456']], '余额支付+沐禾卡'],
  ['余额支付', ['沐禾卡', '沐禾卡'], [['支付密码', '123456']], '余额支付'],
  [
    '通证支付',
    [],
    [
      ['支付密码', '123456'],
      ['授权码', '1234'],
    ],
    '通证支付',
  ],
  ['星球授权支付', [], [['授权码', '1234']], '星球授权支付'],
  ['银行卡支付', [], [['验证码', '1234']], '银行卡支付'],
])('pays by %s %s and opens the order', async (way, others, steps, paidWith) => {
  await openApp(flowers)
  await see('168.00')
  await tap('确认支付')
  await see('请选择支付方式')
  await tap(way)
  for (const other of others) await tap(other)
  await tap('确认支付')
  for (const [asked, text] of steps) await give(asked, text)
  await waitForPage('/addon/cps/pages/order/index?channel=fresh-flower')
  expect(flowerOrder()).toMatchObject({ status: '2', pay: { type_name: paidWith } })
})

it('charges an order once, and does not redirect a member who returns to a paid checkstand', async () => {
  await openApp(flowers)
  await tap('余额支付')
  await tap('确认支付')
  await give('支付密码', '123456')
  await waitForPage('/addon/cps/pages/order/index')
  history.back()
  await waitForPage(flowers)
  await see('已支付')
  expect(currentPage()).toBe(flowers)
  await tap('查看结果')
  await waitForPage('/addon/cps/pages/order/index')
  expect(sentTo('aggregate_payment/pay')).toHaveLength(2)
})

/** Pays from the balance. The server executes the payment, but its response is lost. */
async function payUnanswered() {
  const server = fetch
  let isLost = false
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const reply = await server(url, init)
    if (!url.endsWith('aggregate_payment/pay') || isLost) return reply
    isLost = true
    throw new TypeError('Failed to fetch')
  })
  await tap('余额支付')
  await tap('确认支付')
  await give('支付密码', '123456')
}

it('leads to the order if the payment got no response', async () => {
  await openApp(flowers)
  await payUnanswered()
  await see('继续支付')
  expect(document.body.textContent).not.toContain('当前网络不佳')
  await tap('查看订单')
  await waitForPage('/addon/cps/pages/order/index')
  expect(flowerOrder().status).toBe('2')
})

it('keeps a merchant payment unconfirmed after no response, until the server reports it as paid', async () => {
  await openApp(merchant)
  await payUnanswered()
  await see('支付结果尚未确认')
  await tap('继续支付')
  await see('待确认')
  await waitUntilGone('支付密码')
  await tap('确认支付')
  await give('支付密码', '123456')
  await waitForPage('/addon/merchant/pages/result/result')
})

it('finds a business travel order that may have been paid, and creates no second one', async () => {
  await openApp(`${checkstand}?product=1&action=pay&amount=990&orderId=SL1`)
  await payUnanswered()
  await tap('继续支付')
  await openApp(currentPage())
  await see('已支付')
})

it('lets the member finish an outside merchant payment without calling it successful', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(window)
  await openApp(merchant)
  await tap('支付宝')
  await tap('确认支付')
  await vi.waitFor(() => expect(open).toHaveBeenCalled())
  returnToApp()
  await tap('继续支付')
  await waitUntilGone('支付结果尚未确认')
  // Another return to the app must not open the dialog again.
  returnToApp()
  await sleep(50)
  await waitUntilGone('支付结果尚未确认')
  await tap('完成')
  await waitForPage('/addon/shop/pages/nearby/index')
  open.mockRestore()
})

it.each([
  ['before the checkstand opens', false],
  ['during the payment', true],
])('reports an order that was closed %s, and offers the way back', async (_, isOpen) => {
  const close = () => (flowerOrder().status = '-1')
  if (!isOpen) close()
  await openApp(flowers)
  if (isOpen) {
    await tap('余额支付')
    close()
    await tap('确认支付')
    await give('支付密码', '123456')
  }
  await see('订单已关闭')
  await see('返回')
  expect((await see('确认支付')).closest('button')!.disabled).toBe(true)
})

it('leads to the sign-in if the session ends before the payment methods load, and loads them after the return', async () => {
  refuseOnce('getPayType', '请先登录', 401)
  await openApp(merchant)
  await tap('加载失败')
  await signInByHand()
  await waitForPage(merchant)
  await see('余额支付')
})

it('does not redirect a member who opens the checkstand of a paid order, but offers the result', async () => {
  refuseOnce('getPayType', '订单已支付')
  await openApp(merchant)
  await see('已支付')
  await tap('查看结果')
  await waitForPage('/addon/merchant/pages/result/result')
})

it('keeps an outside payment pending whenever its order is reopened, even if another payment method was cancelled', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(window)
  onTestFinished(() => void Reflect.deleteProperty(navigator, 'userActivation'))
  const pay = async (way: string) => {
    await tap(way)
    await tap('确认支付')
  }
  const decline = async () => {
    Object.assign(navigator, { userActivation: { isActive: false } })
    await pay('微信支付')
    await see('打开 localhost')
    await tap('取消')
    await waitUntilGone('支付中')
    Reflect.deleteProperty(navigator, 'userActivation')
  }
  await openApp(flowers)
  await decline()
  await openApp(flowers)
  await see('余额支付')
  await waitUntilGone('待确认')
  await pay('支付宝')
  await vi.waitFor(() => expect(open).toHaveBeenCalled())
  await decline()
  returnToApp()
  await tap('继续支付')
  // The payment also stays pending if the checkstand is opened again, for example from the order
  // list.
  for (const _ of ['first', 'second']) {
    await decline()
    await openApp(flowers)
    await see('待确认')
  }
  await fetch(String(open.mock.lastCall![0]), { method: 'POST' })
  await openApp(flowers)
  await see('已支付')
  await waitUntilGone('待确认')
  open.mockRestore()
})

it.each([
  [orderNumber(6001), false],
  ['UNKNOWN', true],
])(
  'enables the payment of %s after a refused order lookup only if the server sends an amount',
  async (orderNo, isDisabled) => {
    refuseOnce('cps/getOrder', '订单不存在')
    await openApp(`${checkstand}?orderNo=${orderNo}`)
    const button = (await see('确认支付')).closest('button')!
    await waitUntilGone('支付方式加载中')
    await vi.waitFor(() => expect(button.disabled).toBe(isDisabled))
  },
)

it('pays the amount of the selected payment method, even if it loads late', async () => {
  await openApp(flowers)
  await see('余额支付')
  const release = delayRequest('getOrderPayMoney')
  await tap('通证支付')
  await tap('确认支付')
  await see('支付中请耐心等待')
  release()
  await give('支付密码', '123456')
  await give('授权码', '1234')
  await waitForPage('/addon/cps/pages/order/index')
  expect(sentTo('/aggregate_payment/pay').at(-1)).toMatchObject({
    money: '176.40',
    pay_password: '123456',
    authCode: '1234',
  })
})

it.each([
  [
    'utility bills',
    `orderNo=${orderNumber(6002)}&channel=h5_cps&mold=live`,
    { orderNo: orderNumber(6002), tradeNo: '' },
    'h5_cps',
    'cps',
    '/addon/cps/pages/living_payment/order/index',
  ],
  [
    'a merchant',
    merchant.split('?')[1],
    undefined,
    'locallife',
    'locallife',
    '/addon/merchant/pages/result/result',
  ],
  [
    'a partner',
    `orderNo=${orderNumber(6002)}&tradeNo=T1`,
    { orderNo: orderNumber(6002), tradeNo: 'T1' },
    'cps',
    'cps',
    '/addon/cps/pages/cps/index?url=http',
  ],
  [
    'a payment code, without a position',
    `orderNo=${orderNumber(6002)}&channel=cps&mold=sinopec`,
    { tradeNo: '' },
    'cps',
    'cps',
    '/addon/cheer/pages/payment_code/index?url=http',
  ],
])('pays for %s', async (_, query, lookup, offered, paid, next) => {
  await openApp(`${checkstand}?${query}`)
  await tap('余额支付')
  await tap('确认支付')
  await give('支付密码', '123456')
  await waitForPage(next)
  expect(sentTo('/cps/getOrder')).toEqual(lookup ? [expect.objectContaining(lookup)] : [])
  expect(sentTo('getPayType')[0].trade_type).toBe(offered)
  expect(sentTo('/aggregate_payment/pay').at(-1)!.trade_type).toBe(paid)
})

it("pays for business travel only by the order's payment method and before its deadline", async () => {
  const travel = `${checkstand}?product=1&action=pay&amount=990&orderId=SL1&expiredTime=`
  await openApp(travel + (Math.floor(Date.now() / 1000) - 1))
  await see('余额支付')
  await waitUntilGone('通证支付')
  await tap('确认支付')
  await see('订单已超时')
  await openApp(travel + (Math.floor(Date.now() / 1000) + 600))
  await see('余额支付')
  await tap('确认支付')
  await give('支付密码', '123456')
  await waitForPage('/addon/cps/pages/cps/index?url=http')
  expect(sentTo('createOrder').at(-1)).toMatchObject({ pay_amount: '9.90', order_no: 'SL1' })
})

it("accepts an order from a partner's link", async () => {
  const door =
    '/addon/pay/pages/create_order/old_cps?biz=mall&bizNo=B1&sign=a%2Bb%3D&totalGoodsAmount='
  await openApp(`${door}0`)
  await see('订单信息有误')
  await openApp(`${door}36.8`)
  await waitForPage(`${checkstand}?orderNo=`)
  await see('36.80')
  expect(sentTo('create_order').at(-1)).toMatchObject({ bizNo: 'B1', signThird: 'a+b=' })

  localStorage.clear()
  await openApp(`${door}36.8`, { signedIn: false })
  await tap('去登录')
  await signInByHand()
  await waitForPage(`${checkstand}?orderNo=`)
})

const olderOrder =
  '/addon/merchant/pages/zhifudingdan/zhifudingdan?money=25.5&merchantMemberId=30101'
it('stays usable while the older payment service does not respond', async () => {
  vi.stubEnv('VITE_API_HOST', location.origin)
  await openApp(olderOrder)
  for (const button of ['点击重试', '确认支付']) {
    await see('请求失败,请重试')
    await tap(button)
  }
  await see('25.5')
  expect(sentTo('v1/')).toEqual([])
})

it.each(['银行卡支付', '银行卡快捷支付'])(
  'signs in to the older payment service and pays there by %s',
  async way => {
    await openApp(olderOrder)
    await type('请输入手机号 / 邮箱', '138')
    await tap('发送验证码')
    await see('请输入有效账号')
    await type('请输入手机号 / 邮箱', '13800138000')
    await tap('发送验证码')
    await see('60秒')
    await give('验证码', '1234')
    await tap(way)
    await tap('确认支付')
    await waitUntilGone('快捷登录')
    await type('请输入验证码', '1234')
    // After a minute, another code can be requested.
    const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61000)
    await tap('发送验证码')
    await see('60秒')
    clock.mockRestore()
    await tap('确认')
    await waitForPage('/addon/merchant/pages/result/result')
    await goBack()
    await see('已支付')
    await tap('查看结果')
    await waitForPage('/addon/merchant/pages/result/result')
    expect(sentTo('create-order')).toHaveLength(1)
    expect(sentTo('sms/login-code')[0]).toMatchObject({ phone: '8613800138000' })
    expect(orders.list[0]).toMatchObject({
      trade_type: 'locallife',
      order_money: '25.50',
      status: '2',
    })
    expect(payments.cards.length).toBeGreaterThan(0)
    await tap('完成')
    await waitForPage('/addon/shop/pages/nearby/index')
  },
)

it('confirms the payee before an immediate charge, and asks before the same payment is repeated', async () => {
  const [member] = accounts.members
  const paid = () => 888 - Number(member.balance)
  const open = async (way: string) => {
    await openApp(olderOrder)
    await tap(way)
    await tap('确认支付')
  }
  localStorage['app:access_token'] = JSON.stringify(signIn(member))
  await open('余额支付')
  await see('店）”付款￥25.5吗')
  await tap('取消')
  // The member opens another app to pay, and returns.
  const leave = vi.spyOn(location, 'assign').mockReturnValue()
  await open('支付宝')
  await vi.waitFor(() => expect(leave).toHaveBeenCalled())
  await open('余额支付')
  await see('可能已支付')
  await tap('再付一次')
  await waitForPage('/addon/merchant/pages/result/result')
  await open('积分支付')
  await see('已支付成功')
  await tap('取消')
  expect(paid()).toBe(25.5)
})

it('treats bank cards that failed to load as unknown, not as missing', async () => {
  localStorage['app:access_token'] = JSON.stringify(signIn(accounts.members[0]))
  loseResponseOnce('userbanklist')
  await openApp(olderOrder)
  await see('银行卡加载失败')
  await tap('重试')
  await waitUntilGone('银行卡加载失败')
})

it('offers the quick sign-in again if the older payment service refuses an order of a visitor', async () => {
  await openApp(olderOrder)
  await see('快捷登录')
  ;(await import('@/platform/pages')).pressBackKey()
  await waitUntilGone('快捷登录')
  await tap('确认支付')
  await see('快捷登录')
})
