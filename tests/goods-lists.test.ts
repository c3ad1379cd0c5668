import { expect, it, vi } from 'vitest'
import { designs } from '../sandbox/designs'
import { listSettings } from '../sandbox/shop/lists'
import { cart } from '../sandbox/state/cart'
import { browsingHistory, favourites } from '../sandbox/state/favourites'
import { newcomers } from '../sandbox/state/offers'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  scrollToEnd,
  see,
  waitUntilGone,
  signInByHand,
  tap,
  type,
  setLocalItem,
  getLocalItem,
  tapByLabel,
  recordRequests,
  demoMember,
  openSignIn,
} from './app'

const findByLabel = (label: string) =>
  [...document.querySelectorAll(`[aria-label="${label}"]`)].at(-1)!

// ---- search and list ----

const searchPage = '/addon/shop/pages/goods/search'
const searchHistory = () => getLocalItem('goodsSearchHistory')
const submitSearch = () => tap(document.querySelector('form > button')!)

it('searches for the entered text, and moves it to the end of the history without the spaces around it', async () => {
  setLocalItem('goodsSearchHistory', ['草莓', '耳机'])
  await openApp(searchPage, { signedIn: false })
  await type('云雾绿茶', ' 草莓 ')
  await submitSearch()
  await waitForPage('/addon/shop/pages/goods/list?goods_name= 草莓 ')
  await see('丹东草莓')
  expect(searchHistory()).toEqual(['耳机', '草莓'])
})

it('searches for the placeholder if the field is empty', async () => {
  const placeholder = '云雾绿茶'
  await openApp(searchPage)
  await type(placeholder, '')
  await submitSearch()
  await waitForPage(`/addon/shop/pages/goods/list?goods_name=${placeholder}`)
  expect(searchHistory()).toEqual([placeholder])
})

it('clears the search history only after a confirmation', async () => {
  setLocalItem('goodsSearchHistory', ['草莓', '耳机'])
  await openApp(searchPage)
  await tapByLabel('删除历史记录')
  await tap('取消')
  expect(searchHistory()).toHaveLength(2)
  await tapByLabel('删除历史记录')
  await tap('确定')
  await waitUntilGone('历史搜索')
  expect(searchHistory()).toEqual([])
})

it('sorts the found goods by price, the highest first', async () => {
  const goodsRequests = recordRequests('goods_name')
  await openApp('/addon/shop/pages/goods/list?goods_name=草莓')
  await see('丹东草莓')
  await tap('价格')
  await vi.waitFor(() =>
    expect(goodsRequests.at(-1)!.data).toMatchObject({ order: 'price', sort: 'desc' }),
  )
})

it('opens the list without a search term if the member enters none and the shop has no default one', async () => {
  const suggestion = '香薰'
  listSettings.search = { default_word: '', search_words: [suggestion] }
  await openApp(searchPage)
  // Wait until the settings of the shop have loaded.
  await see(suggestion)
  await submitSearch()
  await waitForPage('/addon/shop/pages/goods/list?goods_name=')
  expect(searchHistory()).toBeNull()
})

it('lists only goods that a coupon is valid for', async () => {
  const electronicsCoupon = 10
  await openApp(`/addon/shop/pages/goods/list?coupon_id=${electronicsCoupon}`)
  await see('无线降噪头戴耳机')
  await waitUntilGone('岚山高山云雾绿茶')
})

const [electronics, mattresses] = ['6', '511']

it.each([
  {
    layout: 'main categories and their goods, without subcategories',
    settings: { level: 1, template: 'style-1' },
    category: '',
    shown: ['女装', '法式碎花连衣裙'],
    hidden: ['鞋包'],
  },
  {
    layout: 'subcategories above the goods, with the mattresses of the link',
    settings: { level: 2, template: 'style-1' },
    category: mattresses,
    shown: ['厨房', '床垫', '天然乳胶床垫'],
    hidden: ['香薰蜡烛'],
  },
  {
    layout: 'subcategories beside the goods, with the electronics of the link',
    settings: { level: 2, template: 'style-2' },
    category: electronics,
    shown: ['影音', '无线降噪头戴耳机'],
    hidden: [],
  },
  {
    layout: 'only the title, as this layout does not exist',
    settings: { level: 1, template: 'style-2' },
    category: '',
    shown: ['全部分类'],
    hidden: ['女装'],
  },
])(
  'shows the categories in the layout that the shop has configured: $layout',
  async ({ settings, category, shown, hidden }) => {
    Object.assign(listSettings.category, settings)
    await openApp(`/addon/shop/pages/goods/category?category_id=${category}`)
    for (const text of shown) await see(text)
    for (const text of hidden) await waitUntilGone(text)
  },
)

