import type { Locator, Page } from 'playwright-core'
import { expect, it } from 'vitest'
import {
  appUrl,
  createFinger,
  createSignal,
  newPhone,
  openPhone,
  openSignedIn,
  tap,
  waitUntilTappable,
} from './phone'

const laptopScreen = { width: 1280, height: 720 }
const almostHalfScreen = 300
async function openLaptop(path: string) {
  const browser = (await newPhone()).context().browser()!
  const laptop = await browser.newPage({ viewport: laptopScreen, locale: 'zh-CN' })
  await laptop.goto(appUrl + path)
  return laptop
}
/** Position of the mouse beside the app, which only covers the middle of a laptop's screen. */
const besideApp = { x: 100, y: 300 }

/** Opens a new laptop on which the demo member is signed in. */
async function openSignedInLaptop() {
  const phone = (await openSignedIn('/')).context()
  const context = await phone
    .browser()!
    .newContext({ storageState: await phone.storageState(), locale: 'zh-CN' })
  const laptop = await context.newPage()
  // Stop the carousels, which would move on before a slow machine has dragged or checked them.
  await laptop.addInitScript(() => {
    const timePerPicture = 3000
    const startTimer = setTimeout
    const startShortTimer = (run: () => void, time = 0) =>
      time < timePerPicture ? startTimer(run, time) : 0
    window.setTimeout = startShortTimer as typeof setTimeout
  })
  return laptop
}
/** Opens a page, and waits until the app supports the mouse. */
async function openForMouse(laptop: Page, path: string) {
  await laptop.goto(appUrl + path)
  // Wait for the code that handles the mouse: it prevents the browser's own dragging.
  await laptop.waitForFunction(() => !dispatchEvent(new Event('dragstart', { cancelable: true })))
}
async function drag(target: Locator, distance: { right?: number; down?: number }) {
  const { right = 0, down = 0 } = distance
  const { mouse } = target.page()
  await target.hover()
  const { x, y, width, height } = (await target.boundingBox())!
  await mouse.down()
  await mouse.move(x + width / 2 + right, y + height / 2 + down, { steps: 5 })
  await mouse.up()
}

async function openGoodsWithMouse() {
  const laptop = await openSignedInLaptop()
  await openForMouse(laptop, '/addon/shop/pages/goods/list')
  await laptop.getByText('￥').first().click()
  await laptop.getByRole('tab', { name: '图片' }).click()
  const pictures = laptop.locator('.van-swipe')
  const preview = laptop.locator('.van-image-preview')
  return { laptop, pictures, preview }
}

/** Longer than half of a picture. The carousel then moves on, even if the mouse is slow. */
const dragDistance = 300

it('shows another picture of goods when a mouse drags the current one, but opens no preview', async () => {
  const { pictures, preview } = await openGoodsWithMouse()
  const firstPicture = pictures.filter({ hasText: /1\/\d$/ })
  const lastPicture = pictures.getByText(/^([2-9])\/\1$/)
  await drag(firstPicture, { right: dragDistance })
  await lastPicture.waitFor()
  expect(await preview.count()).toBe(0)
})

/** Drags through all pictures of a carousel, until the first one appears again. */
async function dragThroughAll(pictures: Locator) {
  const [, count] = (await pictures.getByText(/^1\/\d$/).innerText()).split('/').map(Number)
  const nextPictures = Array.from({ length: count - 1 }, (_, index) => index + 2)
  for (const picture of [...nextPictures, 1]) {
    await drag(pictures, { right: -dragDistance })
    await pictures.getByText(`${picture}/${count}`).waitFor()
  }
  const waitForAnimations = () =>
    Promise.all(document.getAnimations().map(({ finished }) => finished))
  await pictures.page().evaluate(waitForAnimations)
}

