import { expect, it, onTestFinished, vi } from 'vitest'
import { openAppLink } from '@/platform/outside'
import { accounts, signIn } from '../sandbox/state/members'
import { addOrder, orders } from '../sandbox/state/orders'
import { paymentMethods } from '../sandbox/state/payment'
import {
  currentPage,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  sleep,
  delayRequest,
} from './app'

const order = () => orders.list.find(({ order_id }) => order_id === 5001)!
const result = '/addon/saas_supply_chain/pages/payment/result'

async function startPaying(way: string) {
  await openApp('/addon/shop/pages/order/list')
  await tap('支付')
  await tap(way)
  await tap('确认支付')
}
async function give(placeholder: string, text: string) {
  await type(placeholder, text)
  await tap('确认')
}

it.each([
  ['余额支付', 'balancepay', [['支付密码', '123456']]],
  [
    '通证支付',
    'propmoneypay',
    [
      ['支付密码', '123456'],
      ['授权码', '1234'],
    ],
  ],
  [
    'DCP+银行卡支付',
    'PAY_WAY_DCP_AND_BANK',
    [
      ['授权码', '1234'],
      ['验证码', '1234'],
    ],
  ],
  ['银行卡快捷支付二', 'PAY_WAY_KUAIPAY_BANK', [['验证码', '123456']]],
])('pays with %s', async (way, code, steps) => {
  await startPaying(way)
  for (const [asked, text] of steps) await give(`请输入${asked}`, text)
  await waitForPage(`${result}?trade_type=supply&trade_id=5001&status=2`)
  expect(order()).toMatchObject({ status: '2', pay: { type: code } })
})

it('waits for the payment methods, reloads them after a failure, and opens the result when the paid sheet is closed', async () => {
  await openApp('/addon/shop/pages/order/list')
  await see('待付款')
  refuseOnce('getPayType', '系统繁忙')
  const release = delayRequest('getPayType')
  await tap('支付')
  await see('确认付款')
  const button = () =>
    [...document.querySelectorAll('.van-popup button')].find(
      ({ textContent }) => textContent === '确认支付',
    )!
  await vi.waitFor(() => expect(button().className).toContain('van-button--loading'))
  release()
  await see('加载失败')
  await tap('确认支付')
  await see('余额支付')
  await tap('确认支付')
  await give('请输入支付密码', '123456')
  await see('支付成功')
  await tap(document.querySelector('.van-popup__close-icon')!)
  await waitForPage(`${result}?trade_type=supply&trade_id=5001&status=2`)
})

it('shows why a payment failed, and allows another attempt', async () => {
  await startPaying('余额支付')
  await give('请输入支付密码', '000000')
  await see('支付密码错误')
  // A tap outside the password dialog does not close it.
  await tap([...document.querySelectorAll('.van-overlay')].at(-1)!)
  accounts.members[0].balance = '1.00'
  await give('请输入支付密码', '123456')
  await see('余额不足')

  await startPaying('银行卡快捷支付二')
  await give('请输入验证码', '1')
  await see('验证码错误')
  await waitUntilGone('60秒')

  await startPaying('云闪付')
  await see('银联支付失败')
  expect([order().status, currentPage()]).toEqual(['1', '/addon/shop/pages/order/list'])
})

it('lets a member without a payment password set one, and pays with it', async () => {
  const [member] = accounts.members
  member.pay_password = ''
  loseResponseOnce('validatePwd', 'GET')
  await startPaying('余额支付')
  await give('请输入支付密码', '111111')
  await see('首次使用，请设置6位支付密码')
  loseResponseOnce('setPwd')
  await give('请输入支付密码', '246810')
  await waitForPage(result)
  expect([order().status, member.pay_password]).toEqual(['2', '246810'])
})

it('offers no payment for an order that was closed elsewhere', async () => {
  await openApp('/addon/shop/pages/order/list?status=1')
  await see('支付')
  order().status = '-1'
  refuseOnce('pay/info', '', 1)
  await tap('支付')
  await waitUntilGone('云雾绿茶')
})