it('requests the goods of a category with the price type of the link', async () => {
  Object.assign(listSettings.category, { level: 2, template: 'style-2' })
  const requestsWithPriceType = recordRequests('price_type=supply_daihuo')
  await openApp(
    `/addon/shop/pages/goods/category?category_id=${electronics}&price_type=supply_daihuo`,
  )
  await see('无线降噪头戴耳机')
  expect(requestsWithPriceType).not.toEqual([])
})

// ---- favourites and browsing history ----

it('loads further favourites at the end of the list', async () => {
  await openApp('/addon/shop/pages/goods/collect')
  await see('共10件商品')
  await scrollToEnd()
  await see('共25件商品')
})

it('asks for a selection before favourites are removed', async () => {
  await openApp('/addon/shop/pages/goods/collect')
  await tap('管理')
  await tap('取消收藏')
  await see('请先选择收藏的商品')
})

it('removes the selected favourites, and clears the selection', async () => {
  const { length: favouritesBefore } = favourites.list
  await openApp('/addon/shop/pages/goods/collect')
  await tap('管理')
  await tapByLabel('智能运动手表')
  await tapByLabel('复古胶片相机')
  await tap('取消收藏')
  await see('已取消收藏')
  await waitUntilGone('智能运动手表')
  expect(favourites.list).toHaveLength(favouritesBefore - 2)

  // Nothing is selected any more.
  await tap('取消收藏')
  await see('请先选择收藏的商品')
})

it('no longer lists a favourite that was removed on its goods page', async () => {
  await openApp('/addon/shop/pages/goods/collect')
  await tap('智能运动手表')
  await tap('已收藏')
  await see('已取消收藏')
  await goBack()
  await waitUntilGone('智能运动手表')
})

const [latestDay, middleDay, firstDay] = ['2024-05-02', '2024-05-01', '2024-04-30']
const latestGoods = 101
const middleDaySize = 11
/** Number of all goods in the browsing history, and of those on the first page of the list. */
const [historySize, firstPageSize] = [1 + middleDaySize + 1, 10]
/** Opens a browsing history with 1, 11 and 1 goods on the three days, and starts selecting. */
async function editBrowsingHistory() {
  const makeVisit = (goods_id: number, browse_time: string) => ({
    member_id: 1001,
    goods_id,
    browse_time,
  })
  browsingHistory.list = [
    makeVisit(latestGoods, `${latestDay} 10:00:00`),
    ...Array.from({ length: middleDaySize }, (_, index) =>
      makeVisit(102 + index, `${middleDay} 09:${59 - index}:00`),
    ),
    makeVisit(120, `${firstDay} 08:00:00`),
  ]
  await openApp('/addon/shop/pages/goods/browse')
  await see(`共${historySize}条`)
  await tap('管理')
}

it('selects only the loaded goods of the browsing history with 全选, but no day whose goods load later', async () => {
  await editBrowsingHistory()
  await tap('全选')
  await see(`已选${firstPageSize}件宝贝`)

  // Load the other goods: two of the middle day, and one of the first day.
  await scrollToEnd()
  await see(firstDay)
  const isDaySelected = (day: string) => findByLabel(day).getAttribute('aria-checked')
  expect(isDaySelected(latestDay)).toBe('true')
  expect(isDaySelected(middleDay)).toBe('false')
  expect(isDaySelected(firstDay)).toBe('false')
})