it('stays at the first picture of goods if the window is resized after a whole round', async () => {
  const { laptop, pictures } = await openGoodsWithMouse()
  await dragThroughAll(pictures)
  await laptop.setViewportSize({ width: 1000, height: 720 })
  const timeToResize = 100
  await laptop.waitForTimeout(timeToResize)
  expect(await pictures.getByText(/^\d\/\d$/).innerText()).toMatch(/^1\//)
})

/** Time in ms after which the app no longer ignores a click as part of a double click. */
const doubleClickTime = 1100

it('opens and closes the preview of a picture by mouse click', async () => {
  const { laptop, pictures, preview } = await openGoodsWithMouse()
  await pictures.click()
  await preview.waitFor()
  await laptop.waitForTimeout(doubleClickTime)
  await preview.click()
  await preview.waitFor({ state: 'hidden' })
})

it('opens only one preview if the picture is clicked again while the preview is loading', async () => {
  const { laptop, pictures, preview } = await openGoodsWithMouse()
  const previewCode = createSignal()
  await laptop.route(/image-preview-.*js/, async route => {
    await previewCode.released
    await route.continue()
  })
  await pictures.click()
  await laptop.waitForTimeout(doubleClickTime)
  await pictures.click()
  previewCode.release()
  await preview.waitFor()

  // One step back closes the preview, and the next one the page. There is no second preview.
  await laptop.goBack()
  await preview.waitFor({ state: 'hidden' })
  await laptop.goBack()
  await laptop.getByRole('tab', { name: '图片' }).waitFor({ state: 'hidden' })
})

it('selects text by mouse', async () => {
  const { laptop } = await openGoodsWithMouse()
  const title = laptop.locator('h1').last()
  await title.dblclick()
  const selectedText = await laptop.evaluate(() => String(getSelection()))
  expect(selectedText).toMatch(/\S/)
})

it('selects an earlier year of birth by dragging the wheel of the picker with a mouse', async () => {
  const laptop = await openSignedInLaptop()
  await openForMouse(laptop, '/app/pages/member/personal')
  await laptop.getByText('生日').click()
  const selectedYear = async () =>
    Number(await laptop.getByRole('button', { pressed: true }).first().innerText())
  const yearBefore = await selectedYear()
  await drag(laptop.locator('.van-picker-column').first(), { down: 100 })
  await expect.poll(selectedYear).toBeLessThan(yearBefore)
})

it.each([
  {
    page: 'with a heading',
    path: '/addon/shop/pages/goods/detail?goods_id=101',
    scroller: '.page-scroller',
  },
  {
    page: 'with a heading for screen readers',
    path: '/addon/shop/pages/nearby/index?location=120.13,30.275',
    scroller: '.page-scroller',
  },
  {
    page: 'where only a list scrolls',
    path: '/addon/components/city-locate/index?type=live_city',
    scroller: '.overscroll-contain',
  },
])(
  'scrolls by key, and by mouse wheel beside the app, without a first click on the page: $page',
  async ({ path, scroller }) => {
    const laptop = await openLaptop(path)
    await laptop.locator('h1:focus').waitFor()
    const scrollTop = () => laptop.locator(scroller).evaluate(element => element.scrollTop)
    // The page may still be too short to scroll, so repeat the input until its content has loaded.
    async function scrollDownByKey() {
      await laptop.keyboard.press('PageDown')
      return scrollTop()
    }
    await expect.poll(scrollDownByKey).toBeGreaterThan(almostHalfScreen)

    async function scrollUpByWheel() {
      await laptop.mouse.wheel(0, -500)
      return scrollTop()
    }
    await laptop.mouse.move(besideApp.x, besideApp.y)
    await expect.poll(scrollUpByWheel).toBe(0)
  },
)

it('does not scroll the page below a popup, even by mouse wheel beside the app', async () => {
  const laptop = await openLaptop('/')
  // The home tab opens a popup with an announcement by itself.
  const startPopup = laptop.getByRole('dialog')
  await startPopup.waitFor()
  await laptop.mouse.move(besideApp.x, besideApp.y)
  await laptop.mouse.wheel(0, 500)
  const timeToScroll = 300
  await laptop.waitForTimeout(timeToScroll)
  const scrollTop = await laptop.locator('.page-scroller').evaluate(page => page.scrollTop)
  expect(scrollTop).toBe(0)
})

it('scrolls the page by key after a popup was closed, even if a tab of the tab bar has the focus', async () => {
  const laptop = await openLaptop('/')
  await laptop.getByRole('button', { name: '关闭' }).click()
  await laptop.getByRole('navigation').getByRole('button', { name: '首页' }).focus()
  async function scrollDownByKey() {
    await laptop.keyboard.press('PageDown')
    return laptop.locator('.page-scroller').evaluate(page => page.scrollTop)
  }
  await expect.poll(scrollDownByKey).toBeGreaterThan(almostHalfScreen)
})

it('moves by only one short video per notch of the mouse wheel, also beside the app', async () => {
  const laptop = await openLaptop('/addon/sow_community/pages/video/detail')
  const list = laptop.locator('.snap-y')
  await list.locator('video').first().waitFor()
  /** Index of the visible video; not an integer while the list moves. */
  const videoIndex = () => list.evaluate(element => element.scrollTop / element.clientHeight)
  async function expectNextVideo(mouseX: number, index: number) {
    await laptop.mouse.move(mouseX, 300)
    await laptop.mouse.wheel(0, 100)
    await expect.poll(videoIndex).toBeCloseTo(index, 1)
    const timeToMoveOn = 1000
    await laptop.waitForTimeout(timeToMoveOn)
    expect(await videoIndex()).toBeCloseTo(index, 1)
  }
  const middleOfApp = 640
  await expectNextVideo(middleOfApp, 1)
  await expectNextVideo(besideApp.x, 2)
})

it('zooms goods pictures with two fingers, and then pans the whole page with one', async () => {
  const phone = await openPhone('/addon/saas_supply_chain/pages/goods/detail?goods_id=104')
  await waitUntilTappable(phone.getByRole('button', { name: '查看第1张图片' }))
  const devtools = await phone.context().newCDPSession(phone)
  const visibleArea = () =>
    phone.evaluate(() => ({ zoom: visualViewport!.scale, left: visualViewport!.offsetLeft }))
  await devtools.send('Input.synthesizePinchGesture', { x: 180, y: 200, scaleFactor: 2 })
  const zoomedArea = await visibleArea()
  expect(zoomedArea.zoom).toBeGreaterThan(1.5)

  // A finger that moves to the right reveals the content further left.
  await devtools.send('Input.synthesizeScrollGesture', { x: 80, y: 100, xDistance: 60 })
  expect((await visibleArea()).left).toBeLessThan(zoomedArea.left)
})

const heldSideways = { width: 812, height: 375 }

it('scrolls a dialog to its button if the dialog is higher than the screen', async () => {
  const phone = await openSignedIn('/addon/little_demon_pusher/pages/matrix_list/index')
  await tap(phone, '知道了')
  await phone.getByRole('button', { name: '说明' }).tap()
  const button = phone.getByRole('button', { name: '知道了' })
  await waitUntilTappable(button)

  // After the phone was turned, the button is below the screen.
  await phone.setViewportSize(heldSideways)
  const bottomOfButton = () => button.evaluate(element => element.getBoundingClientRect().bottom)
  expect(await bottomOfButton()).toBeGreaterThan(heldSideways.height)

  const finger = await createFinger(phone)
  async function swipeUp() {
    await finger.swipe([300, 250, 150, 50].map(y => ({ x: heldSideways.width / 2, y })))
    return bottomOfButton()
  }
  await expect.poll(swipeUp).toBeLessThan(heldSideways.height)
})

it('scrolls to the typed amount if the keypad would cover it', async () => {
  const phone = await openSignedIn('/addon/cheer/pages/place_order/index?min=100&max=500')
  await phone.setViewportSize(heldSideways)
  await phone.getByRole('button', { name: '5', exact: true }).tap()
  const isAmountVisible = () =>
    phone.getByLabel('金额').evaluate(amount => {
      const { x, y, width, height } = amount.getBoundingClientRect()
      return document.elementFromPoint(x + width / 2, y + height / 2) === amount
    })
  await expect.poll(isAmountVisible).toBe(true)
})
