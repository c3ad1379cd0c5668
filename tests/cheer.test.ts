import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../sandbox'
import { orderNumber } from '../sandbox/basics'
import { payCodeStatuses } from '../sandbox/cheer'
import {
  answerRequests,
  currentPage,
  delayResponse,
  loseResponseOnce,
  createdOrders,
  waitForPage,
  openApp,
  payFromBalance,
  refuseOnce,
  replyOnce,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  expectOneOrderDespiteLostResponse,
  openAppAs,
  setLocalItem,
  getLocalItem,
  goBack,
  navigateTo,
  openPages,
  recordRequests,
} from './app'

const page = (name: string) => `/addon/cheer/pages/${name}/index`
const demoMemberId = 1001
/** Members of the sandbox: without a verified name, during rush hour, and with a payment code. */
const [unverifiedMember, rushHourMember, codeOwner] = [1460, 1461, 1462]
/** Statuses of a payment code: the account waits for its quota; the code can be used. */
const [awaitsQuota, isUsable] = [3, 6]

/** Gives the app time to process the responses that have arrived. */
const processResponses = () => sleep(20)
beforeEach(() => void vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] }))
afterEach(() => void vi.useRealTimers())
/** Lets the app check the status of the payment code, which it does every 3 seconds. */
async function pollStatus(times = 1) {
  for (let poll = 0; poll < times; poll++) {
    vi.advanceTimersByTime(3000)
    await processResponses()
  }
}
/** Delays all requests to a path. Returns the functions that release them, in the order sent. */
function holdRequests(path: string) {
  const releases: (() => void)[] = []
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (url.includes(path)) await new Promise<void>(release => releases.push(release))
    return server(url, init)
  })
  return releases
}

/** Taps a key of the amount keypad, which also has the payment button. */
async function tapKey(key: string) {
  await see('温馨提示')
  const keys = [...document.querySelectorAll('footer button')]
  await tap(keys.find(({ textContent }) => textContent!.trim() === key)!)
}
async function payAmount(amount: string) {
  for (const digit of amount) await tapKey(digit)
  await tapKey('付款')
}
/** Taps the back arrow of the payment code, and a button of the dialog that opens. */
async function leavePaymentCode(dialogButton: string) {
  await tap(
    await vi.waitUntil(() =>
      document.querySelector('[data-page*=payment_code]:has(iframe) header button'),
    ),
  )
  await tap(dialogButton)
}
/** Opens the form that applies for a payment code. */
const openApplication = async () => tap((await see('开通支付码后')).nextElementSibling!)
async function applyForCode() {
  await type('手机号', '13800138000')
  await type('姓名', '岚小栖')
  await type('邮箱', 'xiaoqi@example.com')
  await type('身份证号码', '33010619900307124x')
  await tap('确认信息')
}
/** Applies for a payment code, and waits until the server has created the account. */
async function createAccount() {
  await openApp(page('cheer'))
  await openApplication()
  await applyForCode()
  await vi.waitUntil(() => payCodeStatuses[demoMemberId])
  await processResponses()
}
/** The page that orders payment codes for 100 to 500 yuan. */
const codeOrderPage = `${page('place_order')}?status=${isUsable}&max=500&min=100`

it('marks missing and invalid fields of the application for a payment code', async () => {
  const invalidPhone = '12800138000'
  await openApp(page('entrance'))
  await tap('立即下单')
  await openApplication()
  await type('手机号', invalidPhone)
  await tap('确认信息')
  await see('请输入正确的手机号')
  const wrongFields = ['手机号', '姓名', '邮箱', '身份证号码']
  expect(document.querySelectorAll('.van-field--error')).toHaveLength(wrongFields.length)
})

it('continues to the order of a payment code even if the response to the application is lost', async () => {
  await openApp(page('cheer'))
  await openApplication()
  loseResponseOnce('create_user')
  await applyForCode()
  await vi.waitUntil(() => payCodeStatuses[demoMemberId] === awaitsQuota)
  await processResponses()
  await pollStatus()
  // The account is ready, so the member can order a code.
  await waitForPage(codeOrderPage)
})

/** Buys a payment code, up to the page that shows it. */
async function buyPaymentCode(amount: string) {
  payCodeStatuses[demoMemberId] = isUsable
  await openApp(codeOrderPage)
  await payAmount(amount)
  await payFromBalance()
  await waitForPage(`${page('payment_code')}?url=http`)
}

it('opens the order list when the member leaves a new payment code and keeps it', async () => {
  await buyPaymentCode('200')
  await leavePaymentCode('保留付款码')
  await waitForPage(page('orderList'))
})

