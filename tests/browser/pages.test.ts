import type { Locator, Page } from 'playwright-core'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { appUrl, fill, newPhone, openPhone, openSignedIn, pathOf, see, tap } from './phone'

it("keeps the current page after a reload, and supports the browser's back and forward keys", async () => {
  const phone = await openPhone('/app/pages/auth/verification')
  await fill(phone, '请输入手机号', '13800138000')
  await tap(phone, '我已阅读并同意')
  await tap(phone, '下一步')
  await phone.waitForURL('**/login-account?*')
  await phone.reload()
  expect(pathOf(phone)).toContain('/app/pages/auth/login-account?mobile=13800138000')
  await phone.goBack()
  await see(phone, '账号登录')
  await phone.goForward()
  await phone.waitForURL('**/login-account?*')
})

async function paste(phone: Page, text: string, field: Locator) {
  await phone.context().grantPermissions(['clipboard-write'])
  await phone.evaluate(copied => navigator.clipboard.writeText(copied), text)
  await field.tap()
  await phone.keyboard.press('Control+V')
  return field.inputValue()
}

it("accepts a phone number as copied from the phone's contacts or suggested by its keyboard", async () => {
  const phone = await openPhone('/app/pages/auth/verification')
  const field = phone.getByPlaceholder('请输入手机号')
  expect(await paste(phone, '\u202d+86 138-0013 8000\u202c', field)).toBe('13800138000')
  await field.clear()
  await phone.keyboard.insertText('138 0013 8000')
  expect(await field.inputValue()).toBe('13800138000')
  await tap(phone, '我已阅读并同意')
  await tap(phone, '下一步')
  await phone.waitForURL('**/login-account?mobile=13800138000*')
})

it('ignores a trailing space in a user name, but not in a password', async () => {
  const phone = await openPhone('/app/pages/auth/login?type=username')
  const password = phone.getByPlaceholder('请输入密码')
  await password.fill('123456 ')
  await phone.getByLabel('显示密码').tap()
  await tap(phone, '我已阅读并同意')
  await phone.getByPlaceholder('请输入账号').tap()
  await phone.keyboard.type('lanxi_photo ')
  await phone.keyboard.press('Enter')
  await see(phone, '账号或密码错误')
  await password.fill('123456')
  await tap(phone, /^登录$/)
  await see(phone, '我的订单')
})

it('removes spaces from a pasted card number, and keeps the hyphen of a landline number', async () => {
  const phone = await openSignedIn('/addon/merchantEnter/pages/settlement/settlement')
  const field = phone.getByPlaceholder('卡号', { exact: true })
  expect(await paste(phone, '6222 0212 0801 2345 678', field)).toBe('6222021208012345678')
  await field.clear()
  expect(await paste(phone, '021-1234567', field)).toBe('021-1234567')
  await phone.goto(`${appUrl}/app/pages/member/account_edit?type=alipay`)
  expect(await paste(phone, '138 0013 8000', phone.getByPlaceholder('请输入支付宝账号'))).toBe(
    '13800138000',
  )
})

it("does not restore a link's account after the sign-out, not even with the back key", async () => {
  const phone = await openPhone('/addon/merchant/pages/fukuan/fukuan?Id=30101&token=demo-1002-')
  const account = () => phone.evaluate(() => localStorage.getItem('app:saas_token'))
  await tap(phone, '确定')
  await see(phone, '付款给商家')
  await phone.goto(phone.url().replace(/addon.*/, 'addon/shop/pages/member/index'))
  await phone.getByLabel('设置').tap()
  await tap(phone, '退出登录')
  await see(phone, '下一步')
  expect(await account()).toBeNull()
  await phone.goBack()
  await see(phone, '付款给商家')
  await phone.waitForTimeout(1000)
  expect(await account()).toBeNull()
})

