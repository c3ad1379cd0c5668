import { beforeEach, expect, it, vi } from 'vitest'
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
} from './app'

let asked: string[]
beforeEach(() => {
  asked = []
  const server = fetch
  vi.stubGlobal('fetch', (input: string, init?: RequestInit) => {
    asked.push(decodeURIComponent(input))
    return server(input, init)
  })
})
const back = () => tap([...document.querySelectorAll('[aria-label=返回]')].at(-1)!)
const labelled = (label: string) =>
  [...document.querySelectorAll(`[aria-label="${label}"]`)].at(-1)!

// ---- search and list ----

const searchPage = '/addon/shop/pages/goods/search'
it('searches for the entered text, stores it once in the history, and clears the history after a confirmation', async () => {
  const stored = () => JSON.parse(localStorage.getItem('app:goodsSearchHistory')!)
  localStorage.setItem('app:goodsSearchHistory', '["草莓","耳机"]')
  await openApp(searchPage, { signedIn: false })
  await type('云雾绿茶', ' 草莓 ')
  await tap(document.querySelector('form > button')!)
  await waitForPage('/addon/shop/pages/goods/list?goods_name= 草莓 ')
  await see('丹东草莓')
  expect(stored()).toEqual(['耳机', '草莓'])
  await tap('价格')
  await see('丹东草莓')
  expect(asked.at(-1)).toContain('order=price&sort=desc')

  await back()
  await type('云雾绿茶', '')
  await tap(document.querySelector('form > button')!)
  await waitForPage('/addon/shop/pages/goods/list?goods_name=云雾绿茶')
  expect(stored()).toEqual(['耳机', '草莓', '云雾绿茶'])
  await back()
  await tap(labelled('删除历史记录'))
  await tap('取消')
  expect(stored()).toHaveLength(3)
  await tap(labelled('删除历史记录'))
  await tap('确定')
  await waitUntilGone('历史搜索')
  expect(stored()).toEqual([])
})

it('opens the list without a search term if the shop has no default term', async () => {
  listSettings.search = { default_word: '', search_words: [' ', '香薰'] }
  await openApp(searchPage)
  await see('香薰')
  await tap(document.querySelector('form > button')!)
  await waitForPage('/addon/shop/pages/goods/list?goods_name=')
  expect(localStorage.getItem('app:goodsSearchHistory')).toBeNull()
})

it('limits the list to the goods of a coupon', async () => {
  await openApp('/addon/shop/pages/goods/list?coupon_id=10')
  await see('无线降噪头戴耳机')
  await waitUntilGone('岚山高山云雾绿茶')
})

it.each([
  [{ level: 1, template: 'style-1' }, 'category_id=', ['女装', '法式碎花连衣裙'], ['鞋包']],
  [
    { level: 2, template: 'style-1' },
    'category_id=511',
    ['厨房', '床垫', '天然乳胶床垫'],
    ['香薰蜡烛'],
  ],
  [
    { level: 2, template: 'style-2' },
    'category_id=6&price_type=supply_daihuo',
    ['影音', '无线降噪头戴耳机'],
    [],
  ],
  [{ level: 1, template: 'style-2' }, '', ['全部分类'], ['女装']],
])(
  "shows categories in the shop's configured layout: %o from %s",
  async (settings, query, there, missing) => {
    Object.assign(listSettings.category, settings)
    await openApp(`/addon/shop/pages/goods/category?${query}`)
    for (const text of there) await see(text)
    for (const text of missing) await waitUntilGone(text)
    expect(asked.some(call => call.includes('price_type=supply_daihuo'))).toBe(
      query.includes('price_type'),
    )
  },
)

// ---- favourites and browsing history ----

