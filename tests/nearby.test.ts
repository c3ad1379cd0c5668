import { beforeEach, expect, it, vi } from 'vitest'
import { pageConfigs } from '../sandbox/app/pages'
import { orders } from '../sandbox/state/orders'
import {
  waitForPage,
  openApp,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
  getLocalItem,
  sleep,
} from './app'

const tab = '/addon/shop/pages/nearby/index'
const localLife = '/addon/merchant/pages/LocalLife'

/**
 * Handles the app's requests for the phone's position. Returns a position in Hangzhou, unless a
 * test replaces this function.
 */
let locate: (tell: PositionCallback, fail: () => void) => void
const inHangzhou = { coords: { longitude: 120.13, latitude: 30.275 } } as GeolocationPosition
/** Query parameters of all requests for merchants. */
let asked: URLSearchParams[]
beforeEach(() => {
  locate = tell => tell(inHangzhou)
  Object.defineProperty(navigator, 'geolocation', {
    configurable: true,
    value: { getCurrentPosition: (...given: Parameters<typeof locate>) => locate(...given) },
  })
  asked = []
  const server = fetch
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (url.includes('getMerchantList')) asked.push(new URL(url, 'http://x').searchParams)
    return server(url, init)
  })
})
/**
 * Taps a button in the top page's header (`header`), or in the filter bar above the merchants
 * (`bar`).
 */
const header = (place: number) =>
  tap([...document.querySelectorAll('[data-page]:not([style*=none]) header button')].at(place)!)
const bar = (place: number) =>
  tap(document.querySelectorAll('[data-page] nav.sticky button')[place])
const choose = async (text: string) =>
  tap(
    await vi.waitFor(
      () =>
        [...document.querySelectorAll('.van-popup button')].find(button =>
          button.textContent!.includes(text),
        ) ?? Promise.reject(),
    ),
  )
const lastAsked = (...names: string[]) => names.map(name => asked.at(-1)!.get(name))

it("keeps a selected place, even if the phone's position arrives later", async () => {
  await openApp(tab)
  await see('栖云酒店（文三路店）')
  await see('杭州市')
  await header(0)
  await see('岚栖创意园')
  let answer = () => {}
  locate = tell => (answer = () => tell(inHangzhou))
  await tap('重新定位')
  await waitForPage(tab)
  await header(0)
  await type('搜索城市', '外滩')
  await tap('外滩观景台')
  await see('栖云酒店（南京东路店）')
  answer()
  await sleep(50)
  await see('外滩观景台')
  expect(lastAsked('lnglat')).toEqual(['121.490,31.240'])
  expect(getLocalItem('nearby_location_params')).toBeNull()

  locate = tell => tell(inHangzhou)
  await header(0)
  await tap('重新定位')
  await see('栖云酒店（文三路店）')
  await waitUntilGone('外滩观景台')
})

it('starts with the services and banners of the last visit, and leaves no skeleton if the server now returns none', async () => {
  await openApp(tab)
  await see('电影')
  const server = fetch
  const answers: (() => void)[] = []
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (!/picList|get_config_info/.test(url)) return server(url, init)
    await new Promise<void>(done => answers.push(done))
    return Response.json({ code: 1, data: [] })
  })
  await openApp(tab)
  await see('电影')
  answers.forEach(answer => answer())
  await waitUntilGone('电影')
  await openApp(tab)
  await see('栖云酒店（文三路店）')
  expect(document.querySelector('.skeleton')).toBeNull()
})

it("keeps the complete URL in a service's link, even if it is not encoded", async () => {
  const url = 'http://partner.example/shop?a=1&sign=x%2By'
  Object.assign(pageConfigs[2], {
    location_popular_features_app: [
      { name: '洗车', icon: '', link_path: `/addon/cps/pages/cps/index?url=${url}` },
    ],
  })
  await openApp(tab)
  await tap('洗车')
  await vi.waitFor(() => expect(document.querySelector('iframe')?.src).toBe(url))
})

it("lists the merchants near the place in a link, regardless of the phone's position", async () => {
  locate = () => {}
  await openApp(`${tab}?location=104.081,30.655`)
  await see('栖云酒店（春熙路店）')
  await see('成都市')
})

it('lets the member choose a place if the phone has no position', async () => {
  locate = (_, fail) => fail()
  await openApp(tab)
  await see('无法获取当前位置')
  await tap('选择位置')
  await type('搜索城市', '没有这里')
  await see('附近地点')
  await type('搜索城市', '太古里')
  await tap('太古里')
  await see('栖云酒店（春熙路店）')
  expect(asked).toHaveLength(1)
})