it('renders the home tab without layout shifts, on the first visit and on the next', async () => {
  const phone = await openPhone()
  await phone.locator('.van-popup__close-icon').tap()
  for (const visit of ['first', 'next']) {
    await phone.locator('.van-swipe').first().waitFor()
    const moved = await phone.evaluate(
      () =>
        new Promise<number>(done => {
          new PerformanceObserver(list =>
            done((list.getEntries() as any[]).reduce((sum, { value }) => sum + value, 0)),
          ).observe({
            type: 'layout-shift',
            buffered: true,
          })
          setTimeout(done, 500, 0)
        }),
    )
    expect(moved, visit).toBeLessThan(0.05)
    await phone.reload()
  }
})

it('restores the scroll position, and lets the back key close a popup first', async () => {
  const phone = await openPhone()
  await phone.locator('.van-popup__close-icon').tap()
  // Search only the cart page, because the previous page may still be sliding out and contain the
  // same texts.
  const goods = phone.locator('[data-page$="goods/cart"]').locator('article').nth(11)
  while (!(await goods.count())) await phone.mouse.wheel(0, 800)
  await goods.tap({ trial: true })
  const place = await goods.boundingBox()
  await goods.tap()
  await phone.waitForURL('**/goods/detail?goods_id=*')
  await tap(phone, /^服务/)
  await see(phone, '商品服务')
  await phone.goBack()
  await phone.getByText('商品服务').waitFor({ state: 'hidden' })
  expect(pathOf(phone)).toContain('/goods/detail')
  await phone.goBack()
  await phone.waitForURL('**/goods/cart')
  expect(await goods.boundingBox()).toEqual(place)
})

it('scrolls a newly filtered merchant list to its start below the filter bar, and leaves no empty space after its end', async () => {
  const phone = await openPhone('/addon/shop/pages/nearby/index?location=120.13,30.275')
  const bar = phone.locator('nav.sticky')
  const topOf = async (part: typeof bar) => (await part.boundingBox())!.y
  async function readDown() {
    await see(phone, '栖云酒店（文三路店）')
    while ((await topOf(bar)) > 100) await phone.mouse.wheel(0, 1200)
  }
  async function choose(category: string) {
    await bar.locator('button').first().tap()
    await phone.locator('.van-popup button').filter({ hasText: category }).tap()
    await phone.locator('.van-popup').waitFor({ state: 'hidden' })
  }
  await phone.mouse.move(180, 500)
  await readDown()
  await choose('茶饮')
  await see(phone, '没有更多了')
  await phone.mouse.wheel(0, -1200)
  await expect.poll(() => topOf(bar)).toBeGreaterThan(400)
  expect(
    await phone.locator('.page-scroller').evaluate(page => page.scrollHeight - page.clientHeight),
  ).toBeLessThan(100)

  await choose('全部分类')
  await readDown()
  await tap(phone, '矩阵任务')
  await see(phone, '没有更多了')
  const gap = (await topOf(phone.locator('.page-scroller .lazy-180').first())) - (await topOf(bar))
  expect(gap).toBeGreaterThanOrEqual(44)
  expect(gap).toBeLessThan(80)
})

it('keeps the scroll position while more merchants load', async () => {
  const phone = await openPhone('/addon/shop/pages/nearby/index?location=120.13,30.275')
  let arrive = () => {}
  const arrival = new Promise<void>(resolve => (arrive = resolve))
  await phone.route(/MerchantList.*page=2/, async route => (await arrival, route.continue()))
  const left = () =>
    phone
      .locator('.page-scroller')
      .evaluate(page => page.scrollHeight - page.clientHeight - page.scrollTop)
  await phone.mouse.move(180, 500)
  await see(phone, '栖云酒店（文三路店）')
  while ((await left()) > 1) await phone.mouse.wheel(0, 1200)
  arrive()
  await see(phone, '没有更多了')
  expect(await left()).toBeGreaterThan(300)
})

