import type { Locator, Page } from 'playwright-core'
import { expect, it, vi } from 'vitest'
import { openPhone, openSignedIn } from './phone'

const hasFocus = (control: Locator) =>
  control.evaluate(element => element === document.activeElement)
const waitForFocus = (control: Locator) => vi.waitUntil(() => hasFocus(control), 20000)

async function tabTo(control: Locator) {
  await control.waitFor()
  for (let steps = 0; steps < 40; steps++) {
    await control.page().keyboard.press('Tab')
    if (await hasFocus(control)) return
  }
  throw new Error(`Tab does not reach ${control}`)
}
/**
 * Moves the focus to a button with Tab, and presses it with Enter. Ignores buttons of the same name
 * below a sheet, because these are hidden from screen readers.
 */
async function pressButton(phone: Page, name: string | RegExp) {
  await tabTo(phone.getByRole('button', { name, disabled: false }))
  await phone.keyboard.press('Enter')
}
/** Returns the names of all controls that Tab reaches in one round through the app. */
async function controlsReachedByTab(phone: Page) {
  const names = new Set<string>()
  for (let steps = 0; steps < 20; steps++) {
    await phone.keyboard.press('Tab')
    const name = await phone.evaluate(() => {
      const focused = document.activeElement as HTMLElement
      // After the last control, Tab leaves the page, and focuses the browser's own controls.
      if (focused === document.body) return undefined
      return focused.ariaLabel ?? focused.innerText.trim()
    })
    if (name !== undefined) names.add(name)
  }
  return [...names]
}
/** Closes the popup that the home tab opens automatically. */
async function closeStartPopup(phone: Page) {
  await phone.getByRole('button', { name: '查看更多' }).waitFor()
  await phone.keyboard.press('Escape')
}

it('moves the focus into a preview or a sheet, and returns it to the button that has opened it', async () => {
  const phone = await openSignedIn('/addon/saas_supply_chain/pages/goods/detail?goods_id=108')
  await pressButton(phone, '查看第1张图片')
  await waitForFocus(phone.getByRole('dialog', { name: '图片' }))
  await pressButton(phone, '关闭')
  await waitForFocus(phone.getByRole('button', { name: '查看第1张图片' }))

  await pressButton(phone, /^服务/)
  await waitForFocus(phone.getByRole('dialog', { name: '商品服务' }))
  await phone.keyboard.press('Escape')
  await waitForFocus(phone.getByRole('button', { name: /^服务/ }))
})

it('presents a price to screen readers as one element', async () => {
  const phone = await openPhone('/addon/saas_supply_chain/pages/goods/detail?goods_id=108')
  await phone.getByLabel(/^￥\d+\.\d\d$/).waitFor()
})

it('hides the arrow at the end of a row from screen readers', async () => {
  const phone = await openPhone('/addon/saas_supply_chain/pages/goods/detail?goods_id=108')
  const onlyChineseText = /^服务 [一-龥]+$/
  await phone.getByRole('button', { name: onlyChineseText }).waitFor()
})

/** Opens a goods page, and the sheet that selects a variant. */
async function openVariants() {
  const phone = await openSignedIn('/addon/saas_supply_chain/pages/goods/detail?goods_id=108')
  await pressButton(phone, '立即购买')
  await waitForFocus(phone.getByRole('dialog', { name: '选择规格' }))
  return phone
}

it('keeps the focus inside an open sheet', async () => {
  const phone = await openVariants()
  const variants = ['银色', '藏青']
  const quantity = ['减少', '数量', '增加']
  expect(await controlsReachedByTab(phone)).toEqual([...variants, ...quantity, '立即购买', '关闭'])
})

it('completes a purchase by keyboard', async () => {
  const phone = await openVariants()
  await pressButton(phone, '立即购买')
  await pressButton(phone, '提交订单')

  await tabTo(phone.getByRole('radio', { name: '余额支付' }))
  await phone.keyboard.press('Space')
  await pressButton(phone, '确认支付')
  const password = phone.getByPlaceholder('请输入支付密码')
  await waitForFocus(password)

  // Escape closes only the password dialog, not the payment sheet below it.
  await phone.keyboard.press('Escape')
  await waitForFocus(phone.getByRole('button', { name: '确认支付' }))
  await phone.keyboard.press('Enter')
  await waitForFocus(password)
  await phone.keyboard.type('123456')
  await phone.keyboard.press('Enter')
  await waitForFocus(phone.getByRole('heading', { name: '支付成功' }))
})

it('reaches with Tab only the options of a sheet, and the controls that it does not cover', async () => {
  const phone = await openSignedIn('/addon/shop/pages/coupon/list')
  await phone.getByRole('button', { name: '立即领取' }).first().waitFor()
  await pressButton(phone, '筛选')
  await waitForFocus(phone.getByRole('dialog', { name: '筛选' }))
  const sheetOptions = ['全部', '通用券', '品类券', '新人券']
  const controlsAboveSheet = ['返回', '默认排序', '最新', '价格', '筛选']
  expect(await controlsReachedByTab(phone)).toEqual([...sheetOptions, ...controlsAboveSheet])
})

/** Waits until the code that moves the focus has loaded, which sets the class `by-touch`. */
const waitForFocusCode = (phone: Page) =>
  phone.waitForFunction(() => document.documentElement.matches('.by-touch'))