it('removes selected goods from the favourites, and asks for a selection if there is none', async () => {
  await openApp('/addon/shop/pages/goods/collect')
  await see('共10件商品')
  await scrollToEnd()
  await see('共25件商品')
  await tap('管理')
  await tap('取消收藏')
  await see('请先选择收藏的商品')
  await tap(labelled('智能运动手表'))
  await tap(labelled('复古胶片相机'))
  await tap('取消收藏')
  await see('已取消收藏')
  await see('共23件商品')
  expect(favourites.list).toHaveLength(23)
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

const look = (goods_id: number, browse_time: string) => ({ member_id: 1001, goods_id, browse_time })
it('groups the browsing history by day, and deletes selected goods', async () => {
  // The second page of the list continues the last day of the first page.
  browsingHistory.list = [
    look(101, '2024-05-02 10:00:00'),
    ...Array.from({ length: 11 }, (_, at) => look(102 + at, `2024-05-01 09:${59 - at}:00`)),
    look(120, '2024-04-30 08:00:00'),
  ]
  await openApp('/addon/shop/pages/goods/browse')
  await see('共13条')
  await tap('管理')
  await tap('删除')
  await see('还没有选择商品')
  await tap('全选')
  await see('已选10件宝贝')
  const isChecked = (element: Element) => element.getAttribute('aria-checked')
  await scrollToEnd()
  await see('2024-04-30')
  expect(['2024-05-02', '2024-05-01', '2024-04-30'].map(day => isChecked(labelled(day)))).toEqual([
    'true',
    'false',
    'false',
  ])
  expect(document.querySelectorAll('section.card h2')).toHaveLength(3)

  await tap(labelled('2024-05-01'))
  await see('已选12件宝贝')
  await tap(labelled('2024-05-01'))
  await see('已选1件宝贝')
  await tap('删除')
  await see('共12条')
  expect(browsingHistory.list.some(one => one.goods_id === 101)).toBe(false)
  await waitUntilGone('已选')

  // Goods that have not been loaded yet are not deleted.
  await openApp('/addon/shop/pages/goods/browse')
  await tap('管理')
  await tap(labelled('选择商品'))
  await tap('一键清空宝贝足迹')
  await see('共2条')
})

// ---- offers ----

const rankPage = '/addon/shop/pages/goods/rank'
it.each([
  ['', '热销榜'],
  ['?rank_id=9', '美食榜'],
  ['?rank_id=99', '热销榜'],
])('opens the rankings%s with "%s" selected', async (query, name) => {
  await openApp(rankPage + query)
  await see('去购买')
  expect(document.querySelector('[aria-selected=true]')!.textContent).toBe(name)
  await tap('榜单规则')
  await see('我知道了')
})

it('opens discounted goods, and shows why goods of a coming sale cannot be bought', async () => {
  await openApp('/addon/shop/pages/discount/list')
  await tap('零食节')
  await tap('草莓味软糖礼盒')
  await see('活动未开始')
  await tap('今日疯抢')
  await tap('便携蓝牙音箱')
  await waitForPage('/addon/shop/pages/goods/detail?sku_id=1070&type=discount')
})

it.each([
  ['/addon/shop/pages/discount/list', 'goodsSku', '便携蓝牙音箱'],
  ['/addon/shop/pages/refund/list', 'order_goods', '待买家退货'],
])('hides in %s only the row whose %s is missing', async (path, part, next) => {
  const server = fetch
  const logged = vi.spyOn(console, 'error').mockReturnValue()
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const text = await (await server(url, init)).text()
    let found = 0
    return new Response(
      text.includes(part)
        ? JSON.stringify(
            JSON.parse(text, (key, value) => (key === part && !found++ ? null : value)),
          )
        : text,
    )
  })
  await openApp(path)
  await see(next)
  expect(logged).toHaveBeenCalledOnce()
  logged.mockRestore()
})

it('counts down to the end of a newcomer offer, and stops at zero', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  newcomers.ends[1001] = Math.floor(Date.now() / 1000) + 86400 + 2 * 3600 + 3 * 60 + 4
  await openApp('/addon/shop/pages/newcomer/list')
  await see('1天02时03分')
  vi.advanceTimersByTime(2 * 86400_000)
  await see('距结束还有：00时00分00秒')
  vi.useRealTimers()
  await tap('山泉纯牛奶')
  await waitForPage('/addon/shop/pages/goods/detail?sku_id=1040&type=newcomer_discount')
})

it('leads home from a closed newcomer offer', async () => {
  newcomers.active_status = 'close'
  await openApp('/addon/shop/pages/newcomer/list')
  await see('活动未开启')
  await tap('去逛逛')
  await waitForPage('/addon/shop/pages/goods/cart')
})

// ---- blocks ----

async function openDesign(block: object, signedIn = true) {
  designs.sample = { value: JSON.stringify({ global: {}, value: [{ id: 'a', ...block }] }) }
  localStorage.clear()
  await openApp('/app/pages/index/diy?name=sample', { signedIn })
}

it.each([
  ['style-1', 51, true, '距结束还有 51:04:'],
  ['style-2', 51, true, '倒计时 2天03时04分'],
  ['style-4', -1, true, '活动已结束'],
  ['style-3', 51, false, ''],
])(
  'shows the remaining time in a newcomer block of %s, %i hours before the end',
  async (value, hours, signedIn, text) => {
    newcomers.ends = { 0: 0, 1001: Math.floor(Date.now() / 1000) + hours * 3600 + 4 * 60 + 30 }
    await openDesign(
      { componentName: 'ShopNewcomer', style: { value }, source: 'custom', goods_ids: [1040] },
      signedIn,
    )
    await see('￥19.90')
    expect(asked.find(call => call.includes('newcomer/goods/components'))).toContain(
      'limit=&sku_ids[0]=1040',
    )
    if (text) await see(text)
    else expect(labelled('新人专享').textContent!.trim()).toBe('')
  },
)

it("shows the remaining time of a member's newcomer offer after the sign-in", async () => {
  newcomers.ends = { 0: 0, 1001: Math.floor(Date.now() / 1000) + 3630 }
  await openDesign({ componentName: 'ShopNewcomer' }, false)
  await see('￥19.90')
  const { setLoginBack } = await import('@/utils/navigation')
  setLoginBack()
  await signInByHand()
  await see('距结束还有 01:00:')
})

it('adds goods of a block to the cart without leaving the page', async () => {
  await openDesign({
    componentName: 'GoodsList',
    source: 'custom',
    goods_ids: [106],
    btnStyle: { control: true },
  })
  await see('法式碎花连衣裙')
  await tap(labelled('加入购物车'))
  await see('购买数量')
  await tap(
    [...document.querySelectorAll('.van-popup .van-button')].find(
      one => one.textContent === '加入购物车',
    )!,
  )
  await see('已加入购物车')
  expect(cart.lines.some(({ goods_id }) => goods_id === 106)).toBe(true)
  expect(currentPage()).toContain('/app/pages/index/diy')
})
