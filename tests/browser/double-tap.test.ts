import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import { orderNumber } from '../../sandbox/basics'
import { community, likesOf } from '../../sandbox/state/community'
import { appUrl, fill, waitForTapGuard, openSignedIn, pathOf, see, tap } from './phone'

/**
 * Touches the same spot several times, even if another element appears there in between. `busyFor`
 * blocks the page for this time in milliseconds, so that the touches arrive late.
 */
async function tapTwice(
  phone: Page,
  target: Locator,
  gap: number,
  { busyFor = 0, taps = 2, across = 1 / 2, goesOn = false } = {},
) {
  const before = await phone.evaluate(() => performance.timeOrigin + window.lastTapTime!)
  await target.tap({ trial: true })
  await waitForTapGuard(phone)
  await phone.evaluate(time => {
    const work = () => {
      const end = performance.now() + time
      while (performance.now() < end);
    }
    if (time) addEventListener('click', () => setTimeout(work, 200), { once: true })
  }, busyFor)
  const { x, y, width, height } = (await target.boundingBox())!
  const input = await phone.context().newCDPSession(phone)
  // With `goesOn`, measure the gap from the previous tap, as if the member had not waited for the
  // effect of that tap.
  const start = goesOn ? before + gap : Date.now()
  // Send the touches in parallel, each with its own timestamp: a busy machine would stretch the gap
  // between them.
  async function touch(time: number) {
    await new Promise(done => setTimeout(done, time - Date.now()))
    const timestamp = time / 1000
    await Promise.all([
      input.send('Input.dispatchTouchEvent', {
        type: 'touchStart',
        touchPoints: [{ x: x + width * across, y: y + height / 2 }],
        timestamp,
      }),
      input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
    ])
  }
  await Promise.all(Array.from({ length: taps }, (_, at) => touch(start + at * gap)))
  await phone.waitForTimeout(500)
}
function countSends(phone: Page, path: RegExp) {
  const sent: string[] = []
  phone.on(
    'request',
    request => request.method() !== 'GET' && path.test(request.url()) && sent.push(request.url()),
  )
  return () => sent.length
}

it.each([
  [100, 'no-preference'],
  [450, 'no-preference'],
  [600, 'no-preference'],
  [300, 'reduce'],
] as const)(
  'does not pay when "提交订单" is tapped twice, %i ms apart (motion: %s)',
  async (gap, motion) => {
    const phone = await openSignedIn('/addon/shop/pages/goods/detail?goods_id=101', motion)
    const payments = countSends(phone, /\/pay$/)
    await tap(phone, '立即购买')
    await phone.locator('.van-popup').getByText('立即购买').tap()
    await tapTwice(phone, phone.getByRole('button', { name: '提交订单', disabled: false }), gap)
    await see(phone, '确认付款')
    expect(payments()).toBe(0)
    // A deliberate tap is accepted.
    await tap(phone, '确认支付')
    await see(phone, '支付成功')
  },
)

it('neither pays nor spends points if a finger keeps tapping where the next page has its button', async () => {
  const phone = await openSignedIn('/addon/shop/pages/point/detail?id=2', 'no-preference')
  const orders = countSends(phone, /order\/create$|\/pay$/)
  await tapTwice(phone, phone.getByRole('button', { name: '立即兑换' }), 400, {
    taps: 5,
    across: 3 / 4,
  })
  await see(phone, '提交订单')
  expect(orders()).toBe(0)
})

it('accepts a tap on a dialog from a finger that started tapping too early and continues', async () => {
  const phone = await openSignedIn('/app/pages/setting/index')
  await tap(phone, '注销账户')
  await tapTwice(phone, phone.getByRole('button', { name: '取消' }), 400, { taps: 8, goesOn: true })
  expect(await phone.getByRole('dialog').count()).toBe(0)
})

it('accepts every tap on repeatable buttons such as a stepper, and on 返回', async () => {
  const phone = await openSignedIn('/addon/shop/pages/point/detail?id=2', 'no-preference')
  await tapTwice(phone, phone.getByRole('button', { name: '增加' }), 150, { taps: 3 })
  expect(await phone.getByLabel('数量').inputValue()).toBe('4')
  await tap(phone, '立即兑换')
  await see(phone, '提交订单')
  await tapTwice(
    phone,
    phone.getByRole('button', { name: '返回' }).locator('visible=true').last(),
    500,
  )
  await phone.waitForURL(address => !address.pathname.includes('/point/'))
})