it('preselects another payment method if the balance is too low', async () => {
  accounts.members[0].balance = '1.00'
  await openApp('/addon/shop/pages/order/list')
  await tap('支付')
  await see('余额支付')
  expect(document.querySelector('[role=radio][aria-checked=true]')!.textContent).toContain('支付宝')
})

it('opens the result even if the payment got no response', async () => {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const reply = await server(url, init)
    if (url.endsWith('aggregate_payment/pay')) throw new TypeError('Failed to fetch')
    return reply
  })
  await startPaying('余额支付')
  await give('请输入支付密码', '123456')
  await waitForPage(`${result}?trade_type=supply&trade_id=5001&status=2`)
  expect(accounts.members[0].balance).toBe('752.00')
})

it('opens the result when the sheet of an unconfirmed payment is closed', async () => {
  await startPaying('余额支付')
  await see('请输入支付密码')
  loseResponseOnce('aggregate_payment/pay')
  loseResponseOnce('pay/info', 'GET')
  await give('请输入支付密码', '123456')
  await waitUntilGone('请输入支付密码')
  await tap(document.querySelector('.van-popup__close-icon')!)
  await waitForPage(result)
  await see('支付成功')
})

it('opens the result when the sheet of an unconfirmed shop payment is closed', async () => {
  await openApp('/addon/shop/pages/order/detail?order_id=5021')
  await tap('去支付')
  await tap('余额支付')
  loseResponseOnce('/pay')
  loseResponseOnce('pay/info', 'GET')
  await tap('确认支付')
  await waitUntilGone('去支付')
  await tap(document.querySelector('.van-popup__close-icon')!)
  await see('支付成功')
})

it('shows the outcome of a payment method without further steps, and offers to open the order', async () => {
  paymentMethods.push({ type: 'plainpay', name: '免密支付', emoji: '✨' })
  onTestFinished(() => void paymentMethods.pop())
  await openApp('/addon/shop/pages/order/list')
  await tap('支付')
  await tap('免密支付')
  const release = delayRequest('aggregate_payment/pay')
  await tap('确认支付')
  await sleep(50)
  await tap(document.querySelector('.van-popup__close-icon')!)
  release()
  await see('支付成功')
  await see('继续支付')
  await tap('查看订单')
  await waitForPage('/addon/saas_supply_chain/pages/payment/detail?order_id=5001')
})

it('pays the order opened last, whatever responses for the previous one arrive later', async () => {
  const { goods, ...former } = order()
  const next = addOrder({ ...former, goods: goods.slice(0, 1), order_money: '20.00' })
  await openApp('/addon/shop/pages/order/list')
  const release = delayRequest(`getOrderPayMoney?order_no=${former.order_no}`)
  await tap('支付')
  await tap('通证支付')
  await tap(document.querySelector('.van-popup__close-icon')!)
  await tap(
    [...document.querySelectorAll('button')].find(button => button.textContent?.trim() === '支付')!,
  )
  await see('20.00')
  await see('余额支付')
  release()
  await sleep(50)
  await see('￥20.00')
  await tap('确认支付')
  await give('请输入支付密码', '123456')
  await waitForPage(`${result}?trade_type=supply&trade_id=${next.order_id}`)
  expect([order().status, next.pay?.type]).toEqual(['1', 'balancepay'])
})

it.each([
  ['opened at once', [window]],
  ['opened after another tap', [null, window]],
  ['that replaces the app if no window can be opened', [null, null]],
])('checks the result after a return from an outside payment, %s', async (_, windows) => {
  const open = vi.spyOn(window, 'open').mockImplementation(() => windows.shift()!)
  const assign = vi.spyOn(location, 'assign').mockReturnValue()
  const isRefused = !windows[0]
  const isAlone = !windows.at(-1)
  await startPaying('支付宝')
  if (isRefused) {
    await see('打开 localhost')
    await tap('确定')
  }
  await vi.waitFor(() => expect([windows, assign.mock.calls.length]).toEqual([[], Number(isAlone)]))
  await fetch(String((isAlone ? assign : open).mock.lastCall![0]), { method: 'POST' })
  returnToApp()
  await waitForPage(`${result}?trade_type=supply&trade_id=5001`)
  await see('获取支付结果中')
  await see('支付成功')
  open.mockRestore()
  assign.mockRestore()
})

