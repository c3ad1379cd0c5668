import { beforeEach, expect, it, vi } from 'vitest'
import { addresses } from '../sandbox/state/addresses'
import { cart } from '../sandbox/state/cart'
import { freightSurcharges } from '../sandbox/state/checkout'
import { coupons } from '../sandbox/state/coupons'
import { findGoods, findSku } from '../sandbox/state/goods'
import { accounts, signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import {
  currentPage,
  setSessionItem,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  sleep,
  delayRequest,
} from './app'

const checkout = '/addon/saas_supply_chain/pages/payment/payment'
const orderPage = '/addon/saas_supply_chain/pages/payment/detail'
const editor = '/addon/saas_supply_chain/pages/payment/address_edit'
const newest = () => orders.list[0]
let before: number
beforeEach(() => (before = orders.list.length))
const isNew = () => vi.waitFor(() => expect(orders.list).toHaveLength(before + 1))

/** Replaces the responses to requests whose URL contains this text. */
function answer(part: string, reply: (request: () => Promise<Response>) => Promise<Response>) {
  const server = fetch
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    const request = () => server(url, init)
    return decodeURIComponent(url).includes(part) ? reply(request) : request()
  })
}

it('orders cart lines: applies the first coupon by default, and charges the displayed total', async () => {
  await openApp(`${checkout}?cartIds=1,2&sku_id=1320&num=1`)
  await see('满100减10元')
  const total = (await see('合计：')).parentElement!.textContent!.match(/[\d.]+/)![0]
  await type('请输入留言信息给卖家', '请尽快发货')
  await tap('发票信息')
  await tap('企业')
  await type('请输入企业名称', '岚小栖')
  await type('请输入纳税人识别号', '91330106MA2DEM0001')
  await tap('确认')
  await waitUntilGone('税号')
  await tap('发票信息')
  await tap('个人')
  await tap('确认')
  await tap('提交订单')
  await see('确认付款')
  expect(newest()).toMatchObject({
    order_money: total,
    more: {
      member_remark: '请尽快发货',
      invoice: { type: 'personal', header_name: '岚小栖', tax_number: '' },
      delivery_type: 'express',
      taker_name: '岚小栖',
    },
  })
  expect(newest().goods.map(({ sku_id }) => sku_id)).toEqual([1010, 1040])
  expect(cart.lines.map(({ id }) => id)).toEqual([3, 4, 5])
  await tap(document.querySelector('.van-popup__close-icon')!)
  await waitForPage(`${orderPage}?order_id=${newest().order_id}`)
})

it('orders for the member whose token is in the link, and skips the payment of a free order', async () => {
  addresses.list[0].member_id = 1002
  await openApp(`${checkout}?sku_id=1320&num=1&token=${signIn(accounts.members[1])}`)
  await tap('确定')
  await see('0.00')
  await tap('提交订单')
  await isNew()
  await waitForPage(`${orderPage}?order_id=${newest().order_id}`)
  expect(newest()).toMatchObject({ member_id: 1002, order_money: '0.00', status: '2' })
})

it("leaves the payment of a channel's order to the channel, and submits the order once", async () => {
  await openApp(`${checkout}?sku_id=1030&num=1&channel_id=7`)
  await see('新人立减5元')
  await tap('提交订单')
  await tap('订单已提交')
  expect(currentPage()).toContain(checkout)
  await isNew()
})

it('never orders at an outdated price: ignores stale responses and reverts a refused coupon', async () => {
  await openApp(`${checkout}?sku_id=1010&num=2`)
  await see('111.00')
  const release = delayRequest('discount[coupon_id]=2')
  answer('discount[coupon_id]=0', async () =>
    Response.json({ code: 0, msg: '网络繁忙', data: null }),
  )
  const choose = async (coupon: string) => {
    await tap('优惠券')
    await tap(coupon)
    await tap('确认')
    await waitUntilGone('请选择优惠券')
  }
  await choose('新人立减5元')
  await tap('提交订单')
  expect(orders.list).toHaveLength(before)
  await choose('新人立减5元')
  await see('网络繁忙')
  release()
  await sleep(50)
  await see('111.00')
  await tap('提交订单')
  await isNew()
  expect(newest().order_money).toBe('111.00')
})