it('accepts the next quick tap after a cart line was swiped or a sheet was closed', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/shopping', 'no-preference')
  const input = await phone.context().newCDPSession(phone)
  const touch = (type: string, x?: number, y?: number) =>
    input.send('Input.dispatchTouchEvent', {
      type: type as 'touchStart',
      touchPoints: x === undefined ? [] : [{ x, y: y! }],
    })
  await phone.route('**/shop/cart/delete', route =>
    route.fulfill({ json: { code: 1, data: null } }),
  )
  const deleted = countSends(phone, /cart\/delete$/)
  const { y } = (await phone.locator('.van-swipe-cell').first().boundingBox())!
  await Promise.all([
    touch('touchStart', 345, y + 30),
    ...[300, 250, 200].map(x => touch('touchMove', x, y + 30)),
    touch('touchEnd'),
  ])
  await phone.waitForTimeout(350)
  await Promise.all([touch('touchStart', 345, y + 30), touch('touchEnd')])
  await expect.poll(deleted).toBe(1)

  await phone.goto(`${appUrl}/addon/shop/pages/goods/detail?goods_id=101`)
  await tap(phone, '立即购买')
  await phone.waitForTimeout(700)
  await Promise.all([touch('touchStart', 180, 60), touch('touchEnd')])
  await phone.waitForTimeout(450)
  await Promise.all([touch('touchStart', 200, 784), touch('touchEnd')])
  await phone.locator('.van-popup').getByText('加入购物车').waitFor()
})

it('opens nothing when a double tap makes a form scroll to its missing field', async () => {
  const phone = await openSignedIn(
    '/addon/merchant/pages/merchant/new_merchant_enter/new_merchant_enter',
  )
  await phone.setViewportSize({ width: 320, height: 500 })
  await tap(phone, '已阅读同意')
  await tapTwice(phone, phone.getByRole('button', { name: '提交' }), 150)
  await phone.getByPlaceholder('请输入商家简称').and(phone.locator(':focus')).waitFor()
  expect(await phone.getByRole('dialog').count()).toBe(0)
})

it('ignores taps on a closing sheet, and passes none to the page below', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/detail?goods_id=101', 'no-preference')
  const added = countSends(phone, /shop\/cart$/)
  for (const [round, gap] of [100, 450].entries()) {
    await phone.getByText('加入购物车').first().tap()
    await tapTwice(phone, phone.locator('.van-popup').getByText('加入购物车'), gap)
    await expect.poll(() => phone.locator('.van-popup:visible').count(), { timeout: 20000 }).toBe(0)
    expect(added()).toBe(round + 1)
  }
})

it('does not stop the answer to a question that was sent by a double tap', async () => {
  const phone = await openSignedIn('/addon/shop/pages/ai/newConversation/index', 'no-preference')
  await phone.route('**/*chat_query*', () => {})
  await fill(phone, '请输入你的问题吧', '你好')
  await tapTwice(phone, phone.getByLabel('发送'), 200)
  await phone.getByLabel('停止').tap()
  await phone.getByLabel('发送').waitFor()
})

it('stays on the page if a coupon is claimed by a double tap', async () => {
  const phone = await openSignedIn('/addon/shop/pages/coupon/list', 'no-preference')
  await tapTwice(phone, phone.getByRole('button', { name: '立即领取' }).first(), 450)
  await see(phone, '去使用')
  expect(pathOf(phone)).toBe('/addon/shop/pages/coupon/list')
})

it.each([
  ['/addon/shop/pages/goods/detail?goods_id=102', /收藏/, 0],
  ['/addon/sow_community/pages/sell_goods', /收藏/, 0],
  ['/addon/sow_community/pages/index', /^赞/, 900],
])(
  'toggles only once on a double tap, and opens nothing below: %s',
  async (path, name, busyFor) => {
    const phone = await openSignedIn(path)
    const button = phone.getByRole('button', { name }).locator('visible=true').first()
    const before = await button.textContent()
    await tapTwice(phone, button, 350, { busyFor })
    expect(await button.textContent()).not.toBe(before)
    expect(pathOf(phone)).toBe(path)
  },
)

it('charges for one text polish, even if its response arrives between the two taps', async () => {
  const phone = await openSignedIn('/addon/ai_image/pages/create?model_id=10')
  const polishes = countSends(phone, /sendtext$/)
  await fill(phone, '雨后的江南小镇', '一只猫')
  await tapTwice(phone, phone.getByText('AI润色'), 400)
  expect(polishes()).toBe(1)
})