it('restarts the merchant list when a filter is tapped at its end', async () => {
  await openApp(tab)
  await see('栖云酒店')
  await scrollToEnd()
  await see('没有更多了')
  asked = []
  await tap('让利赠送')
  await see('加载中...')
  expect(asked.map(query => query.get('page'))).toEqual(['1'])
})

it('filters the merchants, and resets the distance along with the category', async () => {
  const filters = () => lastAsked('category_id', 'distance', 'sort', 'merchant_magic_push_msg')
  await openApp(tab)
  await see('栖云酒店')
  await bar(0)
  await choose('茶饮')
  await waitUntilGone('栖云酒店')
  await bar(1)
  await choose('3km')
  await vi.waitFor(() => expect(filters()).toEqual(['2', '3', '1', '0']))
  await tap('让利赠送')
  await vi.waitFor(() => expect(filters()).toEqual(['2', '3', '2', '0']))
  await tap('矩阵任务')
  await vi.waitFor(() => expect(filters()).toEqual(['2', '3', '1', '1']))
  await bar(0)
  await choose('全部分类')
  await vi.waitFor(() => expect(filters()).toEqual(['0', null, '1', '0']))
})

it("searches near the tab's place, stores each search term once, and opens a merchant", async () => {
  localStorage.setItem('app:nearby_history', '["茶","咖啡"]')
  const opened = vi.spyOn(window, 'open').mockReturnValue(window)
  await openApp(tab)
  await see('栖云酒店')
  await header(1)
  await waitForPage('/addon/shop/pages/nearby/search?location=120.13,30.275')
  await see('历史')
  const search = () => header(-1)
  await search()
  await see('请输入有效信息')
  await type('无人机', '咖啡')
  await search()
  await tap('慢慢咖啡（文三路店）')
  expect(getLocalItem('nearby_history')).toEqual(['茶', '咖啡'])
  await waitForPage('/addon/shop/pages/nearby/details?id=30103&lnglat=120.13,30.275')
  await see('商家介绍')
  expect(document.querySelectorAll('[aria-label^=查看第]')).toHaveLength(3)
  await tap('联系商家')
  await see('暂无联系电话')
  await tap('商家导航')
  await vi.waitFor(() =>
    expect(opened.mock.calls[0][0]).toBe(
      `https://uri.amap.com/navigation?to=120.13625,30.2723,${encodeURIComponent('慢慢咖啡（文三路店）')}&mode=car`,
    ),
  )
})

it('looks up the position of an address, and keeps the old position if the address is unknown', async () => {
  await openApp(tab)
  const { useNearbyStore } = await import('@/stores/nearby')
  const nearby = useNearbyStore()
  await expect(nearby.getLngLatByAddressAction('月球')).rejects.toBe('ENGINE_RESPONSE_DATA_ERROR')
  expect(nearby.lng).toBe(117.794823)
  await nearby.getLngLatByAddressAction('上海市人民大道')
  expect(nearby).toMatchObject({ lng: '121.475', lat: '31.232' })
})

it("lists local merchants near the place in the link without waiting for the phone's position, and sorts them in both directions", async () => {
  locate = () => {}
  await openApp(`${localLife}/LocalLife_list/LocalLife_list?location=121.475,31.232`)
  await see('老陈手工面馆（南京东路店）')
  await see('上海市')
  const sorts = ['3']
  for (const column of ['距离', '距离', '积分', '积分', '入驻时间']) {
    await tap(column)
    await vi.waitFor(() => expect(asked).toHaveLength(sorts.length + 1))
    sorts.push(...(lastAsked('sort') as string[]))
  }
  expect(sorts).toEqual(['3', '3', '4', '2', '1', '0'])
  await tap('美食')
  await waitForPage(
    `${localLife}/LocalLife_search/LocalLife_search?type=类型&typeid=1&location=121.475,31.232`,
  )
  await scrollToEnd()
  await see('没有更多商铺了...')
  await type('搜索本地商家', '火星')
  await tap('搜索')
  await waitUntilGone('老陈手工面馆（南京东路店）')
  await see('没有更多商铺了...')
  await type('搜索本地商家', '面馆')
  await tap('搜索')
  await tap('老陈手工面馆（南京东路店）')
  await see('积分在付款后 24 小时内到账')
  const info = new URLSearchParams(location.search).get('info')!
  const openDetails = (given: string) =>
    openApp(`${localLife}/LocalLife_details/LocalLife_details?info=${encodeURIComponent(given)}`)
  // The phone ended the app while the member was looking up the route.
  sessionStorage.clear()
  await openDetails(info)
  await see('街坊邻居都爱来')
  const call = vi.spyOn(location, 'href', 'set').mockImplementation(() => {})
  await tap('联系商家')
  expect(call).toHaveBeenCalledWith(expect.stringMatching(/^tel:0571/))
  call.mockRestore()
  // Open a link with changed data, as another person could send it.
  await openDetails(info.replaceAll('陈', '张'))
  await see('老张手工面馆')
  await waitUntilGone('街坊邻居都爱来')
  await tap('联系商家')
  await see('暂无联系电话')
})

