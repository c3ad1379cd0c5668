import type { Locator, Page } from 'playwright-core'
import { expect, it, vi } from 'vitest'
import { openPhone, openSignedIn } from './phone'

const hasFocus = (control: Locator) => control.evaluate(one => one === document.activeElement)
const seeFocus = (control: Locator) => vi.waitUntil(() => hasFocus(control), 5000)

/**
 * Presses Tab until the control has the focus. The control's name is unique, because controls below
 * a sheet are hidden from screen readers.
 */
async function walkTo(control: Locator) {
  await control.waitFor()
  for (let steps = 0; steps < 40; steps++) {
    await control.page().keyboard.press('Tab')
    if (await hasFocus(control)) return
  }
  throw new Error(`Tab never comes to ${control}`)
}
async function press(phone: Page, name: string | RegExp) {
  await walkTo(phone.getByRole('button', { name, disabled: false }))
  await phone.keyboard.press('Enter')
}
/** Returns the texts of all controls that Tab reaches in one round through the app. */
async function walkAround(phone: Page) {
  const met: string[] = []
  for (let steps = 0; steps < 20; steps++) {
    await phone.keyboard.press('Tab')
    const now = phone.locator(':focus')
    met.push((await now.count()) ? (await now.innerText()).trim() : '')
  }
  return [...new Set(met)]
}

it('completes a purchase by keyboard, and keeps the focus inside an open sheet', async () => {
  const phone = await openSignedIn('/addon/saas_supply_chain/pages/goods/detail?goods_id=108')
  await press(phone, '查看第1张图片')
  await seeFocus(phone.getByRole('dialog', { name: '图片' }))
  await press(phone, '关闭')
  await seeFocus(phone.getByRole('button', { name: '查看第1张图片' }))
  // Screen readers read the price as one element, and skip the arrow after a text.
  await phone.getByLabel(/^￥\d+\.\d\d$/).waitFor()
  await press(phone, /^服务 [一-龥]+$/)
  await seeFocus(phone.getByRole('dialog', { name: '商品服务' }))
  await phone.keyboard.press('Escape')
  await seeFocus(phone.getByRole('button', { name: /^服务/ }))

  await press(phone, '立即购买')
  await seeFocus(phone.getByRole('dialog', { name: '选择规格' }))
  expect(await walkAround(phone)).toEqual(['银色', '藏青', '', '立即购买'])
  await press(phone, '立即购买')
  await press(phone, '提交订单')
  await walkTo(phone.getByRole('radio', { name: '余额支付' }))
  await phone.keyboard.press('Space')
  await press(phone, '确认支付')
  const password = phone.getByPlaceholder('请输入支付密码')
  await seeFocus(password)
  await phone.keyboard.press('Escape')
  await seeFocus(phone.getByRole('button', { name: '确认支付' }))
  await phone.keyboard.press('Enter')
  await seeFocus(password)
  await phone.keyboard.type('123456')
  await phone.keyboard.press('Enter')
  await seeFocus(phone.getByRole('heading', { name: '支付成功' }))
})

it('reaches the controls that a sheet does not cover', async () => {
  const phone = await openSignedIn('/addon/shop/pages/coupon/list')
  await phone.getByRole('button', { name: '立即领取' }).first().waitFor()
  await press(phone, '筛选')
  await seeFocus(phone.getByRole('dialog', { name: '筛选' }))
  expect(await walkAround(phone)).toEqual([
    '全部',
    '通用券',
    '品类券',
    '新人券',
    '',
    '默认排序',
    '最新',
    '价格',
    '筛选',
  ])
})

it('focuses the heading of a new page, the field of a search page, and the tapped control after a return', async () => {
  const phone = await openPhone('/addon/sow_community/pages/index')
  const entry = phone.getByRole('button', { name: '搜索', exact: true }).first()
  await phone.waitForFunction(() => document.documentElement.matches('.by-touch'))
  await entry.tap()
  const field = phone.getByRole('textbox')
  await seeFocus(field)
  await phone.keyboard.type('下午茶')
  await phone.keyboard.press('Escape')
  expect([await hasFocus(field), await field.inputValue()]).toEqual([false, '下午茶'])
  await phone.goBack()
  await seeFocus(entry)
  await phone.goForward()
  await seeFocus(phone.getByRole('heading', { name: '搜索', level: 1 }))
  await phone.goBack()
  await seeFocus(entry)
  const tab = phone.getByRole('button', { name: '我的' })
  await tab.tap()
  await phone.waitForURL('**/member/index')
  await seeFocus(tab)
})

it.each([
  ['/addon/movie/pages/movieHot/index', /^搜索$/],
  ['/addon/sow_community/pages/video/infoVideo', /^搜索$/],
  ['/app/pages/index/diy?name=blocks', /搜一搜 草莓/],
])('focuses the search field that opens from %s', async (path, name) => {
  const phone = await openPhone(path)
  await phone.getByRole('button', { name }).tap()
  await phone.locator('[enterkeyhint=search]:focus').waitFor()
})

it('continues with the page and its tabs after an automatically opened popup, and focuses the tab after each switch', async () => {
  const phone = await openPhone()
  await phone.getByRole('button', { name: '查看更多' }).waitFor()
  await phone.keyboard.press('Escape')
  await seeFocus(phone.locator('[data-page="addon/shop/pages/goods/cart"]'))
  for (const name of ['首页', '我的']) {
    await phone.keyboard.press('Tab')
    expect(await phone.locator(':focus').innerText()).toBe(name)
  }
  // Switch to each tab twice: the second time, it is already mounted.
  for (const name of ['我的', '首页', '我的', '首页']) {
    const tab = phone.getByRole('navigation').getByRole('button', { name, exact: true })
    await tab.tap()
    await seeFocus(phone.locator('[aria-current=page]:visible', { hasText: name }))
  }
})

it('returns the focus to the heading when a dialog that opened later is closed, also the second time', async () => {
  const phone = await openSignedIn('/addon/movie/pages/cinemaSchedule/index?cinemaId=301')
  await phone.route('**/movie/**', route => setTimeout(() => route.continue(), 800))
  const heading = phone.locator('[data-page*=chooseSeat] h1')
  for (const _ of [1, 2]) {
    await phone.getByRole('button', { name: '购票', exact: true }).first().tap()
    await seeFocus(heading)
    await phone.getByRole('dialog', { name: '温馨提示' }).waitFor()
    await phone.keyboard.press('Escape')
    await seeFocus(heading)
    await phone.goBack()
  }
})

it('focuses the name of goods that load late, and the tapped carousel picture after the return', async () => {
  const phone = await openPhone()
  await phone.getByRole('button', { name: '查看更多' }).waitFor()
  await phone.keyboard.press('Escape')
  // Only the carousel's current picture accepts taps. This picture has just appeared, so there is
  // enough time to tap it.
  const picture = phone
    .locator('.van-swipe-item:not([inert])')
    .getByRole('button', { name: '超级品牌2' })
  await picture.tap()
  await seeFocus(phone.getByRole('heading', { name: '超级品牌', level: 1 }))
  await phone.route('**/goods/detail?*', route => setTimeout(() => route.continue(), 1000))
  const goods = phone.getByRole('button', { name: /智能运动手表/ })
  await goods.tap()
  await seeFocus(phone.getByRole('heading', { name: /智能运动手表/, level: 1 }))
  await phone.goBack()
  await seeFocus(goods)
  await phone.goBack()
  await seeFocus(picture)
})
