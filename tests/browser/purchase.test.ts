import type { Page } from 'playwright-core'
import { it } from 'vitest'
import { appUrl, closeStartPopup, fill, newPhone, openSignedIn, see, tap } from './phone'

/** Makes the browser deny access to its storage, as if the member had switched off cookies. */
const denyStorage = (phone: Page) =>
  phone.addInitScript(() => {
    function get() {
      throw new DOMException('Access is denied for this document.', 'SecurityError')
    }
    for (const name of ['localStorage', 'sessionStorage'])
      Object.defineProperty(window, name, { get, configurable: true })
  })

async function signIn(phone: Page) {
  await tap(phone, '我的')
  await tap(phone, '登录/注册')
  await fill(phone, '请输入手机号', '13800138000')
  await tap(phone, '我已阅读并同意')
  await tap(phone, '下一步')

  // The member can correct a wrong password.
  await fill(phone, '请输入密码', '000000')
  await tap(phone, '立即登录')
  await see(phone, '账号或密码错误')
  await fill(phone, '请输入密码', '123456')
  await tap(phone, '立即登录')
  await see(phone, '我的订单')
}

/** Orders goods from the home tab, and stops at the payment sheet. */
async function orderGoods(phone: Page, goods: string) {
  await tap(phone, '首页')
  await tap(phone, goods)
  await tap(phone, '立即购买')
  await phone.locator('.van-popup').getByText('立即购买').tap()
  await phone.getByRole('button', { name: '提交订单', disabled: false }).tap()
  await see(phone, '确认付款')
}

/** Expects a successful payment, and opens the paid order from the list. */
async function expectPaidOrder(phone: Page, goods: string) {
  await see(phone, '支付成功')
  await tap(phone, /^完成$/)
  const newestOrder = phone.locator('article:visible').filter({ hasText: goods }).first()
  await newestOrder.getByText(goods).tap()
  await phone.waitForURL('**/payment/detail?order_id=*')
  await see(phone, '待发货')
  await see(phone, goods)
}

it.each([{ storage: 'available' }, { storage: 'denied' }])(
  'lets a visitor sign in, order goods and pay with the payment password: storage $storage',
  async ({ storage }) => {
    const phone = await newPhone()
    if (storage === 'denied') await denyStorage(phone)
    await phone.goto(appUrl)
    await closeStartPopup(phone)
    await signIn(phone)
    await orderGoods(phone, '山泉纯牛奶')
    await tap(phone, '余额支付')
    await tap(phone, '确认支付')

    // The member can correct a wrong payment password: the emptied field has the focus.
    await fill(phone, '请输入支付密码', '111111')
    await tap(phone, /^确认$/)
    await see(phone, '支付密码错误')
    await phone.locator('input:focus').waitFor()
    await phone.keyboard.type('123456')
    await tap(phone, /^确认$/)
    await expectPaidOrder(phone, '山泉纯牛奶')
  },
)

it('pays an order by bank card with an SMS code', async () => {
  const phone = await openSignedIn('/')
  await closeStartPopup(phone)
  await orderGoods(phone, '无线降噪头戴耳机')
  await tap(phone, '银行卡快捷支付二')
  await tap(phone, '确认支付')
  await fill(phone, '请输入验证码', '1234')
  await tap(phone, /^确认$/)
  await expectPaidOrder(phone, '无线降噪头戴耳机')
})

it('goes back from the payment to the unpaid order, and then to the goods, but not to the checkout', async () => {
  const phone = await openSignedIn('/')
  await closeStartPopup(phone)
  await orderGoods(phone, '无线降噪头戴耳机')
  await phone.goBack()
  await phone.waitForURL('**/payment/detail?order_id=*')
  await phone.goBack()
  await phone.waitForURL('**/goods/detail?*')
})
