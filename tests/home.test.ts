import { expect, it, vi } from 'vitest'
import { pageConfigs } from '../sandbox/app/pages'
import { latestVersion, notices } from '../sandbox/app/site'
import type { FeatureLink } from '@/api/site'
import { sendEarlyRequests } from '@/platform/early'
import {
  waitForPage,
  openApp,
  tapByLabel,
  see,
  waitUntilGone,
  tap,
  sleep,
  delayRequest,
  setLocalItem,
  getLocalItem,
  recordRequests,
} from './app'

const tea = '岚山高山云雾绿茶 250g'

/**
 * Replaces the responses to all requests with this text in their URL, until the returned function
 * is called.
 */
function answerRequests(part: string, answer: () => Promise<Response>) {
  const server = fetch
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    url.includes(part) ? answer() : server(url, init),
  )
  return () => vi.stubGlobal('fetch', server)
}
const loseConnection = () => Promise.reject(new TypeError('Failed to fetch'))

it("uses the responses to requests that were sent before the app's code had loaded", async () => {
  const requests = recordRequests()
  const requestLines = () => requests.map(({ method, url }) => `${method} ${url}`)
  history.replaceState(null, '', '/wap/')
  sendEarlyRequests('/wap/', '', '100000')
  const earlyRequests = requestLines()
  expect(earlyRequests).not.toEqual([])

  await openApp('/')
  await see(tea)
  const laterRequests = requestLines().slice(earlyRequests.length)
  expect(laterRequests.filter(request => earlyRequests.includes(request))).toEqual([])

  // The list continues after the goods that were requested early.
  document.querySelector('.page-scroller')!.dispatchEvent(new Event('scroll'))
  await see('云南小粒咖啡豆')
  const goodsRequests = requests.filter(({ url }) => url.includes('getpages'))
  expect(goodsRequests[1].data.page).toBe('2')
})

it('starts with the sections of the last visit, keeps them while the server fails, and loads the goods on a retry', async () => {
  await openApp('/')
  await see('积分商城')
  const endOutage = answerRequests(
    '/api/',
    async () => new Response('Internal Server Error', { status: 500 }),
  )
  await openApp('/')
  await see('积分商城')
  await see('祝您选购愉快')
  await see('加载失败，点击重试')
  endOutage()
  await tap('加载失败，点击重试')
  await see(tea)
})

it('shows the goods of the latest category, even if those of an earlier one arrive later', async () => {
  await openApp('/')
  await see('食品')
  const womensWear = 'goods_category=2&'
  const releaseWomensWear = delayRequest(womensWear)
  await tap('女装')
  await waitUntilGone(tea)
  await tap('数码')
  await see('智能运动手表')
  releaseWomensWear()
  await sleep(50)
  await see('智能运动手表')
  await waitUntilGone('法式碎花连衣裙')
})

it('sorts the goods of a category by price in both directions or by sales, until a pull-down', async () => {
  await openApp('/')
  await see('食品')
  await tap('数码')
  await see('智能运动手表')
  const goodsRequests = recordRequests('getpages')
  await tap('价格')
  await tap('价格')
  await tap('销量')
  const firstPage = { page: '1', limit: '10', goods_category: '6' }
  await vi.waitFor(() =>
    expect(goodsRequests.map(({ data }) => data)).toEqual([
      { ...firstPage, order: 'price', sort: 'desc' },
      { ...firstPage, order: 'price', sort: 'asc' },
      { ...firstPage, order: 'sale_num', sort: 'desc' },
    ]),
  )
  const { startPullDownRefresh } = await import('@/platform/pages')
  await startPullDownRefresh()
  expect(goodsRequests.at(-1)!.data).toEqual({ ...firstPage, order: '', sort: '' })
})