it.each([
  ['/addon/cjszr/pages/assets/index', '我的音色'],
  ['/addon/sow_community/pages/search', '搜索'],
  ['/addon/sow_community/pages/topic_list?topic_id=1&topic_name=下午茶', '最热'],
  // This list starts a few pixels below the top of its container.
  ['/addon/cake/pages/search/index', '搜索', 10],
  // The tabs are below a header that scrolls away.
  ['/addon/zv_sora/pages/fenxiao/order', '二级订单', 250],
])('scrolls a reloaded list back to its start: %s', async (path, choice, start = 0) => {
  const phone = await openSignedIn(path)
  const scroller = phone.locator('.page-scroller').last()
  const top = () => scroller.evaluate(page => page.scrollTop)
  await phone.mouse.move(180, 500)
  while ((await top()) < 300) await phone.mouse.wheel(0, 1200)
  await scroller.getByText(choice, { exact: true }).first().tap()
  await scroller.locator('.skeleton').waitFor({ state: 'detached' })
  expect(await top()).toBeLessThanOrEqual(start)
})

it.each([
  ['/addon/zv_sora/pages/works/index', '图片', 'ai_image/aiimagecreate'],
  ['/addon/cjszr/pages/assets/index', '我的音色', 'cjszr/voice_list'],
])(
  'loads a list once per tap on its tabs, and not after a tap beside them: %s',
  async (path, tab, endpoint) => {
    const phone = await openSignedIn(path)
    const isListRequest = (message: { url(): string }) => message.url().includes(endpoint)
    let requests = 0
    phone.on('request', request => {
      if (isListRequest(request)) requests++
    })
    const tapTab = () =>
      Promise.all([
        phone.waitForResponse(isListRequest),
        phone.getByRole('tab', { name: tab, exact: true }).tap(),
      ])
    await tapTab()
    const filters = phone.getByRole('tablist').nth(1)
    await filters.tap({ position: { x: (await filters.boundingBox())!.width - 2, y: 10 } })
    await tapTab()
    expect(requests).toBe(2)
  },
)

it('shows the confirmation above the loading overlay if the member goes back while a form is being submitted', async () => {
  const phone = await openSignedIn('/addon/zv_sora/pages/create')
  await phone.route('**/sora/create', () => {})
  await fill(phone, '请输入描述', '茶园的晨雾')
  await tap(phone, /^立即生成/)
  await see(phone, '提交中')
  await phone.goBack()
  await tap(phone, '继续填写')
  await see(phone, '提交中')
})

it('offers a reload if the first script fails to load', async () => {
  const phone = await newPhone()
  await phone.route(/assets/, route =>
    route.request().resourceType() === 'script' ? route.abort() : route.continue(),
  )
  await phone.goto(appUrl)
  await see(phone, '加载失败，点击重试')
  await phone.unroute(/assets/)
  await tap(phone, '加载失败，点击重试')
  await see(phone, '首页')
  expect(await phone.getByText('加载失败').count()).toBe(0)
})

it('loads missing code with the next tap, and keeps the input on the page below', async () => {
  const phone = await openSignedIn('/addon/zv_sora/pages/create')
  await fill(phone, '请输入描述', '茶园的晨雾')
  // Fail the first two requests for the page's code, which the app sends automatically.
  await phone.route(/assets.package-/, route => route.abort(), { times: 2 })
  await tap(phone, '去充值')
  await tap(phone, '加载失败，点击重试')
  await see(phone, '立即充值')
  await phone.goBack()
  expect(await phone.getByPlaceholder('请输入描述').inputValue()).toBe('茶园的晨雾')
})

it('reloads styles, icons and pictures that were lost on a weak connection', async () => {
  const phone = await newPhone()
  const asked = new Set<string>()
  await phone.route(/\.(css|woff2|png|webp|jpg)$/, async route => {
    const url = route.request().url()
    if (asked.has(url)) return route.continue()
    asked.add(url)
    // Fail the stylesheet after a delay, when the page has already been rendered.
    await new Promise(done => setTimeout(done, url.endsWith('.css') ? 1000 : 0))
    return route.abort()
  })
  await phone.addLocatorHandler(phone.locator('.van-popup__close-icon'), cross => cross.tap())
  await phone.goto(appUrl)
  await tap(phone, '我的')
  await phone.waitForFunction(() => [...document.fonts].some(({ status }) => status === 'loaded'))
  const countLost = () => {
    const styles = [...document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')].filter(
      ({ sheet }) => !sheet,
    )
    const pictures = [...document.images].filter(
      one => one.complete && !one.naturalWidth && one.checkVisibility(),
    )
    return styles.length + pictures.length
  }
  // Pictures further down are requested later, and their first request fails, too.
  for (let lost = 1; lost; lost = await phone.evaluate(countLost)) {
    for (const tab of ['首页', '我的']) await phone.locator('nav:visible').getByText(tab).tap()
  }
})

