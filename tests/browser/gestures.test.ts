import type { Locator } from 'playwright-core'
import { expect, it } from 'vitest'
import { appUrl, newPhone, openPhone, openSignedIn } from './phone'

it('lets a mouse click goods, select text, and drag pictures and the birthday picker', async () => {
  const phone = (await openSignedIn('/')).context()
  const laptop = await (
    await phone.browser()!.newContext({ storageState: await phone.storageState(), locale: 'zh-CN' })
  ).newPage()
  async function open(path: string) {
    await laptop.goto(appUrl + path)
    // The app supports the mouse as soon as it prevents the browser's own dragging.
    await laptop.waitForFunction(() => !dispatchEvent(new Event('dragstart', { cancelable: true })))
  }
  async function drag(target: Locator, right: number, down: number) {
    await target.hover()
    const { x, y, width, height } = (await target.boundingBox())!
    await laptop.mouse.down()
    await laptop.mouse.move(x + width / 2 + right, y + height / 2 + down, { steps: 5 })
    await laptop.mouse.up()
  }
  // Stop automatic carousels, which could move before a busy machine has dragged or checked them.
  await laptop.addInitScript(() => {
    const start = setTimeout
    window.setTimeout = ((run: () => void, time = 0) =>
      time < 3000 ? start(run, time) : 0) as typeof setTimeout
  })

  await open('/addon/shop/pages/goods/list')
  await laptop.getByText('￥').first().click()
  await laptop.getByRole('tab', { name: '图片' }).click()
  const picture = laptop.locator('.van-swipe')
  const preview = laptop.locator('.van-image-preview')
  // Drag from the first picture to the last by more than half of its width, so that the speed does
  // not matter.
  await drag(picture.filter({ hasText: /1\/\d$/ }), 300, 0)
  await picture.getByText(/^([2-9])\/\1$/).waitFor()
  expect(await preview.count()).toBe(0)
  await picture.click()
  await preview.waitFor()
  // The preview ignores taps at first.
  await laptop.waitForTimeout(1100)
  await preview.click()
  await preview.waitFor({ state: 'hidden' })
  await laptop.locator('h1').last().dblclick()
  expect(await laptop.evaluate(() => String(getSelection()))).toMatch(/\S/)

  await open('/app/pages/member/personal')
  await laptop.getByText('生日').click()
  const year = async () =>
    Number(await laptop.getByRole('button', { pressed: true }).first().innerText())
  const born = await year()
  await drag(laptop.locator('.van-picker-column').first(), 0, 100)
  await expect.poll(year, { timeout: 20000 }).toBeLessThan(born)
})

async function openLaptop(path: string) {
  const browser = (await newPhone()).context().browser()!
  const laptop = await browser.newPage({ viewport: { width: 1280, height: 720 }, locale: 'zh-CN' })
  await laptop.goto(appUrl + path)
  return laptop
}

it.each([
  ['/addon/shop/pages/goods/detail?goods_id=101', 'h1', '.page-scroller'],
  // This page has no heading, so the page itself has the focus.
  ['/addon/shop/pages/nearby/index?location=120.13,30.275', '[data-page]', '.page-scroller'],
  // On this page, only the list scrolls, not the whole page.
  ['/addon/components/city-locate/index?type=live_city', '[data-page]', '.overscroll-contain'],
])(
  'scrolls a page by key, and by mouse wheel beside the app, right after its address was opened: %s',
  async (path, start, scroller) => {
    const laptop = await openLaptop(path)
    await laptop.locator(`${start}:focus`).waitFor()
    async function topAfter(move: Promise<void>) {
      await move
      return laptop.locator(scroller).evaluate(({ scrollTop }) => scrollTop)
    }
    await expect
      .poll(() => topAfter(laptop.keyboard.press('PageDown')), { timeout: 20000 })
      .toBeGreaterThan(300)
    await laptop.mouse.move(100, 300)
    await expect.poll(() => topAfter(laptop.mouse.wheel(0, -500)), { timeout: 20000 }).toBe(0)
  },
)

it('does not scroll the page below a popup, even by mouse wheel beside the app, and scrolls it by key after the popup is closed', async () => {
  const laptop = await openLaptop('/')
  const top = () => laptop.locator('.page-scroller').evaluate(({ scrollTop }) => scrollTop)
  await laptop.getByRole('button', { name: '查看更多' }).waitFor()
  await laptop.mouse.move(100, 300)
  await laptop.mouse.wheel(0, 500)
  await laptop.waitForTimeout(300)
  expect(await top()).toBe(0)
  await laptop.getByRole('button', { name: '关闭' }).click()
  await laptop.getByRole('navigation').getByRole('button', { name: '首页' }).focus()
  await expect
    .poll(() => laptop.keyboard.press('PageDown').then(top), { timeout: 20000 })
    .toBeGreaterThan(300)
})

it('moves by one short video per notch of the mouse wheel, also beside the app', async () => {
  const laptop = await openLaptop('/addon/sow_community/pages/video/detail')
  const videos = laptop.locator('.snap-y')
  await videos.locator('video').first().waitFor()
  for (const [seen, x] of [640, 100].entries()) {
    await laptop.mouse.move(x, 300)
    await laptop.mouse.wheel(0, 100)
    const place = () => videos.evaluate(({ scrollTop, clientHeight }) => scrollTop / clientHeight)
    await expect.poll(place, { timeout: 20000 }).toBeCloseTo(seen + 1, 1)
    await laptop.waitForTimeout(1000)
    expect(await place()).toBeCloseTo(seen + 1, 1)
  }
})

it('zooms goods pictures with two fingers, and then pans the whole page with one', async () => {
  const phone = await openPhone('/addon/saas_supply_chain/pages/goods/detail?goods_id=104')
  await phone.getByRole('button', { name: '查看第1张图片' }).tap({ trial: true })
  const input = await phone.context().newCDPSession(phone)
  await input.send('Input.synthesizePinchGesture', { x: 180, y: 200, scaleFactor: 2 })
  const side = () => phone.evaluate(() => visualViewport!.offsetLeft)
  const before = await side()
  await input.send('Input.synthesizeScrollGesture', { x: 80, y: 100, xDistance: 60 })
  expect(await side()).toBeLessThan(before)
})
