import { expect, it, onTestFinished, vi } from 'vitest'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  see,
  waitUntilGone,
  tap,
  type,
  getLocalItem,
  sleep,
} from './app'

const search = () =>
  tap(document.querySelector('[data-page]:not([style*=none]) header .text-primary')!)

/**
 * Opens a page and lets its request for the phone's position time out. `find` delivers the position
 * afterwards.
 */
async function openUnanswered(page: string, state: PermissionState = 'prompt') {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const ask = vi.fn<(tell: (found: object) => void) => void>()
  Object.defineProperty(navigator, 'geolocation', {
    value: { getCurrentPosition: ask },
    configurable: true,
  })
  vi.spyOn(navigator.permissions, 'query').mockResolvedValue({ state } as PermissionStatus)
  await openApp(`/addon/${page}`)
  await vi.waitUntil(() => ask.mock.calls.length)
  vi.advanceTimersByTime(5000)
  function find() {
    const inShanghai = { coords: { longitude: 121.475, latitude: 31.232 } }
    ask.mockImplementation(tell => tell(inShanghai))
    ask.mock.calls[0][0](inShanghai)
  }
  return { ask, find }
}
const movies = 'movie/pages/movieHot/index'
it.each([
  [movies, '北京', '上海'],
  ['scenic_area/pages/reserve/index', '未定位', '上海市'],
  ['live/pages/live/index', '选择城市', '上海'],
  ['cps/pages/living_payment/living_payment/index', '选择省份', '上海市'],
  [
    'merchant/pages/LocalLife/LocalLife_list/LocalLife_list',
    '无法获取当前位置',
    '老陈手工面馆（南京东路店）',
  ],
])(
  'continues without a position while the permission request is open, and uses the position once it is granted: %s',
  async (page, without, found) => {
    const { ask, find } = await openUnanswered(page)
    await see(without)
    expect(ask).toHaveBeenCalledOnce()
    find()
    await see(found)
    await waitUntilGone(without)
  },
)

it('waits for a slow position if the permission is already granted', async () => {
  const { ask, find } = await openUnanswered(movies, 'granted')
  await sleep(50)
  await waitUntilGone('北京')
  find()
  await see('上海')
  expect(ask).toHaveBeenCalledOnce()
})

it.each([
  [
    'has selected a city',
    async () => (await tap('北京'), await tap('成都'), await waitUntilGone('北京')),
    '成都',
  ],
  ['has scrolled down', () => (document.querySelector('.page-scroller')!.scrollTop = 300), '北京'],
])(
  'does not change the city for a member who %s before the permission is granted',
  async (_, go, shown) => {
    const { ask, find } = await openUnanswered(movies)
    await see('北京')
    await go()
    find()
    await sleep(50)
    await see(shown)
    expect(ask).toHaveBeenCalledOnce()
  },
)

it('applies a position that arrived on another page once the member returns', async () => {
  const { ask, find } = await openUnanswered(movies)
  await see('北京')
  await tap('订单')
  await waitForPage('/addon/movie/pages/order/index')
  find()
  await sleep(50)
  expect(ask).toHaveBeenCalledOnce()
  await goBack()
  await see('上海')
})

const scenic = 'scenic_area/pages/LocalLife_region/index?'
it.each([
  [scenic, '豫园', 'scenic_area/pages/reserve/index?is_type=1&name=豫园&location=121.492,31.227'],
  [scenic, '西安', 'scenic_area/pages/reserve/index?is_type=1&name=西安'],
  [scenic, '重新定位', 'scenic_area/pages/reserve/index?is_type=1'],
  [
    'performance/pages/region/index?type=2&',
    '豫园',
    'performance/pages/list/index?location=121.492,31.227',
  ],
  [
    'performance/pages/region/index?type=teethClean&',
    '重新定位',
    'teethClean/pages/teethClean/index',
  ],
  [
    'cheer/pages/LocalLife_region/index?',
    '豫园',
    'cheer/pages/cheer/index?name=豫园&location=121.492,31.227',
  ],
  ['housewifery/pages/LocalLife_region/index?', '重新定位', 'housewifery/pages/list/index'],
])('leads from the place picker %s with "%s" to its list', async (picker, choice, list) => {
  await openApp(`/addon/${picker}address=上海市`)
  await see(choice)
  await waitUntilGone('[]')
  await tap(choice)
  await vi.waitFor(() => expect(currentPage()).toBe(`/addon/${list}`))
})

it.each([
  {
    area: 'cheer',
    field: '请输入加油站名称',
    word: '青禾',
    row: '¥7.47/L',
    other: '畅行',
    opens: 'stationId=YZ302',
    at: '春熙路站',
  },
  {
    area: 'housewifery',
    field: '做饭 / 清洁',
    word: '做饭',
    row: '¥118',
    other: '日常清洁',
    opens: 'goodsId=2304',
    at: '上门做饭',
  },
])(
  'searches $area for a term, stores it in the history and opens a result',
  async ({ area, field, word, row, other, opens, at }) => {
    const page = `/addon/${area}/pages/LocalLife_search/index?longitude=104.081&latitude=30.655`
    await openApp(page)
    await type(field, '火星')
    await search()
    await see('暂无数据')
    await type(field, word)
    await search()
    await see(row)
    await see('没有更多数据了...')
    await waitUntilGone(other)
    expect(getLocalItem(`historys_${area}`)).toEqual(['火星', word])

    await openApp(page)
    await tap(word)
    await tap(at)
    await waitForPage(
      `/addon/${area}/pages/details/index?${opens}&longitude=104.081&latitude=30.655`,
    )
  },
)

it.each([
  ['live_city', '仙桃'],
  ['mobile', null],
])(
  'stores the selected city for the page below, but only under an allowed key: %s',
  async (key, kept) => {
    await openApp(`/addon/components/city-locate/index?type=${key}`, { signedIn: false })
    await see('齐齐哈尔')
    await waitUntilGone('直辖')
    await type('请输入城市名称', '火星')
    await waitUntilGone('齐齐哈尔')
    await type('请输入城市名称', ' 仙 ')
    await tap('仙桃')
    await waitUntilGone('仙桃')
    expect(getLocalItem(key)).toBe(kept)
  },
)