it('shows the order of a payment code as completed once a petrol station has scanned the code', async () => {
  await buyPaymentCode('200')
  const [{ order_no, order_id }] = createdOrders()
  const scanCode = () => sandbox.request(`/partner/fuel/${order_no}`, { method: 'POST' })
  await scanCode()
  await openApp(`${page('orderDetails')}?order_id=${order_id}`)
  for (const text of ['已完成', '支付码加油', '￥200.00']) await see(text)
  // This code was bought without a discount, so the page must not show one of ￥0.
  await waitUntilGone('优惠金额')
})

const stationsNearby = `${page('cheer')}?name=西湖文化广场&location=120.130,30.275`
const stationPage = `${page('details')}?stationId=YZ101`
/** A station that is more than 1 km away from the place of `stationsNearby`. */
const distantStation = '青禾加油站'

/** Lists only the stations within 1 km. This is the first option, which the picker preselects. */
async function filterWithinOneKilometre() {
  await tap('距离')
  await see('3km')
  await tap('确认')
  await see('距离 1km')
}

it('shortens the long name of a place in the link', async () => {
  await openApp(stationsNearby)
  await see('西湖文.')
})

it('finds petrol stations within a distance of the place in the link', async () => {
  const stationRequests = recordRequests('station_list')
  await openApp(stationsNearby)
  await see(distantStation)
  await filterWithinOneKilometre()
  await waitUntilGone(distantStation)
  const anyFuel = ''
  expect(stationRequests.at(-1)!.data).toMatchObject({
    longitude: '120.130',
    latitude: '30.275',
    oilId: anyFuel,
    filterDistance: '1',
  })
})

it.each([
  { amount: '99', message: '订单金额不能小于100元' },
  { amount: '150.555', message: '请输入正确金额' },
  { amount: '0x100', message: '请输入正确金额' },
])('orders no fuel for an amount of $amount', async ({ amount, message }) => {
  await openApp(stationPage)
  await type('请输入金额', amount)
  await tap('提交订单')
  await see(message)
  expect(createdOrders()).toEqual([])
})

it('orders fuel at a station only once although the response is lost', async () => {
  await openApp(stationPage)
  await tap('300元')
  await see('约40.00L')
  await expectOneOrderDespiteLostResponse('提交订单', 'order_create')
})

it('orders fuel only once if the member returns and selects the typed amount again', async () => {
  await openApp(stationPage)
  await type('请输入金额', '300')
  await see('约40.00L')
  await tap('提交订单')
  await see('余额支付')
  await goBack()
  for (const amount of ['400元', '300元']) await tap(amount)
  await see('约40.00L')
  await tap('提交订单')
  await see('余额支付')
  expect(createdOrders()).toHaveLength(1)
})

it('shows the discount on fuel before and after the payment', async () => {
  const [amount, litres, discountPerLitre] = [300, 40, 0.38]
  const discount = litres * discountPerLitre
  await openApp(stationsNearby)
  await tap('畅行加油站')
  await see(`直降￥${discountPerLitre}/L`)
  await tap(`${amount}元`)
  await see('约40.00L')
  await tap('提交订单')
  await payFromBalance()
  await waitForPage(page('orderList'))

  const openOrder = () => tap((amount - discount).toFixed(2))
  await openOrder()
  await see('共预计 40.00L')
  await see(`￥${discount.toFixed(2)}`)
})

it('orders no fuel while its price is being calculated', async () => {
  const quoteReleases = holdRequests('order_price')
  await openApp(stationPage)
  await tap('300元')
  await vi.waitUntil(() => quoteReleases.length === 1)
  await tap('提交订单')
  await see('正在计算价格，请稍候')
  expect(createdOrders()).toEqual([])
})

it('shows the price quote of the latest amount, even if the quote of an earlier one arrives later', async () => {
  const quoteReleases = holdRequests('order_price')
  await openApp(stationPage)
  await tap('200元')
  await tap('300元')
  await vi.waitUntil(() => quoteReleases.length === 2)

  const [releaseFor200, releaseFor300] = quoteReleases
  const litresFor300 = '约40.00L'
  releaseFor300()
  await see(litresFor300)
  releaseFor200()
  await processResponses()
  await see(litresFor300)
})