it('loads the item discounts once, and again after no response, a refusal, a failed calculation or a refused order', async () => {
  const asked: number[] = []
  let count = 0
  answer('getSupplyGoodsCoupon', request => (count++, request()))
  loseResponseOnce('getSupplyGoodsCoupon', 'GET')
  refuseOnce('getSupplyGoodsCoupon', '暂无优惠')
  await openApp(`${checkout}?cartIds=1,2`)
  await see('满100减10元')
  const choose = async (coupon: string) => {
    await tap('优惠券')
    await tap(coupon)
    await tap('确认')
    await sleep(100)
    asked.push(count)
  }
  await choose('新人立减5元')
  refuseOnce('order_create/calculate', '网络繁忙')
  await choose('满100减10元')
  await choose('满100减10元')
  refuseOnce('order/detail', '商品已下架')
  await tap('提交订单')
  await see('商品已下架')
  await choose('新人立减5元')
  expect(asked).toEqual([3, 3, 5, 7])
})

it('reloads coupons that failed to load', async () => {
  refuseOnce('order_create/coupon', '网络繁忙')
  await openApp(`${checkout}?sku_id=1030&num=1`)
  await tap('加载失败，点击重试')
  await see('新人立减5元')
})

it('ignores coupons of an outdated calculation', async () => {
  const calls: (() => void)[] = []
  answer('order_create/coupon', async request => {
    const reply = await request()
    await new Promise<void>(done => calls.push(done))
    return reply
  })
  await openApp(`${checkout}?sku_id=1030&num=1`)
  await vi.waitFor(() => expect(calls).toHaveLength(1))
  coupons.claimed[1].is_used = true
  await tap('文三路')
  await tap('林爷爷')
  await vi.waitFor(() => expect(calls).toHaveLength(2))
  for (const arrive of calls.reverse()) {
    arrive()
    await sleep(50)
  }
  await see('合计：￥59.00')
  await waitUntilGone('优惠券')
})

it('creates an order without coupons if the server sends none', async () => {
  refuseOnce('order_create/coupon', '', 1)
  await openApp(`${checkout}?sku_id=1030&num=1`)
  await tap('提交订单')
  await isNew()
})

it('ships to the displayed address only, even if the address book changes on another phone', async () => {
  await openApp(`${checkout}?sku_id=1030&num=1`)
  await see('新人立减5元')
  const gone = addresses.list.shift()!
  await tap('提交订单')
  await see('收货地址不存在')
  await see('林爷爷')
  expect(orders.list).toHaveLength(before)
  addresses.list.push(gone)
  await tap('提交订单')
  await isNew()
  expect(newest().more).toMatchObject({ taker_name: '林爷爷' })
})

it('drops a coupon that was used on another phone after the order is refused', async () => {
  await openApp(`${checkout}?sku_id=1010&num=2`)
  await see('满100减10元')
  coupons.claimed[0].is_used = true
  await tap('提交订单')
  await see('优惠券不可用')
  await see('新人立减5元')
  await tap('提交订单')
  await isNew()
})

it('orders for pickup at a store, and reloads the store list after a failure', async () => {
  setSessionItem('distributionType', '门店自提')
  let isDown = true
  await openApp(`${checkout}?sku_id=1030&num=1`)
  answer('order_create/store', request =>
    isDown ? Promise.reject(new Error('offline')) : request(),
  )
  await tap('请选择自提点')
  await see('加载失败')
  isDown = false
  await tap('加载失败')
  await tap('城西银泰店')
  await vi.waitFor(() =>
    expect(document.querySelector('.van-popup [aria-pressed=true]')?.textContent).toContain(
      '城西银泰店',
    ),
  )
  await tap('确认')
  await see('联系电话：0571-88005678')
  // A pickup needs no address.
  addresses.list = []
  await tap('提交订单')
  await isNew()
  expect(newest().more).toMatchObject({ delivery_type: 'store', store: { store_id: 2 } })
  expect(localStorage.getItem('app:distributionType')).toBeNull()
})

