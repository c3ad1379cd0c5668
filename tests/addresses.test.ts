import { expect, it, vi } from 'vitest'
import { addresses } from '../sandbox/state/addresses'
import {
  currentPage,
  setSessionItem,
  waitForPage,
  openApp,
  see,
  waitUntilGone,
  tap,
  type,
  getLocalItem,
  sleep,
  delayRequest,
} from './app'

const book = '/app/pages/member/address'
const formBook = '/addon/address/pages/shipping_address/index'
const buttons = (text: string) =>
  [...document.querySelectorAll('article button')].filter(
    button => button.textContent!.trim() === text,
  )
const find = (id: number) => addresses.list.find(address => address.id === id)
const pages = () => import('@/platform/pages')

/** Refuses all requests whose URL contains this text, until the returned function is called. */
function refuse(part: string) {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) =>
    url.includes(part)
      ? Response.json({ code: 0, msg: '网络繁忙', data: null })
      : server(url, init),
  )
  return () => vi.stubGlobal('fetch', server)
}

it('adds, changes and deletes addresses in the address book, and updates the default address', async () => {
  await openApp(book)
  await tap('新建收货地址')
  await type('请输入收货人姓名', ' 王小明 ')
  await type('请输入手机号码', '13700137000')
  await tap(document.querySelector('[placeholder=请选择地区]')!)
  for (const area of ['浙江省', '杭州市', '上城区']) await tap(area)
  await type('请填写详细地址', '解放路 8 号')
  await tap('保存')
  await see('浙江省杭州市上城区解放路 8 号')
  expect((await pages()).pageStack.value).toHaveLength(1)

  const marks = () =>
    [...document.querySelectorAll('[role=radio]')].map(mark => mark.getAttribute('aria-checked'))
  // The street was corrected on another phone.
  addresses.list[2].full_address = '浙江省杭州市上城区解放路 88 号'
  await tap(buttons('设为默认')[2])
  await vi.waitFor(() => expect(marks()).toEqual(['false', 'false', 'true']))
  await see('解放路 88 号')
  expect(addresses.list.filter(address => address.is_default)).toMatchObject([
    { name: '王小明', full_address: '浙江省杭州市上城区解放路 88 号' },
  ])

  await tap(buttons('删除')[2])
  const recover = refuse('member/address')
  await tap('确定')
  await see('网络繁忙')
  await see('确定要删除该地址吗？')
  recover()
  await tap('确定')
  await waitUntilGone('解放路')
  expect(addresses.list.map(({ name }) => name)).toEqual(['岚小栖', '林爷爷'])
  // The server has made another address the default.
  await vi.waitFor(() => expect(marks()).toEqual(['true', 'false']))
})

// An address without a type counts as a map location if it has coordinates, otherwise as an address
// for express delivery. The address of 林爷爷 has no coordinates.
it.each([
  ['', [undefined, 'address'], ['岚小栖', '林爷爷']],
  ['?source=x', [undefined, undefined], ['林爷爷']],
  ['?source=x&type=location', [undefined, undefined], ['岚小栖']],
  ['?source=x&type=location', ['address', undefined], []],
  ['?source=x', ['address', 'location'], ['岚小栖']],
])('shows only the addresses that the calling page can use: %s %o', async (query, kinds, names) => {
  kinds.forEach((kind, index) => (addresses.list[index].type = kind))
  await openApp(book + query)
  await vi.waitFor(() => expect(document.querySelector('article, .van-empty')).toBeTruthy())
  expect([...document.querySelectorAll('article .truncate')].map(name => name.textContent)).toEqual(
    names,
  )
})

it('hides no address if the server does not know address types', async () => {
  addresses.list[1].lat = addresses.list[1].lng = '30'
  await openApp(`${book}?source=x`)
  await see('林爷爷')
})

it('passes the chosen address to the order form, exactly once', async () => {
  await openApp('/app/pages/index/develop')
  await (await pages()).navigateTo(`${formBook}?type=2`)
  await tap('新增收货地址')
  await type('请输入收货人姓名', '王 明')
  await tap('保存')
  await see('收货人只能输入中文')
  await tap(document.querySelector('[data-page$="payment/address_edit"] [aria-label=返回]')!)

  await tap(buttons('编辑')[1])
  await type('请填写详细地址', '鲁迅中路 20 号')
  await tap('保存')
  await waitForPage(`${formBook}?type=2`)
  expect(getLocalItem('selectAddressCallback')).toMatchObject({ address_id: 2 })
  await tap('鲁迅中路 20 号')
  await waitForPage('/app/pages/index/develop')
  const { takeSelectedAddress } = await import('@/utils/addressHandOff')
  expect(takeSelectedAddress('1')).toBeUndefined()
  expect(takeSelectedAddress('2')).toMatchObject({ id: 2, address: '鲁迅中路 20 号' })
  expect(takeSelectedAddress('2')).toBeUndefined()
})

it('updates the area of an address that is moved on the map, and drops its coordinates when another area is chosen', async () => {
  const openAt = async (area: string) => {
    await openApp(`${book}_edit?id=1`)
    await tap(await vi.waitUntil(() => document.querySelector('[placeholder=请选择地区]')))
    await tap(area)
  }
  // Selecting the area that the address already has keeps its coordinates.
  await openAt('西湖区')
  await tap('定位')
  const mend = refuse('address_by_latlng')
  await type('搜索小区', '龙井')
  await tap('龙井山庄')
  await tap('保存')
  await see('未能识别所在地区')
  mend()
  await type('请填写详细地址', '  ')
  await tap('保存')
  await see('请填写详细地址')
  await type('请填写详细地址', ' 龙井山庄 ')
  await tap('保存')
  await vi.waitFor(() =>
    expect(find(1)).toMatchObject({
      lat: '30.224',
      district_id: 330106,
      full_address: '浙江省杭州市西湖区龙井山庄',
    }),
  )

  await openAt('上城区')
  await tap('保存')
  await vi.waitFor(() =>
    expect(find(1)).toMatchObject({ lat: '', lng: '', full_address: '浙江省杭州市上城区龙井山庄' }),
  )
})

it("keeps an area chosen by hand if the map's response arrives during or after the choice", async () => {
  await openApp(`${book}_edit?id=1`)
  for (const district of ['拱墅区', '滨江区']) {
    const release = delayRequest('address_by_latlng')
    await tap('定位')
    await type('搜索小区', '龙井')
    await tap('龙井山庄')
    await waitUntilGone('选择地点')
    await tap(document.querySelector('[placeholder=请选择地区]')!)
    for (const area of ['浙江省', '杭州市']) await tap(area)
    if (district === '拱墅区') release()
    await tap(district)
    release()
  }
  await tap('保存')
  await vi.waitFor(() =>
    expect(find(1)).toMatchObject({
      lat: '',
      address_name: '',
      full_address: '浙江省杭州市滨江区龙井山庄',
    }),
  )
})

it('does not redirect a member who has left the page after saving, but still passes the address to the order form', async () => {
  setSessionItem('selectAddressCallback', {
    back: '/addon/saas_supply_chain/pages/payment/payment',
    delivery: 'express',
  })
  await openApp(`${book}_edit?id=1&source=shop_order_payment`)
  await tap('保存')
  await see('保存成功')
  await (await pages()).navigateTo('/app/pages/index/develop')
  await sleep(1100)
  expect(currentPage()).toBe('/app/pages/index/develop')
  expect(getLocalItem('selectAddressCallback')).toMatchObject({ address_id: 1 })
})
