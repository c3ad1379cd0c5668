import { expect, it, onTestFinished, vi } from 'vitest'
import { cart } from '../sandbox/state/cart'
import { claimCoupon } from '../sandbox/state/coupons'
import { findGoods, findSku } from '../sandbox/state/goods'
import { accounts, signIn } from '../sandbox/state/members'
import {
  currentPage,
  goBack,
  loseResponseOnce,
  createdOrders,
  waitForPage,
  openApp,
  see,
  waitUntilGone,
  signInByHand,
  tap,
  returnToApp,
  sleep,
  delayRequest,
  delayResponse,
} from './app'

const page = '/addon/saas_supply_chain/pages/goods/detail'
const open = async (query: string, options = {}) => {
  await openApp(`${page}?${query}`, options)
  await see('首页')
}
/** Finds a button in the open popup: the page below has buttons with the same text. */
const popupButton = (text: string) =>
  [...document.querySelectorAll('.van-popup .van-button')].find(one => one.textContent === text)!
const stepper = (part: string) => document.querySelector(`.van-stepper__${part}`)!

it.each([
  [
    'a timed discount',
    'goods_id=102',
    {},
    ['折扣价', '￥349.00', '￥599.00', '距结束 1天23时59分'],
    [],
  ],
  ['a member price', 'goods_id=109', {}, ['￥469.00', '￥699.00'], ['折扣价']],
  [
    'a member price, seen by a visitor',
    'goods_id=109',
    { signedIn: false },
    ['￥499.00'],
    ['￥469.00'],
  ],
  [
    'a subsidised zone',
    'sku_id=1270',
    {},
    ['官方补贴￥49.1', '即将恢复￥129.00', '立即购买'],
    ['《退款、退货规则协议》'],
  ],
  ['goods without stock', 'goods_id=123', {}, ['已售罄', '加入购物车'], ['立即购买']],
  ['goods off sale', 'goods_id=124', {}, ['该商品已下架'], ['立即购买', '加入购物车']],
  [
    'goods opened from a post',
    'goods_id=101&sow_content_member_id=7',
    {},
    ['立即购买'],
    ['加入购物车'],
  ],
])('shows %s', async (_, query, options, there, missing) => {
  await open(query, options)
  for (const text of there) await see(text)
  for (const text of missing) await waitUntilGone(text)
})

it('orders the selected variant and quantity with the selected delivery', async () => {
  await open('goods_id=101')
  await tap('配送方式')
  await tap('由门店骑手当日送达')
  await tap('立即购买')
  await tap('浓香')
  await see('￥78.00')
  await tap(stepper('plus'))
  await tap(popupButton('立即购买'))
  for (const num of [2, 1]) {
    await waitForPage(`/addon/saas_supply_chain/pages/payment/payment?sku_id=1011&num=${num}`)
    await vi.waitFor(() => expect(localStorage.getItem('app:distributionType')).toBeNull())
    await goBack()
    await waitForPage('/addon/saas_supply_chain/pages/goods/detail')
    await tap('立即购买')
    await tap(popupButton('立即购买'))
  }
})

it("records a post's author in the order of its goods, also after a reload, but in no other order", async () => {
  const checkout = '/addon/saas_supply_chain/pages/payment/payment'
  const order = async () => {
    await see('合计：')
    await tap('提交订单')
    await see('确认付款')
  }
  await open('goods_id=101&sow_content_member_id=7')
  await tap('立即购买')
  await tap(popupButton('立即购买'))
  await waitForPage(checkout)
  await openApp(currentPage())
  await order()
  await openApp(`${checkout}?cartIds=1`)
  await order()
  expect(createdOrders().map(({ more }) => more.sow_content_member_id)).toEqual(['', '7'])
})

it('adds to an existing cart line, within the purchase limit', async () => {
  Object.assign(findGoods(101)!.detail.goods, {
    is_limit: 1,
    limit_type: 1,
    max_buy: 3,
    min_buy: 2,
  })
  await open('goods_id=101')
  await tap('加入购物车')
  await tap(stepper('minus'))
  await see('该商品起购2件')
  await tap(stepper('plus'))
  await tap(stepper('plus'))
  await see('该商品单次限购3件')
  await tap(stepper('minus'))
  await tap(popupButton('加入购物车'))
  await see('已加入购物车')
  expect(cart.lines.filter(({ sku_id }) => sku_id === 1010)).toMatchObject([{ num: 3 }])
})