it('lists each day of the browsing history once, and selects or deselects all its goods', async () => {
  await editBrowsingHistory()
  await scrollToEnd()
  await see(firstDay)
  const dayHeadings = [...document.querySelectorAll('section.card h2')]
  expect(dayHeadings).toHaveLength([latestDay, middleDay, firstDay].length)

  const toggleMiddleDay = () => tapByLabel(middleDay)
  await toggleMiddleDay()
  await see(`已选${middleDaySize}件宝贝`)
  await toggleMiddleDay()
  await waitUntilGone('已选')
})

it('deletes the selected goods from the browsing history, and asks for a selection if there is none', async () => {
  await editBrowsingHistory()
  await tap('删除')
  await see('还没有选择商品')
  await tapByLabel(latestDay)
  await see('已选1件宝贝')
  await tap('删除')
  await see(`共${historySize - 1}条`)
  expect(browsingHistory.list.some(({ goods_id }) => goods_id === latestGoods)).toBe(false)
  await waitUntilGone('已选')
})

it('clears only the loaded part of the browsing history', async () => {
  await editBrowsingHistory()
  await tapByLabel('选择商品')
  await tap('一键清空宝贝足迹')
  await see(`共${historySize - firstPageSize}条`)
})

// ---- offers ----

/** Periods in seconds. */
const [oneMinute, oneHour, oneDay] = [60, 3600, 86_400]
/** Added to remaining times, so that the displayed minute does not end during the test. */
const spareSeconds = 30

/** Sets when the newcomer offer of the demo member ends. Visitors have no such offer. */
function endNewcomerOfferIn(seconds: number) {
  const visitor = 0
  const endTime = Math.floor(Date.now() / 1000) + seconds
  newcomers.ends = { [visitor]: 0, [demoMember().member_id]: endTime }
}

const rankPage = '/addon/shop/pages/goods/rank'
it.each([
  { link: 'without a ranking', query: '', selected: '热销榜' },
  { link: 'to a ranking', query: '?rank_id=9', selected: '美食榜' },
  { link: 'to an unknown ranking', query: '?rank_id=99', selected: '热销榜' },
])(
  'selects the ranking $selected for a link $link, and explains it',
  async ({ query, selected }) => {
    await openApp(rankPage + query)
    await see('去购买')
    expect(document.querySelector('[aria-selected=true]')!.textContent).toBe(selected)
    await tap('榜单规则')
    await see('我知道了')
  },
)

it('does not open the goods of a sale that has not started', async () => {
  const salesPage = '/addon/shop/pages/discount/list'
  await openApp(salesPage)
  const openComingSale = () => tap('零食节')
  await openComingSale()
  await tap('草莓味软糖礼盒')
  await see('活动未开始')
  expect(currentPage()).toBe(salesPage)
})

it('opens the goods of a current sale at their discount', async () => {
  await openApp('/addon/shop/pages/discount/list')
  await tap('便携蓝牙音箱')
  await waitForPage('/addon/shop/pages/goods/detail?sku_id=1070&type=discount')
})

/** Sets the first field with this name in the server's responses to null. */
function removeFirstFromResponses(field: string) {
  const server = fetch
  let isRemoved = false
  function removeOnce(key: string, value: unknown) {
    if (key !== field || isRemoved) return value
    isRemoved = true
    return null
  }
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const response = await server(url, init)
    const text = await response.text()
    if (!text.includes(field)) return new Response(text)
    return new Response(JSON.stringify(JSON.parse(text, removeOnce)))
  })
}

it.each([
  { page: '/addon/shop/pages/discount/list', field: 'goodsSku', nextRow: '便携蓝牙音箱' },
  { page: '/addon/shop/pages/refund/list', field: 'order_goods', nextRow: '待买家退货' },
])(
  'hides only the row whose $field is missing, and logs the error: $page',
  async ({ page, field, nextRow }) => {
    const logError = vi.spyOn(console, 'error').mockReturnValue()
    removeFirstFromResponses(field)
    await openApp(page)
    await see(nextRow)
    expect(logError).toHaveBeenCalledOnce()
    logError.mockRestore()
  },
)

it('counts down to the end of a newcomer offer, and stops at zero', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  endNewcomerOfferIn(oneDay + 2 * oneHour + 3 * oneMinute + spareSeconds)
  await openApp('/addon/shop/pages/newcomer/list')
  await see('1天02时03分')
  vi.advanceTimersByTime(2 * oneDay * 1000)
  await see('距结束还有：00时00分00秒')
  vi.useRealTimers()
})

