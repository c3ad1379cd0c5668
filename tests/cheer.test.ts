import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { orderNumber } from '../sandbox/basics'
import { payCodes } from '../sandbox/cheer'
import { accounts, signIn } from '../sandbox/state/members'
import {
  currentPage,
  loseResponseOnce,
  createdOrders,
  waitForPage,
  openApp,
  payFromBalance,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  expectOneOrderDespiteLostResponse,
} from './app'

const page = (name: string) => `/addon/cheer/pages/${name}/index`
const settle = () => sleep(20)

beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }))
afterEach(() => void vi.useRealTimers())
async function tick(times = 1) {
  for (; times; times--) {
    vi.advanceTimersByTime(3000)
    await settle()
  }
}

function openAs(id: number, path: string) {
  localStorage['app:wapToken'] = JSON.stringify(
    signIn(accounts.members.find(({ member_id }) => member_id === id)!),
  )
  return openApp(path, { signedIn: false })
}
/**
 * Collects the URLs of the requests to a path. `before` may delay a request or return its response.
 */
function watchCall(path: string, before?: () => Promise<Response | void>) {
  const answer = fetch
  const sent: string[] = []
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (!url.includes(path)) return answer(url, init)
    sent.push(url)
    return (await before?.()) ?? answer(url, init)
  })
  return sent
}
function holdCall(path: string) {
  const held: (() => void)[] = []
  watchCall(path, () => new Promise(release => held.push(release)))
  return held
}
async function press(keys: string) {
  await see('温馨提示')
  for (const key of keys)
    await tap(
      [...document.querySelectorAll('footer button')].find(one => one.textContent!.trim() === key)!,
    )
}
const pay = () =>
  press('').then(() =>
    tap(
      [...document.querySelectorAll('footer button')].find(
        one => one.textContent!.trim() === '付款',
      )!,
    ),
  )
async function leaveCode(answer: string) {
  await tap(
    await vi.waitUntil(() =>
      document.querySelector('[data-page*=payment_code]:has(iframe) header button'),
    ),
  )
  await tap(answer)
}
async function applyForCode() {
  await type('手机号', '13800138000')
  await type('姓名', '岚小栖')
  await type('邮箱', 'xiaoqi@example.com')
  await type('身份证号码', '33010619900307124x')
  await tap('确认信息')
}

it('activates the payment code, even if a response is lost, and pays for refuelling with it', async () => {
  await openApp(page('entrance'))
  await tap('立即下单')
  await tap((await see('开通支付码后')).nextElementSibling!)
  await type('手机号', '12800138000')
  await tap('确认信息')
  await see('请输入正确的手机号')
  expect(document.querySelectorAll('.van-field--error')).toHaveLength(4)
  loseResponseOnce('create_user')
  await applyForCode()
  await vi.waitUntil(() => payCodes[1001] === 3)
  await settle()
  await tick()
  await waitForPage(`${page('place_order')}?status=6&max=500&min=100`)
  await press('200')
  await pay()
  await payFromBalance()
  await waitForPage(`${page('payment_code')}?url=http`)
  await leaveCode('保留付款码')
  await waitForPage(page('orderList'))
  const [order] = createdOrders()
  await sandbox.request(`/partner/fuel/${order.order_no}`, { method: 'POST' })
  await openApp(`${page('orderDetails')}?order_id=${order.order_id}`)
  for (const text of ['已完成', '支付码加油', '￥200.00']) await see(text)
  await waitUntilGone('优惠金额')
})

it('finds a station by its filters, and pays for the selected pump once', async () => {
  const lists = watchCall('station_list')
  await openApp(`${page('cheer')}?name=西湖文化广场&location=120.130,30.275`)
  await see('西湖文.')
  await see('青禾加油站')
  await tap('距离')
  await see('3km')
  await tap('确认')
  await see('距离 1km')
  await waitUntilGone('青禾加油站')
  expect(lists.at(-1)).toContain('longitude=120.130&latitude=30.275&oilId=&filterDistance=1')
  await tap('畅行加油站')
  await see('直降￥0.38/L')
  await type('请输入金额', '99')
  await tap('提交订单')
  await see('订单金额不能小于100元')
  await tap('300元')
  await see('约40.00L')
  await expectOneOrderDespiteLostResponse('提交订单', 'order_create')
  await payFromBalance()
  await waitForPage(page('orderList'))
  await tap('284.80')
  await see('共预计 40.00L')
  await see('￥15.20')
})

