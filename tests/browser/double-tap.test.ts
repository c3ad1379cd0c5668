import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { orderNumber } from '../../sandbox/basics'
import { community, likesOf } from '../../sandbox/state/community'
import {
  centreOf,
  createFinger,
  fill,
  openPhone,
  openSignedIn,
  pathOf,
  see,
  tap,
  waitForTapGuard,
  waitUntilTappable,
} from './phone'

/** Taps at the same spot. The app ignores each one that follows another within 650 ms. */
interface RepeatedTaps {
  /** Time between two taps, in milliseconds. */
  interval: number
  count: number
  /** Horizontal position within the element, from 0 (left) to 1 (right). */
  position?: number
  /** Time in ms for which the first tap keeps the page busy. The other taps are handled later. */
  busyTime?: number
  /**
   * Whether to start only `interval` after the previous tap of the test. By default, the first tap
   * waits until the app accepts taps again.
   */
  startsEarly?: boolean
}
/** Taps the same spot several times, even if another element appears there in between. */
async function tapRepeatedly(
  target: Locator,
  { interval, count, position = 1 / 2, busyTime = 0, startsEarly = false }: RepeatedTaps,
) {
  const phone = target.page()
  const previousTap = await phone.evaluate(() => performance.timeOrigin + window.lastTapTime!)
  await waitUntilTappable(target)
  await waitForTapGuard(phone)
  await phone.evaluate(time => {
    const blockPage = () => {
      const end = performance.now() + time
      while (performance.now() < end);
    }
    if (time) addEventListener('click', () => setTimeout(blockPage, 200), { once: true })
  }, busyTime)

  const { x, y, width, height } = (await target.boundingBox())!
  const touchPoint = { x: x + width * position, y: y + height / 2 }
  const devtools = await phone.context().newCDPSession(phone)
  // Send the touches in parallel, each with its own timestamp: a busy machine would stretch the
  // interval between them.
  async function touchAt(time: number) {
    await new Promise(resolve => setTimeout(resolve, time - Date.now()))
    const timestamp = time / 1000
    await Promise.all([
      devtools.send('Input.dispatchTouchEvent', {
        type: 'touchStart',
        touchPoints: [touchPoint],
        timestamp,
      }),
      devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
    ])
  }
  const firstTap = startsEarly ? previousTap + interval : Date.now()
  await Promise.all(
    Array.from({ length: count }, (_, index) => touchAt(firstTap + index * interval)),
  )
  // Wait for the effect of the last tap.
  await phone.waitForTimeout(500)
}
const doubleTap = (target: Locator, options: Omit<RepeatedTaps, 'count'>) =>
  tapRepeatedly(target, { ...options, count: 2 })

/**
 * Counts the requests to this path from now on, except for GET requests. Returns a function that
 * reads the count.
 */
function countWrites(phone: Page, path: RegExp) {
  let count = 0
  phone.on('request', request => {
    const isWrite = request.method() !== 'GET'
    if (isWrite && path.test(request.url())) count++
  })
  return () => count
}

it.each([
  { interval: 100, motion: 'no-preference' },
  { interval: 450, motion: 'no-preference' },
  { interval: 600, motion: 'no-preference' },
  // Without animations, the sheet with "确认支付" appears immediately.
  { interval: 300, motion: 'reduce' },
] as const)(
  'does not pay an order with the second tap on "提交订单", but with a later tap on "确认支付": $interval ms apart, motion: $motion',
  async ({ interval, motion }) => {
    const phone = await openSignedIn('/addon/shop/pages/goods/detail?goods_id=101', motion)
    const countPayments = countWrites(phone, /\/pay$/)
    await tap(phone, '立即购买')
    await phone.locator('.van-popup').getByText('立即购买').tap()

    // "确认支付" appears at the same spot, so the second tap would pay.
    const submitButton = phone.getByRole('button', { name: '提交订单', disabled: false })
    await doubleTap(submitButton, { interval })
    await see(phone, '确认付款')
    expect(countPayments()).toBe(0)

    await tap(phone, '确认支付')
    await see(phone, '支付成功')
  },
)

