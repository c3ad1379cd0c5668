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
  navigateTo,
} from './app'

const addressBook = '/app/pages/member/address'
/** The address list that order forms of partner services open. */
const addressChoice = '/addon/address/pages/shipping_address/index'
/** The buttons with this text, one on each address. */
const addressButtons = (text: string) =>
  [...document.querySelectorAll('article button')].filter(
    button => button.textContent!.trim() === text,
  )
const storedAddress = (id: number) => addresses.list.find(address => address.id === id)
const openRegionPicker = async () =>
  tap(await vi.waitUntil(() => document.querySelector('[placeholder=请选择地区]')))

/** Refuses all requests whose URL contains this text, until the returned function is called. */
function refuseRequests(part: string) {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) =>
    url.includes(part)
      ? Response.json({ code: 0, msg: '网络繁忙', data: null })
      : server(url, init),
  )
  return () => vi.stubGlobal('fetch', server)
}

it('adds, changes and deletes addresses in the address book, and updates the default address', async () => {
  await openApp(addressBook)
  await tap('新建收货地址')
  await type('请输入收货人姓名', ' 王小明 ')
  await type('请输入手机号码', '13700137000')
  await openRegionPicker()
  for (const region of ['浙江省', '杭州市', '上城区']) await tap(region)
  await type('请填写详细地址', '解放路 8 号')
  await tap('保存')
  await see('浙江省杭州市上城区解放路 8 号')
  const { pageStack } = await import('@/platform/pages')
  expect(pageStack.value).toHaveLength(1)

  // The new default address is the only one, and appears as it was corrected on another phone.
  const defaultMarks = () =>
    [...document.querySelectorAll('[role=radio]')].map(mark => mark.getAttribute('aria-checked'))
  addresses.list[2].full_address = '浙江省杭州市上城区解放路 88 号'
  await tap(addressButtons('设为默认')[2])
  await vi.waitFor(() => expect(defaultMarks()).toEqual(['false', 'false', 'true']))
  await see('解放路 88 号')
  expect(addresses.list.filter(address => address.is_default)).toMatchObject([
    { name: '王小明', full_address: '浙江省杭州市上城区解放路 88 号' },
  ])

  // The dialog stays open if the server refuses the deletion.
  await tap(addressButtons('删除')[2])
  const stopRefusing = refuseRequests('member/address')
  await tap('确定')
  await see('网络繁忙')
  await see('确定要删除该地址吗？')
  stopRefusing()
  await tap('确定')
  await waitUntilGone('解放路')
  expect(addresses.list.map(({ name }) => name)).toEqual(['岚小栖', '林爷爷'])
  // The server has made another address the default.
  await vi.waitFor(() => expect(defaultMarks()).toEqual(['true', 'false']))
})

// An address without a type counts as a map location if it has coordinates, otherwise as an address
// for express delivery. The address of 林爷爷 has no coordinates.
const expressDelivery = '?source=x'
const localDelivery = '?source=x&type=location'
it.each([
  { caller: 'the member tab', query: '', types: [undefined, 'address'], shown: '岚小栖, 林爷爷' },
  {
    caller: 'an express delivery',
    query: expressDelivery,
    types: [undefined, undefined],
    shown: '林爷爷',
  },
  {
    caller: 'an express delivery',
    query: expressDelivery,
    types: ['address', 'location'],
    shown: '岚小栖',
  },
  {
    caller: 'a local delivery',
    query: localDelivery,
    types: [undefined, undefined],
    shown: '岚小栖',
  },
  {
    caller: 'a local delivery',
    query: localDelivery,
    types: ['address', undefined],
    shown: '',
  },
])(
  'opened from $caller, shows only the addresses that can be used there: types $types',
  async ({ query, types, shown }) => {
    types.forEach((type, index) => (addresses.list[index].type = type))
    await openApp(addressBook + query)
    await vi.waitFor(() => expect(document.querySelector('article, .van-empty')).toBeTruthy())
    const names = [...document.querySelectorAll('article .truncate')].map(name => name.textContent)
    expect(names.join(', ')).toBe(shown)
  },
)