it('shows no price quote for another amount or fuel grade', async () => {
  const quotes = holdCall('order_price')
  await openApp(`${page('details')}?stationId=YZ101`)
  await tap('200元')
  await tap('300元')
  await vi.waitUntil(() => quotes[1])
  await tap('提交订单')
  await see('正在计算价格，请稍候')
  quotes[1]()
  await see('约40.00L')
  quotes[0]()
  await settle()
  await see('约40.00L')
  for (const text of ['15', '150']) await type('请输入金额', text)
  await see('约0L')
  await vi.waitUntil(() => quotes[2])
  await tap('选择油汽号')
  await tap('95#')
  await tap('确认')
  await see('7号')
  expect((await see('3号')).getAttribute('aria-checked')).toBe('true')
  quotes[2]()
  await settle()
  await see('约0L')
  expect(quotes).toHaveLength(3)
})

it('applies for the quota once, and stops polling after 31 further status checks', async () => {
  payCodes[1001] = 3
  const applications = watchCall('apply_quota', async () => Response.json({ code: 1 }))
  const checks = watchCall('check_status')
  await openApp(page('cheer'))
  await see('加载中...')
  await tick(35)
  await see('支付码正在处理中')
  expect([applications.length, checks.length]).toEqual([1, 2 + 31])
})

it.each([
  ['opens the form once', false, ['cheer', 'open_pay_code', 'place_order']],
  ['opens no page after the member has left', true, ['cheer']],
])('when two status checks return at the same time, %s', async (_, leaves, stack) => {
  await openApp(page('cheer'))
  await tap((await see('开通支付码后')).nextElementSibling!)
  await applyForCode()
  await vi.waitUntil(() => payCodes[1001])
  await settle()
  const checks = holdCall('check_status')
  await tick(2)
  payCodes[1001] = 6
  const { navigateBack, pageStack } = await import('@/platform/pages')
  if (leaves) await navigateBack()
  for (const release of checks.slice(0, 2)) release()
  await settle()
  await settle()
  expect(pageStack.value.map(({ route }) => route.split('/')[3])).toEqual(stack)
})

it('returns from a busy payment channel to the home page, skipping the activation page', async () => {
  await openApp(page('cheer'))
  await tap((await see('开通支付码后')).nextElementSibling!)
  await applyForCode()
  await vi.waitUntil(() => payCodes[1001])
  await settle()
  await tick(2)
  await press('300')
  refuseOnce('create_order', '通道繁忙', 2001)
  await pay()
  await waitForPage(page('cheer'))
  await see('支付异常')
  await see('立即加油')
  expect(localStorage['app:payCodeOpened']).toBeUndefined()
})

it('resets the filter labels when the popup about a busy payment channel closes', async () => {
  await openAs(1461, page('cheer'))
  await see('每笔最高只能提交500元')
  await tap(document.querySelector('[aria-label=关闭]')!)
  await tap('其他石油')
  await tap('距离')
  await see('3km')
  await tap('确认')
  await see('距离 1km')
  refuseOnce('check_status', '通道繁忙', 2001)
  await tap(document.querySelector('[role=tab]')!)
  await tap('返回到加油站')
  await tap('其他石油')
  await see('青禾加油站')
  await waitUntilGone('距离 1km')
})

it.each([
  [page('open_pay_code'), applyForCode],
  ['/addon/cps/pages/cps/index?type=sl', () => tap('知道了')],
])('leads a member without a verified name from %s to the verification', async (path, ask) => {
  await openAs(1460, path)
  await ask()
  await tap('去实名')
  await waitForPage('/addon/saas_supply_chain/pages/realname/realname?certificate_type=individual')
})

it("renews a verified traveller's access after a return from another page", async () => {
  localStorage['app:isIndividual'] = '"1"'
  const accesses = watchCall('xAccess')
  await openApp('/addon/cps/pages/cps/index?type=sl')
  await tap('知道了')
  await vi.waitUntil(() => document.querySelector('iframe'))
  const { openPage } = await import('@/utils/navigation')
  await openPage({ url: '/addon/cheer/pages/result/index' })
  await tap('重新支付')
  await vi.waitFor(() => expect(accesses).toHaveLength(2))
})

it.each([
  ['50', '输入金额低于平台最小加油额度'],
  ['600', '已超过单笔500元最大限制'],
  ['200..', '请正确输入金额'],
])('orders no payment code for %s', async (keys, message) => {
  await openAs(1462, `${page('place_order')}?status=6&max=500&min=100`)
  await press(keys)
  await pay()
  await see(message)
  await settle()
  expect(createdOrders()).toEqual([])
})

it('shows an unused code again, and refunds it only if the member confirms and the server agrees', async () => {
  await openAs(1462, page('cheer'))
  await tap('立即加油')
  await tap('去使用')
  await see(orderNumber(6611))
  await tap('去使用')
  await waitForPage(page('payment_code'))
  refuseOnce('order_return', '正在加油')
  await leaveCode('退回并退款')
  await see('正在加油')
  expect(currentPage()).toContain(`orderNo=${orderNumber(6611)}`)
  await leaveCode('保留付款码')
  await waitForPage(page('orderList'))
  await tap('去使用')
  await leaveCode('退回并退款')
  await waitForPage(page('orderList'))
  await waitUntilGone('去使用')
})