it('places no order if the member keeps tapping "立即兑换", although "提交订单" appears at the same spot', async () => {
  const phone = await openSignedIn('/addon/shop/pages/point/detail?id=2')
  const countOrdersAndPayments = countWrites(phone, /order\/create$|\/pay$/)
  const exchangeButton = phone.getByRole('button', { name: '立即兑换' })
  // Tap near the right end, where the narrower button "提交订单" appears.
  const positionOfSubmitButton = 3 / 4
  await tapRepeatedly(exchangeButton, { count: 5, interval: 400, position: positionOfSubmitButton })
  await see(phone, '提交订单')
  expect(countOrdersAndPayments()).toBe(0)
})

it('closes a dialog with repeated taps, even if the first ones come too early to be accepted', async () => {
  const phone = await openSignedIn('/app/pages/setting/index')
  await tap(phone, '注销账户')
  const cancelButton = phone.getByRole('button', { name: '取消' })
  await tapRepeatedly(cancelButton, { count: 8, interval: 400, startsEarly: true })
  expect(await phone.getByRole('dialog').count()).toBe(0)
})

it('accepts every quick tap on the buttons of a stepper', async () => {
  const phone = await openSignedIn('/addon/shop/pages/point/detail?id=2')
  const plusButton = phone.getByRole('button', { name: '增加' })
  await tapRepeatedly(plusButton, { count: 3, interval: 150 })
  expect(await phone.getByLabel('数量').inputValue()).toBe(String(1 + 3))
})

it('leaves two pages with two quick taps on 返回', async () => {
  const phone = await openSignedIn('/addon/shop/pages/point/detail?id=2')
  await tap(phone, '立即兑换')
  await see(phone, '提交订单')
  const backArrow = phone.getByRole('button', { name: '返回' }).locator('visible=true').last()
  await doubleTap(backArrow, { interval: 500 })
  // Wait until the checkout and the goods page are closed: both have "/point/" in their paths.
  await phone.waitForURL(address => !address.pathname.includes('/point/'))
})

/**
 * Time in ms before a quick tap. The animation of a swipe or a sheet has ended by then, but a
 * second tap at the same spot would still be ignored, as part of a double tap.
 */
const quickTapDelay = 400

it('accepts a quick tap on the delete button after the swipe that has revealed it', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/shopping')
  const finger = await createFinger(phone)
  const countDeletions = countWrites(phone, /cart\/delete$/)
  // Do not change the sandbox's cart, which all tests of this file share.
  await phone.route('**/shop/cart/delete', route =>
    route.fulfill({ json: { code: 1, data: null } }),
  )
  const cartLine = (await phone.locator('.van-swipe-cell').first().boundingBox())!
  // The button appears at the right edge, where the swipe starts.
  const deleteButton = { x: 345, y: cartLine.y + 30 }
  await finger.swipe([345, 300, 250, 200].map(x => ({ ...deleteButton, x })))
  await phone.waitForTimeout(quickTapDelay)
  await finger.tapAt(deleteButton)
  await expect.poll(countDeletions).toBe(1)
})

it('accepts a quick tap on the page after a sheet was closed', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/detail?goods_id=101')
  const finger = await createFinger(phone)
  const cartButton = await centreOf(phone.getByText('加入购物车').first())
  await tap(phone, '立即购买')
  const timeUntilSheetAcceptsTaps = 700
  await phone.waitForTimeout(timeUntilSheetAcceptsTaps)
  const closeSheet = () => finger.tapAt({ x: 180, y: 60 })
  await closeSheet()
  await phone.waitForTimeout(quickTapDelay)
  await finger.tapAt(cartButton)
  await phone.locator('.van-popup').getByText('加入购物车').waitFor()
})

it('opens nothing with the second tap on "提交" if the first one has scrolled to a missing field', async () => {
  const phone = await openSignedIn(
    '/addon/merchant/pages/merchant/new_merchant_enter/new_merchant_enter',
  )
  // On a small screen, the missing field is far above the button.
  await phone.setViewportSize({ width: 320, height: 500 })
  await tap(phone, '已阅读同意')
  await doubleTap(phone.getByRole('button', { name: '提交' }), { interval: 150 })
  await phone.getByPlaceholder('请输入商家简称').and(phone.locator(':focus')).waitFor()
  expect(await phone.getByRole('dialog').count()).toBe(0)
})