it('delivers locally to a place on the map, and returns to the same checkout', async () => {
  setSessionItem('distributionType', '同城配送')
  await openApp(`${checkout}?sku_id=1030&num=1`)
  await tap('文三路')
  await tap('林爷爷')
  await waitForPage(`${editor}?source=shop_order_payment&id=2&isSelectMap=1`)
  await vi.waitFor(() =>
    expect(document.querySelector<HTMLInputElement>('[placeholder=请输入收货人姓名]')!.value).toBe(
      '林爷爷',
    ),
  )
  await tap('保存')
  await see('缺少经纬度，请在地图上重新选点')
  await tap(document.querySelector('[placeholder=请选择地址]')!)
  await type('搜索小区', '龙井')
  await tap('龙井山庄')
  await tap('保存')
  await waitForPage(checkout)
  await see('龙井山庄')
  expect(addresses.list.find(({ id }) => id === 2)).toMatchObject({
    lat: '30.224',
    lng: '120.112',
    district_id: 330106,
    full_address: '浙江省杭州市西湖区龙井山庄',
  })
  const { pageStack } = await import('@/platform/pages')
  expect(pageStack.value).toHaveLength(1)
  await tap('提交订单')
  await isNew()
  expect(newest().more).toMatchObject({ delivery_type: 'local_delivery', taker_name: '林爷爷' })

  // The next checkout starts with the default address.
  await openApp(`${checkout}?sku_id=1030&num=1`)
  await see('岚小栖')
})

it('adds the first address by area, keeps the coordinates of an edited one, and reports missing fields', async () => {
  await openApp(`${editor}?id=1`)
  await vi.waitFor(() =>
    expect(document.querySelector<HTMLInputElement>('[placeholder=请选择地区]')!.value).toBe(
      '浙江省杭州市西湖区',
    ),
  )
  await type('请填写详细地址', '文二路 1 号')
  await tap('保存')
  await see('保存成功')
  expect(addresses.list.find(({ id }) => id === 1)).toMatchObject({
    lat: '30.275',
    full_address: '浙江省杭州市西湖区文二路 1 号',
  })

  await openApp(editor)
  for (const [placeholder, text, message] of [
    ['请输入收货人姓名', '', '请输入收货人姓名'],
    ['请输入收货人姓名', '张三', '请输入手机号码'],
    ['请输入手机号码', '12900139000', '请输入正确的手机号'],
    ['请输入手机号码', '13900139000', '请选择地区'],
  ]) {
    await type(placeholder, text)
    await tap('保存')
    await see(message)
  }
  await tap(document.querySelector('[placeholder=请选择地区]')!)
  for (const area of ['浙江省', '杭州市', '西湖区']) await tap(area)
  await type('请填写详细地址', '西溪路 1 号')
  await tap('保存')
  await waitForPage('/app/pages/member/address')
  expect(addresses.list.at(-1)).toMatchObject({
    id: 3,
    name: '张三',
    district_id: 330106,
    full_address: '浙江省杭州市西湖区西溪路 1 号',
  })
})

it('warns if goods do not support the chosen delivery, or their merchant offers none', async () => {
  setSessionItem('orderCreateData', {
    sku_data: [
      { sku_id: 1030, num: 1 },
      { sku_id: 1140, num: 1 },
    ],
  })
  setSessionItem('distributionType', '门店自提')
  await openApp(checkout)
  await see('该商品不支持当前所选配送方式')
  findGoods(103)!.detail.goods.delivery_type_list = {}
  await openApp(`${checkout}?sku_id=${findSku(1030)!.sku.sku_id}&num=1`)
  await see('商家尚未配置配送方式')
  await waitUntilGone('添加收货地址')
})

it('explains the delivery charge of heavy goods', async () => {
  const [goodsId, surcharge] = Object.entries(freightSurcharges)[0]
  const { sku_id } = findGoods(goodsId)!.detail.skuList[0]
  await openApp(`${checkout}?sku_id=${sku_id}&num=1`)
  await see('物流费用说明')
  await see(`每单加收 ${surcharge} 元物流费用`)
})