it('opens the result of an outside payment after the phone has ended the app, unless the sheet was closed', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(window)
  await startPaying('支付宝')
  await waitForPage(`${result}?trade_type=supply&trade_id=5001`)
  await see('确认付款')
  await tap(document.querySelector('.van-popup__close-icon')!)
  expect(currentPage()).toBe('/addon/shop/pages/order/list')
  await startPaying('支付宝')
  await waitForPage(result)
  await fetch(String(open.mock.lastCall![0]), { method: 'POST' })
  await openApp(currentPage())
  await see('支付成功')
  open.mockRestore()
})

it.each([
  ['/addon/shop/pages/order/list', '支付'],
  ['/addon/shop/pages/order/detail?order_id=5021', '去支付'],
])(
  'checks no result if the member declined to open the outside payment: %s',
  async (page, button) => {
    Object.assign(navigator, { userActivation: { isActive: false } })
    await openApp(page)
    for (const label of [button, '支付宝', '确认支付']) await tap(label)
    await see('打开 localhost')
    await tap('取消')
    returnToApp()
    await sleep(50)
    expect(currentPage()).toBe(page)
    Reflect.deleteProperty(navigator, 'userActivation')
  },
)

it.each([
  'javascript:alert(1)',
  ' JavaScript:alert(1)',
  'java\tscript:alert(1)',
  'data:text/html,x',
  '/wap/',
  '',
])('does not open the link "%s" in another app', async link => {
  expect(await openAppLink(link)).toBe(false)
})

it('shows the result of a payment even if the server returns no details', async () => {
  await openApp(`${result}?trade_type=supply&trade_id=5900&status=2`)
  await see('支付成功')
  await waitUntilGone('￥')
  await tap('完成')
  await waitForPage('/addon/shop/pages/order/list')
})

it('lets a friend pay', async () => {
  Object.assign(order().goods[0], { num: 1, extend: { is_newcomer: 1, newcomer_price: '9.90' } })
  const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  await startPaying('找朋友帮忙付')
  await waitForPage('/app/pages/friendspay/share?id=5001&type=supply')
  for (const text of ['共1种商品', '￥9.90']) await see(text)
  await tap('找朋友帮忙付')
  await tap('复制链接')
  await vi.waitFor(() => expect(copy).toHaveBeenCalled())

  const friend = accounts.members[1]
  localStorage.setItem('app:wapToken', JSON.stringify(signIn(friend)))
  await openApp(copy.mock.lastCall![0].split('/wap')[1], { signedIn: false })
  await see('帮 岚小栖 付款')
  await tap(document.querySelector('[data-page="app/pages/friendspay/money"] .van-button')!)
  // The sheet stays open during the payment, so that the friend sees the result.
  const release = delayRequest('/pay')
  await tap('确认支付')
  await tap(document.querySelector('.van-popup__close-icon')!)
  await sleep(50)
  await see('确认付款')
  release()
  await waitForPage('/app/pages/pay/result?trade_type=friendspay')
  await see('支付成功')
  await tap('完成')
  await see('该订单已完成')
  expect([order().status, friend.balance]).toEqual(['2', '516.30'])
})

it('reloads a result that failed to load', async () => {
  await startPaying('余额支付')
  await give('支付密码', '123456')
  await waitForPage(result)
  refuseOnce('pay/info', '系统繁忙')
  await openApp(currentPage().replace('&status=2', ''))
  await tap('重新查询')
  await see('支付成功')
})