/** Opens the search of the community with a tap on its button. */
async function openSearch() {
  const phone = await openPhone('/addon/sow_community/pages/index')
  const searchButton = phone.getByRole('button', { name: '搜索', exact: true }).first()
  await waitForFocusCode(phone)
  await searchButton.tap()
  const searchField = phone.getByRole('textbox')
  await waitForFocus(searchField)
  return { phone, searchButton, searchField }
}

it('leaves a search field with Escape, and keeps its text', async () => {
  const { phone, searchField } = await openSearch()
  await phone.keyboard.type('下午茶')
  await phone.keyboard.press('Escape')
  expect(await hasFocus(searchField)).toBe(false)
  expect(await searchField.inputValue()).toBe('下午茶')
})

it('focuses the heading of a page that the forward key opens, and after each return the tapped button', async () => {
  const { phone, searchButton } = await openSearch()
  await phone.goBack()
  await waitForFocus(searchButton)
  await phone.goForward()
  await waitForFocus(phone.getByRole('heading', { name: '搜索', level: 1 }))
  await phone.goBack()
  await waitForFocus(searchButton)
})

it('keeps the focus on a tapped tab of the tab bar', async () => {
  const phone = await openPhone('/addon/sow_community/pages/index')
  await waitForFocusCode(phone)
  const memberTab = phone.getByRole('button', { name: '我的' })
  await memberTab.tap()
  await phone.waitForURL('**/member/index')
  await waitForFocus(memberTab)
})

it.each([
  { page: 'films', path: '/addon/movie/pages/movieHot/index', searchButton: /^搜索$/ },
  {
    page: 'short videos',
    path: '/addon/sow_community/pages/video/infoVideo',
    searchButton: /^搜索$/,
  },
  {
    page: 'a custom page',
    path: '/app/pages/index/diy?name=blocks',
    searchButton: /搜一搜 草莓/,
  },
])('focuses the search field when the search opens: $page', async ({ path, searchButton }) => {
  const phone = await openPhone(path)
  await phone.getByRole('button', { name: searchButton }).tap()
  await phone.locator('[enterkeyhint=search]:focus').waitFor()
})

it('focuses the heading when the start popup closes, so that Tab leads to the tabs', async () => {
  const phone = await openPhone()
  await closeStartPopup(phone)
  await waitForFocus(phone.getByRole('heading', { name: '首页', level: 1 }))
  await phone.keyboard.press('Tab')
  expect(await phone.locator(':focus').innerText()).toBe('首页')
  await phone.keyboard.press('Tab')
  expect(await phone.locator(':focus').innerText()).toBe('我的')
})

it('focuses the selected tab of the tab bar after each switch', async () => {
  const phone = await openPhone()
  await closeStartPopup(phone)
  // Switch to each tab twice: the second time, it is already mounted.
  for (const name of ['我的', '首页', '我的', '首页']) {
    const tab = phone.getByRole('navigation').getByRole('button', { name, exact: true })
    await tab.tap()
    await waitForFocus(phone.locator('[aria-current=page]:visible', { hasText: name }))
  }
})

it('focuses the heading again when a dialog closes that opened after the page, also on the second visit', async () => {
  const phone = await openSignedIn('/addon/movie/pages/cinemaSchedule/index?cinemaId=301')
  // Delay the responses, so that the dialog opens after the heading has received the focus.
  await phone.route('**/movie/**', route => setTimeout(() => route.continue(), 800))
  const heading = phone.locator('[data-page*=chooseSeat] h1')
  for (const _visit of ['first', 'second']) {
    await phone.getByRole('button', { name: '购票', exact: true }).first().tap()
    await waitForFocus(heading)
    await phone.getByRole('dialog', { name: '温馨提示' }).waitFor()
    await phone.keyboard.press('Escape')
    await waitForFocus(heading)
    await phone.goBack()
  }
})

it('focuses the tapped carousel picture after the return, without pausing the carousel', async () => {
  const phone = await openPhone()
  await closeStartPopup(phone)
  const findVisiblePicture = (name: string) =>
    phone.locator('.van-swipe-item:not([inert])').getByRole('button', { name })
  // Tap the second picture as soon as it appears: the first one could move away before the tap.
  const carouselPicture = findVisiblePicture('超级品牌2')
  await carouselPicture.tap()
  await waitForFocus(phone.getByRole('heading', { name: '超级品牌', level: 1 }))
  // After a key press, browsers treat every focus as one by keyboard, which pauses the carousel.
  // The carousel must continue nevertheless, because the member has tapped the picture.
  await phone.keyboard.press('a')
  await phone.goBack()
  await waitForFocus(carouselPicture)
  await findVisiblePicture('超级品牌3').waitFor()
})

it('focuses the name of goods that load slowly, and the tapped goods after the return', async () => {
  const phone = await openPhone('/addon/shop/pages/goods/list')
  await waitForFocusCode(phone)
  const loadingTime = 1000
  await phone.route('**/goods/detail?*', route => setTimeout(() => route.continue(), loadingTime))
  const goods = phone.getByRole('button', { name: /智能运动手表/ })
  await goods.tap()
  await waitForFocus(phone.getByRole('heading', { name: /智能运动手表/, level: 1 }))
  await phone.goBack()
  await waitForFocus(goods)
})