it('returns the focus to the layer or page below when automatically opened dialogs close, in any order', async () => {
  localStorage.removeItem('app:announcementId')
  await openApp('/')
  await see('查看更多')
  const { showModal } = await import('@/platform/messages')
  const expectFocusOn = (selector: string) =>
    vi.waitFor(() => expect(document.activeElement!.matches(selector)).toBe(true))
  const dialog = '[aria-label=登录已过期]'
  async function openDialog() {
    showModal({ content: '登录已过期' })
    await expectFocusOn(dialog)
  }
  // The upper layer closes first.
  await openDialog()
  await tap('确定')
  await expectFocusOn('.announcement')

  // The lower layer closes first.
  await openDialog()
  await tapByLabel('关闭')
  await tap('确定')
  await expectFocusOn('h1')

  // On an iPhone, a tapped button does not get the focus, but it must get it when the dialog
  // closes.
  await tap('女装')
  await openDialog()
  await tap('确定')
  await vi.waitFor(() => expect(document.activeElement!.textContent!.trim()).toBe('女装'))
})

it.each([
  { popup: 'once', is_modal: 1, lastClosedId: '', isOpened: true },
  { popup: 'once, and it was closed', is_modal: 1, lastClosedId: 11, isOpened: false },
  { popup: 'at each start', is_modal: 2, lastClosedId: 11, isOpened: true },
  { popup: 'never', is_modal: 0, lastClosedId: '', isOpened: false },
])(
  'opens the announcement as a popup as often as the shop has set: $popup',
  async ({ is_modal, lastClosedId, isOpened }) => {
    const [announcement] = notices.list
    announcement.is_modal = is_modal
    setLocalItem('announcementId', lastClosedId)
    // The popup does not depend on the check for updates.
    answerRequests('new_version', loseConnection)
    await openApp('/')
    await see('祝您选购愉快')
    if (!isOpened) {
      await sleep(200)
      return expect(document.querySelector('.announcement')).toBeNull()
    }
    await see('查看更多')
    await tap(document.querySelector('.van-popup__close-icon')!)
    expect(getLocalItem('announcementId')).toBe(announcement.id)
  },
)

it('never blocks the web shop with an app update, as a browser has nothing to install', async () => {
  latestVersion.version = {
    version_name: '9.9.9',
    version_desc: '更快更稳',
    is_forced_upgrade: 1,
    upgrade_type: 'app',
    package_path: '',
  }
  await openApp('/')
  await see('查看更多')
  await waitUntilGone('更快更稳')
})

it('sorts the visible feature links, opens pages of the app but no scripts, and explains links that do not work', async () => {
  const [appPage, webPage, unknownType] = [1, 3, 5]
  const makeLink = (id: number, name: string, settings: Partial<FeatureLink>) => ({
    id,
    name,
    icon: '',
    tag_text: '',
    link_type: 2,
    link_path: '',
    is_open: 1,
    not_open_tips: '',
    ...settings,
  })
  pageConfigs[1] = {
    shop_popular_features_app: [
      makeLink(9, '第二', { sort: 3, link_type: webPage, link_path: 'javascript:alert(1)' }),
      makeLink(4, '第四', { sort: 0, link_type: unknownType }),
      makeLink(7, '第一', { sort: 1, is_open: 0, link_type: appPage, not_open_tips: '敬请期待' }),
      makeLink(2, '第三', {
        tag_text: '兑好礼品',
        link_type: appPage,
        link_path: '/addon/shop/pages/affiche/list',
      }),
      makeLink(1, '不见', { is_show: 0 }),
    ],
  }
  const openWindow = vi.spyOn(window, 'open').mockReturnValue(window)
  await openApp('/')
  // Links without `sort` come last, by ID. The first character of the name replaces a missing icon.
  const features = (await see('第一')).closest('section')!
  expect(features.textContent).toMatch(/第\s*第一\s*第\s*第二\s*第\s*兑好\s*第三\s*第\s*第四/)

  await tap('第一')
  await see('敬请期待')
  await tap('第四')
  await see('链接类型错误')
  await tap('第二')
  expect(openWindow).not.toHaveBeenCalled()
  await tap('第三')
  await waitForPage('/addon/shop/pages/affiche/list')
})

it('records a visit of goods once, and opens their page even if that fails', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  answerRequests('goods/browse', loseConnection)
  const visitRequests = recordRequests('shop/goods/browse')
  await openApp('/')
  await tap(tea)
  await waitForPage('/addon/saas_supply_chain/pages/goods/detail?goods_id=101')
  expect(visitRequests.map(({ method }) => method)).toEqual(['POST'])
})