it.each([
  [
    '{"merchant_name":"茶馆","pic":"data:image/svg+xml,x","images":["data:x"],"desc":"<img src=x onerror=alert(1)>","lat":{}}',
    '茶馆',
  ],
  ['{"merchant_name":', '商家不存在'],
  ['null', '商家不存在'],
])('does not trust merchant data in a link: %s', async (info, shown) => {
  localStorage.setItem('app:show_img', '1')
  await openApp(`${localLife}/LocalLife_details/LocalLife_details?info=${encodeURIComponent(info)}`)
  await see(shown)
  expect(
    document.querySelector('[data-page] :is([src^=data], [onerror], [aria-label^=查看第])'),
  ).toBeNull()
})

// ---- paying a merchant ----

const till = '/addon/merchant/pages/fukuan/fukuan'
const known = { saas_token: 'x', access_token: 'x', login_name: 'x', source: '1' }
async function pay(keys: string) {
  await see('付款给商家')
  for (const key of keys)
    await tap(
      [...document.querySelectorAll('footer button')].find(button =>
        (button.getAttribute('aria-label') ?? button.textContent!).trim().startsWith(key),
      )!,
    )
  await tap(document.querySelector('footer button.row-span-3')!)
}

it.each([
  ['', '请输入金额'],
  ['.5', '请正确输入金额'],
  ['5.', '请正确输入金额'],
  ['1.5.', '请正确输入金额'],
  ['0.00', '请正确输入金额'],
  ['005', '5'],
  ['12.345', '12.34'],
  ['1.23删4', '1.24'],
])('accepts or rejects an amount typed on the keypad: %s', async (keys, outcome) => {
  for (const [key, value] of Object.entries(known))
    localStorage.setItem(`app:${key}`, JSON.stringify(value))
  await openApp(`${till}?Id=30101`)
  await pay(keys)
  if (!Number(outcome)) return void (await see(outcome))
  await waitForPage('/addon/pay/pages/checkstand/checkstand')
  expect(Object.fromEntries(new URLSearchParams(location.search))).toEqual({
    orderNo: orders.list[0].order_no,
    channel: 'locallife',
    payAmount: outcome,
    payOrderChannel: 'locallife',
    pmoAuthCode: '5',
    mold: 'locallife',
  })
})

it('shows the ordered amount at the checkstand, even if more digits were typed during the request', async () => {
  for (const [key, value] of Object.entries(known))
    localStorage.setItem(`app:${key}`, JSON.stringify(value))
  await openApp(`${till}?Id=30101`)
  await pay('5')
  expect(document.querySelector('output')!.textContent).toBe('5')
  await tap(document.querySelector('footer button')!)
  await waitForPage('/addon/pay/pages/checkstand/checkstand')
  expect(new URLSearchParams(location.search).get('payAmount')).toBe('5')
})

it('clears the keypad after a return from the checkstand', async () => {
  for (const [key, value] of Object.entries(known))
    localStorage.setItem(`app:${key}`, JSON.stringify(value))
  await openApp(`${till}?Id=30101`)
  await pay('8')
  await tap('余额支付')
  history.back()
  await waitUntilGone('支付明细')
  await pay('')
  await see('请输入金额')
  await pay('7')
  await waitForPage('/addon/pay/pages/checkstand/checkstand')
  expect(orders.list[0].order_money).toBe('7.00')
})

it('asks a visitor to sign in before paying, and rejects a merchant who cannot be paid', async () => {
  await openApp(`${till}?merchantMemberId=30101&source=1`, { signedIn: false })
  await pay('8')
  await type('请输入手机号', '13800138000')
  await tap('获取验证码')
  await see('请完成验证')
  const [, code, captcha] = document.querySelectorAll<HTMLInputElement>('.van-popup input')
  for (const [field, place] of [
    [captcha, 0],
    [code, 1],
  ] as const) {
    field.value = '1234'
    field.dispatchEvent(new Event('input'))
    await tap(document.querySelectorAll('.van-popup button[type=submit]')[place])
    await see('秒后重新获取')
  }
  await waitForPage('/addon/pay/pages/checkstand/checkstand')
  expect(orders.list[0]).toMatchObject({ member_id: 1001, order_money: '8.00' })
  expect(getLocalItem('merchantName')).toBe('老陈手工面馆（文三路店）')

  await openApp(`${till}?merchantMemberId=30104`)
  await see('该商家暂未开通收款')
  expect(document.querySelector('footer')).toBeNull()
})
