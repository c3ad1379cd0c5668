import { expect, it } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { payments } from '../sandbox/state/payment'
import {
  currentPage,
  loseResponseOnce,
  waitForPage,
  openApp,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  sleep,
} from './app'

const bindPage = '/addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index'
const listPage = '/addon/merchant/pages/yinhangka/yinhangka_list/yinhangka_list'
const cardNumber = '6225880012345678'

async function requestCode() {
  await tap('发送验证码')
  await see('60秒')
  await type('请输入验证码', '1234')
}
async function fillCard() {
  await tap('是')
  await tap('银行卡类型')
  // Do not choose 平安银行, which only supports credit cards.
  await see('平安银行')
  await tap('招商银行')
  await type('请输入卡号', cardNumber)
  await type('请输入姓名', '岚小栖')
  await type('请输入身份证号', '110101199003070017')
  await type('请输入手机号', '13800138000')
}

it.each(['银胜', '汇聚', '汇付', '快付'])(
  'binds a card through %s once its form is complete, and does not store its number on the phone',
  async firm => {
    await openApp(bindPage)
    await tap(firm)
    await tap('发送验证码')
    await see('请选择银行卡类型')
    await fillCard()
    await tap('确认绑定')
    await see('请输入验证码')
    await requestCode()
    await tap('确认绑定')
    await waitForPage(`${listPage}?corporation_name=${firm}`)
    await see('6225 **** **** 5678')
    expect(currentPage()).not.toContain(cardNumber)
    expect(JSON.stringify(localStorage)).not.toContain(cardNumber)
  },
)

it('binds a card by its number alone, and does not offer to unbind it', async () => {
  await openApp(bindPage)
  await tap('万事达')
  await type('请输入卡号', cardNumber)
  await tap('确认绑定')
  await see('6225 **** **** 5678')
  await waitUntilGone('解绑')
})

it('binds a card during a payment, keeps the selected payment method meanwhile, pays with the card and unbinds it', async () => {
  const checkstand = `/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6001)}&channel=cps&mold=freshFlower`
  const selectedMethod = () => document.querySelector('[role=radio][aria-checked=true]')
  /** Goes back to the checkstand, whose payment methods load only at the second attempt. */
  async function returnToCheckstand({ pagesBack }: { pagesBack: number }) {
    loseResponseOnce('getPayType')
    history.go(-pagesBack)
    await waitForPage(checkstand)
    await tap('点击重试')
    await see('余额支付')
  }

  // Without stored value, the last payment method is an unbound 沐禾卡, which can only be combined
  // with another method.
  payments.storedValue = {}
  await openApp(checkstand)
  await tap('支付宝')
  await tap('去绑定')
  await waitForPage(bindPage)
  await returnToCheckstand({ pagesBack: 1 })
  expect(selectedMethod()?.textContent).toContain('支付宝')

  await tap('去绑定')
  await tap('万事达')
  await type('请输入卡号', cardNumber)
  await tap('确认绑定')
  await waitForPage(listPage)
  await returnToCheckstand({ pagesBack: 2 })
  expect(selectedMethod()?.textContent).toContain('支付宝')

  // A bound bank card is selected on the way back, but only once: later, the member's choice counts.
  await tap('去绑定')
  await waitForPage(bindPage)
  await tap('汇付')
  await fillCard()
  await requestCode()
  await tap('确认绑定')
  await waitForPage(listPage)
  await returnToCheckstand({ pagesBack: 2 })
  const boundCard = selectedMethod()!
  expect(boundCard.textContent).toContain('银行卡快捷支付')
  await waitUntilGone('去绑定')
  await tap('余额支付')
  returnToApp()
  await sleep(50)
  expect(selectedMethod()?.textContent).toContain('余额支付')

  await tap(boundCard)
  await tap('确认支付')
  await type('请输入验证码', '1234')
  await tap('确认')
  await waitForPage('/addon/cps/pages/order/index')

  await openApp(`${listPage}?corporation_key=huifu`)
  await tap('解绑')
  await see('确定要解除卡号为6225 **** **** 5678的绑定吗')
  await tap('确定')
  await see('暂无数据')
})

it('keeps one default card for each payment company, and lists the cards of one company only', async () => {
  // 银胜 has the cards 1 (default) and 2, 汇聚 has card 3.
  const defaultCards = () => payments.cards.filter(card => card.is_default).map(({ id }) => id)
  expect(defaultCards()).toEqual([1, 3])
  await openApp(`${listPage}?corporation_key=yinsheng`)
  await tap('**** 1024')
  await see('切换绑定成功')
  expect(defaultCards()).toEqual([2, 3])
  await tap('汇聚')
  await see('**** 7319')
  await waitUntilGone('**** 1024')
})
