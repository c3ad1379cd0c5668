import { expect, it, onTestFinished, vi } from 'vitest'
import sandbox from '../sandbox'
import { orderNumber } from '../sandbox/basics'
import { routeTable } from '@/config/routes'
import { optionalTimeout } from '@/request/client'
import {
  answerRequests,
  delayRequest,
  navigateTo,
  openApp,
  recordRequests,
  see,
  setLocalItem,
  stubPosition,
  tap,
  waitForPage,
  waitUntilGone,
} from './app'

// The sandbox's home page links to all other pages, with the query parameters that they need.
const home = await (await sandbox.request('/api/diy/diy?name=DIY_INDEX')).text()
const links = [...home.replaceAll('\\', '').matchAll(/"url":"([^"]+)"/g)].map(([, url]) => url)
const addresses = routeTable.map(
  ({ path }) => links.find(url => url.split('?')[0] === path) ?? path,
)

const serverError = async () => new Response('Internal Server Error', { status: 500 })
const networkError = () => Promise.reject(new TypeError('Failed to fetch'))
/** Answers all requests with `answer`, until the returned function is called. */
const answerAllRequests = (answer: () => Promise<Response>) => answerRequests('', answer)

let pages: typeof import('@/platform/pages') | undefined
/**
 * Opens a page. Starts the app only for the first one, because this takes longer than opening a
 * page.
 */
async function openInRunningApp(address: string) {
  if (!pages) await openApp('/')
  pages ??= await import('@/platform/pages')
  // Store this ID again after each test, which clears it: without it, pages request no vouchers.
  setLocalItem('auth_planet_id', '91001')
  await pages.forceRelaunch(address)
}
function expectFailureOnPage() {
  const loadingIndicator = '[aria-label=加载中], .van-loading, .animate-spin'
  expect(document.querySelector(loadingIndicator), 'still loading').toBeNull()
  const page = document.querySelector(`[data-page="${pages!.getCurrentRoute()}"]`)!
  const elementsBelowHeader = [...page.querySelectorAll('.page-scroller *')].filter(
    element => !element.closest('header'),
  )
  const hasContent = elementsBelowHeader.some(
    element => element.matches('img, iframe') || element.textContent!.trim(),
  )
  expect(hasContent, 'something below the header').toBe(true)
  expect(page.textContent, 'a failure is not an empty list').not.toMatch(/暂无|0篇/)
  expect(page.querySelector('button, a'), 'a button or link').not.toBeNull()
}

it.each(addresses)(
  'reports a failure instead of an empty list, and offers a way to continue, while the server is down: %s',
  async address => {
    answerAllRequests(serverError)
    const errors = vi.spyOn(console, 'error').mockReset()
    await openInRunningApp(address)
    await vi.waitFor(expectFailureOnPage, { timeout: 10000, interval: 10 })
    expect(errors.mock.calls).toEqual([])
  },
)

it.each([
  {
    page: '/addon/ai_image/pages/picture/index?model_id=10',
    retryButton: '重试',
    failedRequest: 'aiimagemodel/10',
  },
  {
    page: '/addon/performance/pages/list/index',
    retryButton: '加载失败，点击重试',
    failedRequest: 'perform/cate_list',
  },
  {
    page: '/addon/cjszr/pages/vipcenter/index',
    retryButton: '加载失败，点击重试',
    failedRequest: 'member/member',
  },
  {
    page: '/addon/cjszr/pages/member/index',
    retryButton: '加载失败，点击重试',
    failedRequest: 'get_member_points',
  },
  {
    page: '/addon/cjszr/pages/gpt/index',
    retryButton: '重试',
    failedRequest: 'voice_model_list',
  },
])(
  'reloads all failed data of $page with one tap, and requests $failedRequest only once',
  async ({ page, retryButton, failedRequest }) => {
    const restoreServer = answerRequests('/api/', serverError)
    await openApp(page)
    const button = await see(retryButton)

    restoreServer()
    const requests = recordRequests(failedRequest)
    await tap(button)
    await waitUntilGone(retryButton)
    expect(requests).toHaveLength(1)
  },
)