it.each([
  { problem: 'less than 20 yuan', invalidAmount: '15' },
  { problem: 'an amount with three decimals', invalidAmount: '150.555' },
])('requests no price quote for $problem', async ({ invalidAmount }) => {
  const validAmount = '150'
  const quoteRequests = recordRequests('order_price')
  await openApp(stationPage)
  await type('请输入金额', invalidAmount)
  const timeToRequestQuote = 1100
  await sleep(timeToRequestQuote)
  await type('请输入金额', validAmount)
  await vi.waitUntil(() => quoteRequests.length)
  expect(quoteRequests.map(({ data }) => data.amount)).toEqual([validAmount])
})

/** Selects the fuel grade 95, which only the pumps 3 and 7 have. */
async function selectGrade95() {
  await tap('选择油汽号')
  await tap('95#')
  await tap('确认')
  await see('7号')
}

it('selects the first pump with the new fuel grade, and clears the amount', async () => {
  await openApp(stationPage)
  await type('请输入金额', '150')
  await selectGrade95()
  expect((await see('3号')).getAttribute('aria-checked')).toBe('true')
  const amountField = document.querySelector<HTMLInputElement>('[placeholder=请输入金额]')!
  expect(amountField.value).toBe('')
})

it('ignores a price quote for the previous fuel grade', async () => {
  const quoteReleases = holdRequests('order_price')
  await openApp(stationPage)
  await type('请输入金额', '150')
  await vi.waitUntil(() => quoteReleases.length === 1)
  await selectGrade95()
  const [releaseForPreviousGrade] = quoteReleases
  releaseForPreviousGrade()
  await processResponses()
  await see('约0L')
  // The new grade has no amount yet, so the app has requested no second quote.
  expect(quoteReleases).toHaveLength(1)
})

it('applies for the quota of a payment code once, and polls the status at most 31 times', async () => {
  payCodeStatuses[demoMemberId] = awaitsQuota
  // The server accepts the application, but continues to report the quota as missing.
  const accepted = { code: 1 }
  replyOnce('apply_quota', accepted)
  const applications = recordRequests('apply_quota')
  const statusChecks = recordRequests('check_status')
  await openApp(page('cheer'))
  await see('加载中...')
  // One check when the page opens, and one after the application.
  const checksBeforePolling = 2
  expect(statusChecks).toHaveLength(checksBeforePolling)

  const maxPolls = 31
  await pollStatus(maxPolls + 4)
  await see('支付码正在处理中')
  expect(statusChecks).toHaveLength(checksBeforePolling + maxPolls)
  expect(applications).toHaveLength(1)
})

it('does not report a failed status check of a payment code while another page is open', async () => {
  payCodeStatuses[demoMemberId] = awaitsQuota
  replyOnce('apply_quota', { code: 1 })
  await openApp(page('cheer'))
  await see('加载中...')
  await navigateTo(page('orderList'))
  const refuseCheck = vi.fn(async () => Response.json({ code: 0, msg: '系统繁忙' }))
  answerRequests('check_status', refuseCheck)
  await pollStatus()
  expect(refuseCheck).toHaveBeenCalledOnce()
  expect(document.body.textContent).not.toContain('系统繁忙')
})

it.each([
  {
    outcome: 'opens the order form only once',
    hasLeft: false,
    expectedPages: ['cheer', 'open_pay_code', 'place_order'],
  },
  {
    outcome: 'opens no order form if the member has left the page',
    hasLeft: true,
    expectedPages: ['cheer'],
  },
])(
  'when two status checks of a payment code return at the same time, $outcome',
  async ({ hasLeft, expectedPages }) => {
    await createAccount()
    const checkReleases = holdRequests('check_status')
    await pollStatus(2)
    expect(checkReleases).toHaveLength(2)

    payCodeStatuses[demoMemberId] = isUsable
    if (hasLeft) await goBack('navigateBack')
    const [releaseFirst, releaseSecond] = checkReleases
    releaseFirst()
    releaseSecond()
    await processResponses()
    const timeToOpenPage = 20
    await sleep(timeToOpenPage)
    expect(await openPages()).toEqual(expectedPages.map(page))
  },
)

/** Error code with which the server refuses a payment while too many members are paying. */
const channelBusy = 2001

it('returns from the order form to the home page if the payment channel is busy, even if another page is in between', async () => {
  // Open the home page, and then the form that applies for a payment code.
  await createAccount()
  // The second status check opens the order form, on top of these two pages.
  await pollStatus(2)
  refuseOnce('create_order', '通道繁忙', channelBusy)
  await payAmount('300')
  await waitForPage(page('cheer'))
  await see('支付异常')
  await see('立即加油')
  // The order form has stored under this key that the channel is busy. The home page deletes the
  // value after showing the problem once.
  const keyOfBusyChannel = 'payCodeOpened'
  expect(getLocalItem(keyOfBusyChannel)).toBeNull()
})