it('adds goods to the cart once if the second tap hits the closing sheet, or the page below', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/detail?goods_id=101')
  const countAdditions = countWrites(phone, /shop\/cart$/)
  const sheet = phone.locator('.van-popup:visible')
  async function addToCartWithDoubleTap(interval: number) {
    await phone.getByText('加入购物车').first().tap()
    await doubleTap(phone.locator('.van-popup').getByText('加入购物车'), { interval })
    await expect.poll(() => sheet.count()).toBe(0)
  }
  const whileSheetCloses = 100
  await addToCartWithDoubleTap(whileSheetCloses)
  expect(countAdditions()).toBe(1)
  const afterSheetHasClosed = 450
  await addToCartWithDoubleTap(afterSheetHasClosed)
  expect(countAdditions()).toBe(2)
})

it('does not stop an answer with the second tap on "发送", but with a later tap on "停止"', async () => {
  const phone = await openSignedIn('/addon/shop/pages/ai/newConversation/index')
  const neverAnswer = () => {}
  await phone.route('**/*chat_query*', neverAnswer)
  await fill(phone, '请输入你的问题吧', '你好')
  // "停止" replaces "发送", so the second tap would stop the answer.
  await doubleTap(phone.getByLabel('发送'), { interval: 200 })
  await phone.getByLabel('停止').tap()
  await phone.getByLabel('发送').waitFor()
})

it('stays on the page if a coupon is claimed by a double tap', async () => {
  const phone = await openSignedIn('/addon/shop/pages/coupon/list')
  // "去使用" replaces "立即领取", so the second tap would open another page.
  await doubleTap(phone.getByRole('button', { name: '立即领取' }).first(), { interval: 450 })
  await see(phone, '去使用')
  expect(pathOf(phone)).toBe('/addon/shop/pages/coupon/list')
})

it.each([
  { toggle: 'favourite goods', path: '/addon/shop/pages/goods/detail?goods_id=102', name: /收藏/ },
  { toggle: 'favourite post', path: '/addon/sow_community/pages/sell_goods', name: /收藏/ },
  {
    toggle: 'like, on a busy phone',
    path: '/addon/sow_community/pages/index',
    name: /^赞/,
    busyTime: 900,
  },
])(
  'toggles only once on a double tap, and stays on the page: $toggle',
  async ({ path, name, busyTime }) => {
    const phone = await openSignedIn(path)
    const button = phone.getByRole('button', { name }).locator('visible=true').first()
    const textBefore = await button.textContent()
    await doubleTap(button, { interval: 350, busyTime })
    expect(await button.textContent()).not.toBe(textBefore)
    expect(pathOf(phone)).toBe(path)
  },
)

it('requests only one text improvement on a double tap, even if its response arrives between the taps', async () => {
  const phone = await openSignedIn('/addon/ai_image/pages/create?model_id=10')
  const countImprovements = countWrites(phone, /sendtext$/)
  await fill(phone, '雨后的江南小镇', '一只猫')
  await doubleTap(phone.getByText('AI润色'), { interval: 400 })
  expect(countImprovements()).toBe(1)
})

const flowerCheckstand = `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&mold=freshFlower`

it.each([
  { phoneState: 'idle', busyTime: 0 },
  { phoneState: 'busy', busyTime: 900 },
])(
  'starts only one payment by 支付宝 with a double tap: $phoneState phone',
  async ({ busyTime }) => {
    const phone = await openSignedIn(flowerCheckstand)
    const countPayments = countWrites(phone, /pay$/i)
    await tap(phone, '支付宝')
    await doubleTap(phone.getByRole('button', { name: '确认支付' }), { interval: 400, busyTime })
    expect(countPayments()).toBe(1)
  },
)

it('stays on the order list if it replaces the password dialog between the taps of a double tap', async () => {
  const phone = await openSignedIn(flowerCheckstand)
  await tap(phone, '余额支付')
  await tap(phone, '确认支付')
  await fill(phone, '支付密码', '123456')
  const confirmButton = phone.getByRole('button', { name: '确认', exact: true })
  await doubleTap(confirmButton, { interval: 550 })
  expect(pathOf(phone)).toMatch('/addon/cps/pages/order/index')
})

it('closes a picture by keyboard after it was opened by a double tap', async () => {
  const phone = await openSignedIn('/addon/saas_supply_chain/pages/goods/detail?goods_id=104')
  await doubleTap(phone.getByRole('button', { name: '查看第1张图片' }), { interval: 300 })
  await phone.getByRole('button', { name: '关闭' }).press('Enter')
  await phone.getByRole('dialog', { name: '图片' }).waitFor({ state: 'hidden' })
})