it.each([0, 900])(
  'starts only one payment at an outside cashier (phone busy for %i ms)',
  async busyFor => {
    const phone = await openSignedIn(
      `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&mold=freshFlower`,
    )
    const payments = countSends(phone, /pay$/i)
    await tap(phone, '支付宝')
    await tapTwice(phone, phone.getByRole('button', { name: '确认支付' }), 400, { busyFor })
    expect(payments()).toBe(1)
  },
)

it('opens no order if the order list replaces the password dialog during a double tap', async () => {
  const phone = await openSignedIn(
    `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&mold=freshFlower`,
  )
  await tap(phone, '余额支付')
  await tap(phone, '确认支付')
  await fill(phone, '支付密码', '123456')
  await tapTwice(phone, phone.getByRole('button', { name: '确认', exact: true }), 550)
  expect(pathOf(phone)).toMatch('/addon/cps/pages/order/index')
})

it('closes a picture that was opened by a double tap with the keyboard', async () => {
  const phone = await openSignedIn('/addon/saas_supply_chain/pages/goods/detail?goods_id=104')
  await tapTwice(phone, phone.getByRole('button', { name: '查看第1张图片' }), 300)
  await phone.getByRole('button', { name: '关闭' }).press('Enter')
  await phone.getByRole('dialog', { name: '图片' }).waitFor({ state: 'hidden' })
})

it('selects no city with the second tap on a province', async () => {
  const phone = await openSignedIn('/app/pages/member/address_edit')
  await phone.getByPlaceholder('请选择地区').tap()
  await tapTwice(phone, phone.getByRole('button', { name: '浙江省' }), 300)
  for (const city of ['杭州市', '宁波市']) await see(phone, city)
})

it('goes back only one level on a double tap, without closing the picker', async () => {
  const phone = await openSignedIn('/addon/agency/pages/agencyTier/index')
  await tap(phone, '市代理')
  await tap(phone, '浙江省')
  await tap(phone, '确定')
  await see(phone, '杭州市')
  await tapTwice(phone, phone.getByRole('button', { name: '取消' }), 300)
  await see(phone, '北京市')
})

it('lets a new page or sheet be scrolled as soon as it appears', async () => {
  const phone = await openSignedIn('/addon/shop/pages/goods/list')
  const input = await phone.context().newCDPSession(phone)
  /**
   * Stops all timers, so that the pause after a tap cannot end before the swipe, however slow the
   * machine is.
   */
  const stopClocks = () => phone.evaluate(() => void (window.setTimeout = (() => 0) as any))
  async function touches(place: string) {
    const isThere = () =>
      phone.evaluate(one => !!document.elementFromPoint(180, 700)?.closest(one), place)
    await expect.poll(isThere, { interval: 10, timeout: 20000 }).toBe(true)
  }
  async function swipe(over: string) {
    await touches(over)
    const touch = (y: number, step: number) =>
      input.send('Input.dispatchTouchEvent', {
        type: step ? 'touchMove' : 'touchStart',
        touchPoints: [{ x: 180, y }],
      })
    await Promise.all([700, 660, 620, 580, 540].map(touch))
    // Check while the finger still touches the screen.
    const way = () =>
      phone.evaluate(() => Math.max(...[...document.querySelectorAll('*')].map(at => at.scrollTop)))
    await expect.poll(way, { timeout: 5000 }).toBeGreaterThan(50)
    await input.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  }
  await phone.getByText('￥').first().tap()
  await see(phone, '立即购买')
  await stopClocks()
  await phone.evaluate(() => history.back())
  await swipe('[data-page="addon/shop/pages/goods/list"]')

  await phone.goto(`${appUrl}/app/pages/member/address_edit`)
  const region = phone.getByPlaceholder('请选择地区')
  await region.tap({ trial: true })
  await stopClocks()
  await region.tap()
  await swipe('.van-popup li')

  await phone.goto(`${appUrl}/addon/saas_supply_chain/pages/goods/detail?goods_id=104`)
  const picture = phone.getByRole('button', { name: '查看第1张图片' })
  await picture.tap({ trial: true })
  await stopClocks()
  await picture.tap()
  await touches('.van-image-preview')
})

it('likes a video that is tapped twice', async () => {
  const isLikedByMember = (contentId: number) =>
    likesOf(contentId).some(({ member_id }) => member_id === 1001)
  const video = community.posts.find(
    post => post.content_type === 2 && post.status === 0 && !isLikedByMember(post.content_id),
  )!
  const phone = await openSignedIn(
    `/addon/sow_community/pages/video/detail?content_id=${video.content_id}`,
  )
  const likes = countSends(phone, /content\/like/)
  await tapTwice(phone, phone.getByRole('button', { name: /^(播放|暂停)$/ }).first(), 150)
  await expect.poll(likes).toBe(1)
})