it('shows all addresses if none matches and the server does not report their types', async () => {
  // With coordinates, both addresses count as map locations.
  addresses.list[1].lat = addresses.list[1].lng = '30'
  await openApp(addressBook + expressDelivery)
  await see('岚小栖')
  await see('林爷爷')
})

it('checks and saves an edited address, and passes the chosen one to its order form exactly once', async () => {
  const orderForm = '/app/pages/index/develop'
  const pickupType = '2'
  await openApp(orderForm)
  await navigateTo(`${addressChoice}?type=${pickupType}`)
  await tap('新增收货地址')
  await type('请输入收货人姓名', '王 明')
  await tap('保存')
  await see('收货人只能输入中文')
  await tap(document.querySelector('[data-page$="payment/address_edit"] [aria-label=返回]')!)

  await tap(addressButtons('编辑')[1])
  await type('请填写详细地址', '鲁迅中路 20 号')
  await tap('保存')
  await waitForPage(`${addressChoice}?type=${pickupType}`)
  expect(getLocalItem('selectAddressCallback')).toMatchObject({ address_id: 2 })

  await tap('鲁迅中路 20 号')
  await waitForPage(orderForm)
  const { takeSelectedAddress } = await import('@/utils/addressHandOff')
  const otherType = '1'
  expect(takeSelectedAddress(otherType)).toBeUndefined()
  expect(takeSelectedAddress(pickupType)).toMatchObject({ id: 2, address: '鲁迅中路 20 号' })
  expect(takeSelectedAddress(pickupType)).toBeUndefined()
})

it('updates the area of an address that is moved on the map, and drops its coordinates when another area is chosen', async () => {
  async function editDistrict(district: string) {
    await openApp(`${addressBook}_edit?id=1`)
    await openRegionPicker()
    await tap(district)
  }
  // Selecting the district that the address already has keeps its coordinates.
  await editDistrict('西湖区')

  // The address cannot be saved while its area or its street is unknown.
  await tap('定位')
  const stopRefusing = refuseRequests('address_by_latlng')
  await type('搜索小区', '龙井')
  await tap('龙井山庄')
  await tap('保存')
  await see('未能识别所在地区')
  stopRefusing()
  await type('请填写详细地址', '  ')
  await tap('保存')
  await see('请填写详细地址')
  await type('请填写详细地址', ' 龙井山庄 ')
  await tap('保存')
  await vi.waitFor(() =>
    expect(storedAddress(1)).toMatchObject({
      lat: '30.224',
      district_id: 330106,
      full_address: '浙江省杭州市西湖区龙井山庄',
    }),
  )

  await editDistrict('上城区')
  await tap('保存')
  await vi.waitFor(() =>
    expect(storedAddress(1)).toMatchObject({
      lat: '',
      lng: '',
      full_address: '浙江省杭州市上城区龙井山庄',
    }),
  )
})

it("keeps an area chosen by hand if the map's response arrives during or after the choice", async () => {
  async function moveOnMap() {
    await tap('定位')
    await type('搜索小区', '龙井')
    await tap('龙井山庄')
    await waitUntilGone('选择地点')
  }
  await openApp(`${addressBook}_edit?id=1`)

  const releaseDuringChoice = delayRequest('address_by_latlng')
  await moveOnMap()
  await openRegionPicker()
  for (const region of ['浙江省', '杭州市']) await tap(region)
  releaseDuringChoice()
  await tap('拱墅区')

  const releaseAfterChoice = delayRequest('address_by_latlng')
  await moveOnMap()
  await openRegionPicker()
  for (const region of ['浙江省', '杭州市', '滨江区']) await tap(region)
  releaseAfterChoice()

  await tap('保存')
  await vi.waitFor(() =>
    expect(storedAddress(1)).toMatchObject({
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
  await openApp(`${addressBook}_edit?id=1&source=shop_order_payment`)
  await tap('保存')
  await see('保存成功')
  const otherPage = '/app/pages/index/develop'
  await navigateTo(otherPage)
  // The page would return to the order form one second after saving.
  await sleep(1100)
  expect(currentPage()).toBe(otherPage)
  expect(getLocalItem('selectAddressCallback')).toMatchObject({ address_id: 1 })
})