it.each([
  {
    page: '/addon/little_demon_pusher/pages/account/index',
    failedRequest: 'magic_push/config',
    taps: ['设置推广奖励'],
    shown: '保存设置',
  },
  {
    page: '/addon/cjszr/pages/merge/video',
    // Only needed to show whether an avatar is still being cloned.
    failedRequest: 'avatar_list?model=',
    shown: '带货达人',
  },
  {
    page: '/addon/merchantEnter/pages/enter/enter',
    failedRequest: 'getMerchantType',
    shown: '营业执照编码',
  },
  {
    page: '/addon/merchant/pages/merchant/merchant_enter/merchant_enter?title=详情&istitle=true',
    failedRequest: 'merchant/categoryList',
    shown: '商品折扣',
  },
  {
    page: '/addon/cps/pages/order/index?channel=fresh-flower',
    failedRequest: 'cps/order_status',
    taps: ['加载失败，点击重试', '去支付'],
    shown: '支付明细',
  },
  {
    page: '/addon/freshFlower/pages/goods/category',
    failedRequest: 'flower/cate_list',
    shown: '仙人掌小盆',
  },
  {
    page: '/addon/cps/pages/living_payment/living_payment/index',
    failedRequest: 'gas/weg_map',
    taps: ['下一步'],
    shown: '缴费？',
  },
  {
    page: '/addon/scenic_area/pages/reserve/index?is_type=2',
    failedRequest: 'ticket/is_has_ticket',
    taps: ['云栖湿地公园'],
    shown: '立即购买',
  },
  {
    page: `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&mold=freshFlower`,
    failedRequest: 'order/getOrderPayMoney',
    taps: ['余额支付', '确认支付', '仍要支付'],
    shown: '支付密码',
  },
  {
    page: '/app/pages/auth/login',
    failedRequest: 'login/config',
    taps: ['忘记密码'],
    shown: '立即重置',
  },
  {
    page: '/app/pages/member/point',
    failedRequest: 'task/point',
    taps: ['去签到'],
    shown: '立即签到',
  },
  {
    page: '/addon/ai_image/pages/package',
    failedRequest: 'config/getconfig',
    taps: ['立即充值'],
    shown: '确认支付',
  },
])(
  'keeps $page usable while $failedRequest always fails',
  async ({ page, failedRequest, taps = [], shown }) => {
    answerRequests(failedRequest, serverError)
    await openApp(page)
    for (const text of taps) await tap(text)
    await see(shown)
  },
)

it.each([
  { page: '/addon/shop/pages/order/list', loadedText: '实付款' },
  { page: '/addon/shop/pages/goods/shopping', loadedText: '共3种商品' },
  {
    page: '/addon/saas_supply_chain/pages/payment/payment?sku_id=1030&num=1',
    loadedText: '提交订单',
  },
  { page: '/app/pages/member/index', loadedText: '我的余额' },
])(
  'reloads failed data by itself once the phone is back online: $page',
  async ({ page, loadedText }) => {
    const restoreNetwork = answerAllRequests(networkError)
    await openApp(page)
    dispatchEvent(new Event('offline'))
    await see('加载失败，点击重试')

    restoreNetwork()
    dispatchEvent(new Event('online'))
    await see(loadedText)
  },
)

it('loads the code of a page once the phone is back online, without reloading the whole app', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const reloadApp = vi.spyOn(location, 'reload')
  await openApp('/app/pages/setting/index')
  await see('退出登录')

  // The member opens a page whose code is not loaded yet while the phone is offline.
  const restoreNetwork = answerAllRequests(networkError)
  dispatchEvent(new Event('offline'))
  const { files } = await import('@/config/page-files')
  const aboutPage = '/src/app/pages/about_us/index.vue'
  const loadAboutPage = files[aboutPage]
  files[aboutPage] = networkError
  await navigateTo('/app/pages/about_us/index')
  await see('加载失败，点击重试')

  files[aboutPage] = loadAboutPage
  restoreNetwork()
  dispatchEvent(new Event('online'))
  await see('岚栖优选')
  expect(reloadApp).not.toHaveBeenCalled()
})