it('preloads the code of the goods page and of 我的, and recovers if that has failed', async () => {
  const phone = await openPhone()
  await phone.locator('.van-popup__close-icon').tap()
  const code = /assets.(goods|member)-/
  const openGoods = () => phone.locator('article').first().tap()
  // Use one route handler for all steps: removing it could drop requests in progress.
  let isLost = true
  let arrival = Promise.resolve()
  await phone.route(code, route => (isLost ? route.abort() : arrival.then(() => route.continue())))
  await phone.waitForEvent('requestfailed', request => code.test(request.url()))
  isLost = false
  await phone.evaluate(() => (document.body.dataset.start = 'first'))
  await openGoods()
  await see(phone, '立即购买')
  expect(await phone.locator('link[rel=stylesheet][href*="goods-"]').count()).toBe(1)
  await phone.goBack()

  // The tab bar appears before the tab's code has loaded.
  let arrive = () => {}
  arrival = new Promise(resolve => (arrive = resolve))
  await tap(phone, '我的')
  await phone.locator('[data-page$="member/index"] nav').waitFor()
  await phone.getByText('我的订单').waitFor({ state: 'detached' })
  arrive()
  await see(phone, '我的订单')
  expect(await phone.evaluate(() => document.body.dataset.start)).toBe('first')

  await phone.goto(phone.url().replace(/wap\/.*/, 'wap/'))
  // Wait until each file is listed twice: first fetched, then imported.
  await phone.waitForFunction(() => {
    const files = performance
      .getEntriesByType('resource')
      .map(entry => entry.name.split('/wap/')[1])
    const pages: [string, string[]][] = JSON.parse(
      document.getElementById('next-pages')!.textContent!,
    )
    return [pages[0], pages.at(-1)!].every(([, names]) =>
      names.every(name => files.indexOf(name) < files.lastIndexOf(name)),
    )
  })
  await phone.route(/assets/, route => route.abort())
  await openGoods()
  await see(phone, '立即购买')
  await phone.goBack()
  await tap(phone, '我的')
  await see(phone, '我的订单')
})

it('uploads a photo upright, smaller and without its location, keeps the size of a long screenshot, and rejects unreadable files', async () => {
  const phone = await openSignedIn('/addon/sow_community/pages/create')
  const add = async (buffer: Buffer) => {
    const [chooser] = await Promise.all([phone.waitForEvent('filechooser'), tap(phone, '添加照片')])
    await chooser.setFiles({ name: '照片.jpg', mimeType: 'image/jpeg', buffer })
  }
  async function store(photo: Buffer) {
    const [reply] = await Promise.all([phone.waitForResponse('**/file/image'), add(photo)])
    const stored = await phone.request.get(
      `${new URL(appUrl).origin}/${(await reply.json()).data.url}`,
    )
    const { width, height, exif } = await sharp(await stored.body()).metadata()
    return [width, height, exif]
  }
  const photo = sharp({ create: { width: 4000, height: 3000, channels: 3, background: 'teal' } })
    .withExif({ IFD3: { GPSLatitudeRef: 'N', GPSLatitude: '30/1 14/1 0/1' } })
    .withMetadata({ orientation: 6 })
  expect(await store(await photo.jpeg().toBuffer())).toEqual([1920, 2560, undefined])
  const screenshot = sharp({
    create: { width: 1080, height: 9000, channels: 3, background: 'teal' },
  })
  expect(await store(await screenshot.jpeg().toBuffer())).toEqual([1080, 9000, undefined])
  await add(Buffer.from('no photo'))
  await see(phone, '图片无法读取')
})