it('shows the limit per payment during rush hour', async () => {
  await openAppAs(rushHourMember, page('cheer'))
  await see('每笔最高只能提交500元')
})

it('resets the filter of the stations when the popup about a busy payment channel closes', async () => {
  const [paymentCodeTab, stationsTab] = ['中石油/中石化', '其他石油']
  await openApp(stationsNearby)
  await filterWithinOneKilometre()

  refuseOnce('check_status', '通道繁忙', channelBusy)
  await tap(paymentCodeTab)
  const closePopup = () => tap('返回到加油站')
  await closePopup()
  await tap(stationsTab)
  await see(distantStation)
  await waitUntilGone('距离 1km')
})

const businessTravelPage = '/addon/cps/pages/cps/index?type=sl'
/** Closes the notice on the business travel page, which then requests the travel website's URL. */
const enterBusinessTravel = () => tap('知道了')
it.each([
  {
    service: 'the application for a payment code',
    servicePage: page('open_pay_code'),
    requestService: applyForCode,
  },
  {
    service: 'business travel',
    servicePage: businessTravelPage,
    requestService: enterBusinessTravel,
  },
])(
  'asks a member without a verified name to verify it before $service',
  async ({ servicePage, requestService }) => {
    await openAppAs(unverifiedMember, servicePage)
    await requestService()
    await tap('去实名')
    await waitForPage(
      '/addon/saas_supply_chain/pages/realname/realname?certificate_type=individual',
    )
  },
)

it('does not ask for the verification of a name on another page, if the member has left business travel', async () => {
  await openAppAs(unverifiedMember, page('entrance'))
  const releaseRefusal = delayResponse('xAccess')
  const accessRequests = recordRequests('xAccess')
  await navigateTo(businessTravelPage)
  await enterBusinessTravel()
  await vi.waitUntil(() => accessRequests.length)
  await goBack()
  releaseRefusal()
  await sleep(50)
  expect(document.body.textContent).not.toContain('去实名')
})

it("renews a member's access to business travel after a return from another page", async () => {
  const hasVerifiedName = '1'
  setLocalItem('isIndividual', hasVerifiedName)
  const accessRequests = recordRequests('xAccess')
  await openApp(businessTravelPage)
  await enterBusinessTravel()
  await vi.waitUntil(() => document.querySelector('iframe'))
  expect(accessRequests).toHaveLength(1)

  await navigateTo(page('result'))
  const returnFromOtherPage = () => tap('重新支付')
  await returnFromOtherPage()
  await vi.waitFor(() => expect(accessRequests).toHaveLength(2))
})

it.each([
  { problem: 'too low', amount: '50', message: '输入金额低于平台最小加油额度' },
  { problem: 'too high', amount: '600', message: '已超过单笔500元最大限制' },
  { problem: 'not a number', amount: '200..', message: '请正确输入金额' },
])('orders no payment code if the amount is $problem', async ({ amount, message }) => {
  await openAppAs(codeOwner, codeOrderPage)
  await payAmount(amount)
  await see(message)
  await processResponses()
  expect(createdOrders()).toEqual([])
})

const unusedCode = orderNumber(6611)
/** Opens the unused payment code from the list of orders. */
async function openUnusedCode() {
  await openAppAs(codeOwner, page('orderList'))
  await see(unusedCode)
  await tap('去使用')
  await waitForPage(page('payment_code'))
}

it('leads a member with an unused payment code to this code instead of the order form', async () => {
  await openAppAs(codeOwner, page('cheer'))
  await tap('立即加油')
  const acceptUnusedCode = () => tap('去使用')
  await acceptUnusedCode()
  await waitForPage(page('orderList'))
  await see(unusedCode)
})

it('keeps an unused payment code open if the server refuses the refund', async () => {
  await openUnusedCode()
  refuseOnce('order_return', '正在加油')
  await leavePaymentCode('退回并退款')
  await see('正在加油')
  expect(currentPage()).toContain(`orderNo=${unusedCode}`)
})

it('refunds an unused payment code only if the member selects this when leaving it', async () => {
  await openUnusedCode()
  await leavePaymentCode('保留付款码')
  await waitForPage(page('orderList'))

  await tap('去使用')
  await leavePaymentCode('退回并退款')
  await waitForPage(page('orderList'))
  await waitUntilGone('去使用')
})