it.each([
  '/addon/shop/pages/goods/list',
  '/addon/cake/pages/order/index',
  '/addon/zv_sora/pages/detail?id=517',
])('loads a failed picture again once the phone is back online: %s', async page => {
  await openApp(page)
  const picture = await vi.waitUntil(() =>
    document.querySelector('.page-scroller img[src*="/upload/"]'),
  )
  const pictureUrl = picture.getAttribute('src')
  const findPicture = () => document.querySelector(`img[src="${pictureUrl}"]`)
  picture.dispatchEvent(new Event('error'))
  await vi.waitUntil(() => !findPicture())

  dispatchEvent(new Event('offline'))
  await see('当前无网络连接')
  dispatchEvent(new Event('online'))
  await vi.waitUntil(findPicture)
})

it.each([
  {
    part: 'the tabs above a list',
    page: '/addon/shop/pages/order/list',
    loadedText: '已关闭',
  },
  {
    part: 'tabs that had a placeholder',
    page: '/addon/shop/pages/academy/index',
    loadedText: '生活方式',
  },
  {
    part: 'a second list',
    page: '/addon/shop/pages/academy/detail?id=101',
    loadedText: '一盏灯拍出好商品图',
  },
  {
    part: 'the goods below the cart',
    page: '/addon/shop/pages/goods/shopping',
    loadedText: '猜你喜欢',
  },
  {
    part: 'a filled form',
    page: '/app/pages/index/diy_form_detail?record_id=700',
    loadedText: '林小栖',
  },
])('reloads $part as well after a tap on the first retry button', async ({ page, loadedText }) => {
  const restoreServer = answerAllRequests(serverError)
  await openApp(page)
  await see('加载失败，点击重试')

  restoreServer()
  const firstRetryButton = document.querySelector('[data-failure] button')!
  await tap(firstRetryButton)
  await see(loadedText)
  await waitUntilGone('加载失败')
})

it.each([
  {
    request: 'online_kefu_list',
    page: '/addon/shop/pages/gofly/chat',
    reachContent: () => vi.waitUntil(() => document.querySelector('iframe')),
  },
  {
    request: 'verifyAddMaterial',
    page: '/addon/saas_supply_chain/pages/manage/manage',
    reachContent: () => see('资质信息'),
  },
  {
    request: 'verifyBankCard',
    page: '/addon/saas_supply_chain/pages/enter/enter?index=3',
    reachContent: () => see('请选择职业'),
  },
  {
    request: 'discount/config',
    page: '/addon/shop/pages/discount/list',
    reachContent: () => see('今日疯抢'),
  },
  {
    request: 'cms/category',
    page: '/addon/shop/pages/academy/index',
    reachContent: () => see('人看过'),
  },
  {
    request: 'geocode/regeo',
    page: '/addon/shop/pages/nearby/index',
    async reachContent() {
      // The button shows 失败 instead of the place, but still opens the selection of a place.
      await tap('失败')
      await waitForPage('/addon/shop/pages/region/index')
    },
  },
  {
    request: 'goods/detail',
    page: '/addon/shop/pages/order/list?status=1',
    sendRequest: () => tap('支付'),
    reachContent: () => see('余额支付'),
  },
])(
  'lets the member use $page if $request gets no response in time',
  async ({ request, page, sendRequest, reachContent }) => {
    stubPosition(onSuccess => onSuccess({ coords: { latitude: 30.27, longitude: 120.12 } }))
    delayRequest(request)
    const requests = recordRequests(request)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())

    await openApp(page)
    await sendRequest?.()
    await vi.waitFor(() => expect(requests).toHaveLength(1))
    vi.advanceTimersByTime(optionalTimeout)
    await reachContent()
  },
)