it('selects no city with the second tap on a province', async () => {
  const phone = await openSignedIn('/app/pages/member/address_edit')
  await phone.getByPlaceholder('请选择地区').tap()
  await doubleTap(phone.getByRole('button', { name: '浙江省' }), { interval: 300 })
  // The list of cities is still open.
  await see(phone, '杭州市')
  await see(phone, '宁波市')
})

it('returns from the cities to the provinces with a double tap on "取消", without closing the picker', async () => {
  const phone = await openSignedIn('/addon/agency/pages/agencyTier/index')
  await tap(phone, '市代理')
  await tap(phone, '浙江省')
  await tap(phone, '确定')
  await see(phone, '杭州市')
  await doubleTap(phone.getByRole('button', { name: '取消' }), { interval: 300 })
  // The first tap has returned to the provinces. The second one must not close the picker.
  await see(phone, '北京市')
})

const fingerPosition = { x: 180, y: 700 }
/** Waits until an element that matches the selector is at `fingerPosition`. */
const waitForElementAtFinger = (phone: Page, selector: string) =>
  expect
    .poll(
      () =>
        phone.evaluate(
          ({ x, y, selector }) => !!document.elementFromPoint(x, y)?.closest(selector),
          { ...fingerPosition, selector },
        ),
      { interval: 10, timeout: 20000 },
    )
    .toBe(true)
/**
 * Stops the page's timers. The app ignores taps for a moment after a page or a sheet has appeared,
 * but must accept swipes. Without timers, this moment does not end before the swipe.
 */
const stopTimers = (phone: Page) =>
  phone.evaluate(() => {
    window.setTimeout = (() => 0) as any
  })

/** Swipes up over an element, and expects the page or the sheet to scroll. */
async function expectSwipeToScroll(phone: Page, selector: string) {
  await waitForElementAtFinger(phone, selector)
  const devtools = await phone.context().newCDPSession(phone)
  const touchAt = (distance: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type: distance ? 'touchMove' : 'touchStart',
      touchPoints: [{ ...fingerPosition, y: fingerPosition.y - distance }],
    })
  await Promise.all([0, 40, 80, 120, 160].map(touchAt))
  // The page must follow the finger, so check it before the finger leaves the screen.
  const scrolledDistance = () =>
    phone.evaluate(() => {
      const elements = [...document.querySelectorAll('*')]
      return Math.max(...elements.map(({ scrollTop }) => scrollTop))
    })
  await expect.poll(scrolledDistance, { timeout: 5000 }).toBeGreaterThan(50)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

it('scrolls a page as soon as the member returns to it', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/list')
  await phone.getByText('￥').first().tap()
  await see(phone, '立即购买')
  await stopTimers(phone)
  await phone.evaluate(() => history.back())
  await expectSwipeToScroll(phone, '[data-page="addon/shop/pages/goods/list"]')
})

it('scrolls a sheet as soon as it appears', async () => {
  const phone = await openSignedIn('/app/pages/member/address_edit')
  const regionField = phone.getByPlaceholder('请选择地区')
  await waitUntilTappable(regionField)
  await stopTimers(phone)
  await regionField.tap()
  await expectSwipeToScroll(phone, '.van-popup li')
})

it('lets the preview of a picture be touched as soon as it appears', async () => {
  const phone = await openPhone('/addon/saas_supply_chain/pages/goods/detail?goods_id=104')
  const picture = phone.getByRole('button', { name: '查看第1张图片' })
  await waitUntilTappable(picture)
  await stopTimers(phone)
  await picture.tap()
  await waitForElementAtFinger(phone, '.van-image-preview')
})

/**
 * Returns the ID of the oldest published video that the demo member has not liked. Does not use the
 * newest post, because another test of this file likes it.
 */
function findUnlikedVideo() {
  const videoType = 2
  const publishedStatus = 0
  const isLikedByDemoMember = (contentId: number) =>
    likesOf(contentId).some(({ member_id }) => member_id === 1001)
  return community.posts.findLast(
    ({ content_id, content_type, status }) =>
      content_type === videoType && status === publishedStatus && !isLikedByDemoMember(content_id),
  )!.content_id
}

it('likes a video that is tapped twice', async () => {
  const phone = await openSignedIn(
    `/addon/sow_community/pages/video/detail?content_id=${findUnlikedVideo()}`,
  )
  const countLikes = countWrites(phone, /content\/like/)
  const player = phone.getByRole('button', { name: /^(播放|暂停)$/ }).first()
  await doubleTap(player, { interval: 150 })
  await expect.poll(countLikes).toBe(1)
})