it('opens goods of the newcomer offer at their newcomer price', async () => {
  await openApp('/addon/shop/pages/newcomer/list')
  await tap('山泉纯牛奶')
  await waitForPage('/addon/shop/pages/goods/detail?sku_id=1040&type=newcomer_discount')
})

it('offers a link to the home tab if the newcomer offer is closed', async () => {
  // Despite its path, this page is the home tab, not the cart.
  const homeTab = '/addon/shop/pages/goods/cart'
  newcomers.active_status = 'close'
  await openApp('/addon/shop/pages/newcomer/list')
  await see('活动未开启')
  await tap('去逛逛')
  await waitForPage(homeTab)
})

// ---- blocks ----

const milkSku = 1040
const newcomerPriceOfMilk = '￥19.90'
const makeNewcomerBlock = (style: string) => ({
  componentName: 'ShopNewcomer',
  style: { value: style },
  source: 'custom',
  goods_ids: [milkSku],
})

/** Opens a custom page that consists of this block. */
async function openPageWith(block: object, { signedIn = true } = {}) {
  designs.sample = { value: JSON.stringify({ global: {}, value: [{ id: 'a', ...block }] }) }
  localStorage.clear()
  await openApp('/app/pages/index/diy?name=sample', { signedIn })
}

it.each([
  { style: 'style-1', remainingTime: 51 * oneHour + 4 * oneMinute, shown: '距结束还有 51:04:' },
  { style: 'style-2', remainingTime: 51 * oneHour + 4 * oneMinute, shown: '倒计时 2天03时04分' },
  { style: 'style-4', remainingTime: -oneHour, shown: '活动已结束' },
])(
  'shows the remaining time of the offer in a newcomer block of $style: $shown',
  async ({ style, remainingTime, shown }) => {
    endNewcomerOfferIn(remainingTime + spareSeconds)
    await openPageWith(makeNewcomerBlock(style))
    await see(newcomerPriceOfMilk)
    await see(shown)
  },
)

it.each([
  { viewer: 'a member', signedIn: true },
  { viewer: 'a visitor', signedIn: false },
])(
  'loads only the goods that were selected for a newcomer block: $viewer',
  async ({ signedIn }) => {
    const goodsRequests = recordRequests('newcomer/goods/components')
    await openPageWith(makeNewcomerBlock('style-1'), { signedIn })
    await see(newcomerPriceOfMilk)
    expect(goodsRequests).toHaveLength(1)
    expect(goodsRequests[0].url).toContain(`limit=&sku_ids[0]=${milkSku}`)
  },
)

it('shows a visitor no remaining time in a newcomer block', async () => {
  endNewcomerOfferIn(oneDay)
  await openPageWith(makeNewcomerBlock('style-3'), { signedIn: false })
  await see(newcomerPriceOfMilk)
  expect(findByLabel('新人专享').textContent!.trim()).toBe('')
})

it("shows the remaining time of a member's newcomer offer after the sign-in", async () => {
  endNewcomerOfferIn(oneHour + spareSeconds)
  await openPageWith({ componentName: 'ShopNewcomer' }, { signedIn: false })
  await see(newcomerPriceOfMilk)
  await openSignIn()
  await signInByHand()
  await see('距结束还有 01:00:')
})

it('adds goods of a block to the cart without leaving the page', async () => {
  const dress = 106
  await openPageWith({
    componentName: 'GoodsList',
    source: 'custom',
    goods_ids: [dress],
    btnStyle: { control: true },
  })
  await see('法式碎花连衣裙')
  await tapByLabel('加入购物车')
  await see('购买数量')
  const confirmButton = await vi.waitUntil(() =>
    [...document.querySelectorAll('.van-popup .van-button')].find(
      button => button.textContent!.trim() === '加入购物车',
    ),
  )
  await tap(confirmButton)
  await see('已加入购物车')
  expect(cart.lines.some(({ goods_id }) => goods_id === dress)).toBe(true)
  expect(currentPage()).toContain('/app/pages/index/diy')
})