it("adds goods to the cart while the cart list is still loading, always based on the server's quantity", async () => {
  await open('goods_id=101')
  delayRequest('cart/list')
  // Run timers ten times as fast, because the app waits some time for the cart list before it
  // continues without it.
  const wait = setTimeout
  vi.stubGlobal('setTimeout', (run: () => void, time = 0) => wait(run, time / 10))
  onTestFinished(() => void vi.stubGlobal('setTimeout', wait))
  for (const num of [2, 3]) {
    await tap('加入购物车')
    await tap(popupButton('加入购物车'))
    // A variant selected during the request must not change that request.
    if (num === 3) await tap('浓香')
    await see('已加入购物车')
    await waitUntilGone('已加入购物车')
    expect(cart.lines.filter(({ sku_id }) => sku_id === 1010)).toMatchObject([{ num }])
  }
})

it('lets the member choose another variant if one is sold out', async () => {
  findSku(1010)!.sku.stock = 0
  await open('goods_id=101')
  await see('已售罄')
  await tap('已选')
  await tap('浓香')
  await tap(popupButton('立即购买'))
  await waitForPage('/addon/saas_supply_chain/pages/payment/payment?sku_id=1011&num=1')
})

it('selects the best matching available variant if goods have several specifications', async () => {
  const { detail } = findGoods(103)!
  detail.goodsSpec = [
    { spec_name: '颜色', spec_values: ['白', '黑'] },
    { spec_name: '尺码', spec_values: ['M', 'L'] },
  ]
  detail.skuList = ['白,M', '白,L', '黑,M', '黑,L'].map((sku_spec_format, at) => ({
    ...detail.skuList[0],
    sku_id: 1030 + at,
    sku_spec_format,
    stock: at === 3 ? 0 : 9,
  }))
  await open('sku_id=1031')
  await tap('已选')
  await tap('黑')
  await see('已选：黑,M')
})

it("claims a coupon, up to the member's limit", async () => {
  await open('goods_id=101')
  await tap('领券')
  await see('满100元可用')
  await see('已领完')
  await tap(popupButton('领取'))
  await see('领取成功')
  await vi.waitFor(() => expect(popupButton('已领取')).toBeTruthy())
})

it.each([
  ['without', true],
  ['with', false],
])(
  'keeps a coupon marked as claimed if the list reloads during the request, %s the claim in its response',
  async (_, isStale) => {
    await open('goods_id=101')
    await tap('领券')
    const answerList = isStale ? delayResponse('/shop/coupon?') : delayRequest('/shop/coupon?')
    const answerTap = delayResponse('"coupon_id"')
    returnToApp()
    await tap(popupButton('领取'))
    answerList()
    await sleep(100)
    answerTap()
    await vi.waitFor(() => expect(popupButton('已领取')).toBeTruthy())
  },
)

it('shows after a return that the selected variant has sold out, and keeps it selected', async () => {
  await open('goods_id=101')
  await tap('已选')
  await tap('浓香')
  await tap(popupButton('立即购买'))
  await waitForPage('/addon/saas_supply_chain/pages/payment/payment')
  findSku(1011)!.sku.stock = 0
  await goBack()
  await see('已售罄')
  await see('浓香')
})

it('shows a coupon as claimed even if the claim got no response', async () => {
  await open('goods_id=101')
  await tap('领券')
  loseResponseOnce('/shop/coupon')
  await tap(popupButton('领取'))
  await vi.waitFor(() => expect(popupButton('已领取')).toBeTruthy())
})

it('signs in the member whose token is in a link, after the current member has agreed', async () => {
  const token = signIn(accounts.members[1])
  await openApp(`${page}?goods_id=101&access_token=${token}`)
  await tap('确定')
  const { useMemberStore } = await import('@/stores/member')
  await vi.waitFor(() => expect(useMemberStore().info?.member_id).toBe(1002))
  expect(['wapToken', 'saas_token'].map(key => localStorage.getItem(`app:${key}`))).toEqual([
    `"${token}"`,
    `"${token}"`,
  ])
})

it.each([
  ['buy', () => tap('加入购物车'), '加入购物车'],
  [
    'claim a coupon that they already have',
    async () => {
      await tap('领券')
      await tap(popupButton('领取'))
    },
    '已领取',
  ],
])(
  'asks a visitor to sign in who wants to %s, and returns to the unchanged goods page',
  async (_, act, shown) => {
    claimCoupon(1001, 4)
    await openApp('/addon/shop/pages/goods/list', { signedIn: false })
    const { navigateTo, pageStack } = await import('@/platform/pages')
    await navigateTo(`${page}?goods_id=101`)
    const left = [...pageStack.value]
    await see('领券')
    await act()
    await signInByHand()
    await waitForPage(`${page}?goods_id=101`)
    expect(pageStack.value).toEqual(left)
    await see(shown)
  },
)

it('leads home if the goods do not exist', async () => {
  await openApp(`${page}?goods_id=999`)
  await see('找不到该商品')
  await waitForPage('/addon/shop/pages/goods/cart')
})
