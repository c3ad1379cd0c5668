import { expect, it, onTestFinished, vi } from 'vitest'
import { bills } from '../sandbox/live'
import { personsOf, savePerson } from '../sandbox/state/persons'
import {
  goBack,
  setSessionItem,
  loseResponseOnce,
  createdOrders,
  waitForPage,
  openApp,
  payFromBalance,
  refuseOnce,
  see,
  waitUntilGone,
  requestSmsCode,
  signInByHand,
  tap,
  type,
  returnToApp,
  delayRequest,
} from './app'

const home = '/addon/live/pages/live/index'
const byProvince = '/addon/cps/pages/living_payment/living_payment/index'
const topUp = '/addon/phone_credit/pages/phone_credit/index'

it('binds an electricity account in the selected city, and pays the amount that the member enters', async () => {
  localStorage['app:live_city'] = '"宁波"'
  await openApp(home)
  await see('燃气费')
  await tap(await vi.waitUntil(() => document.querySelector('.grid button')))
  await tap('宁波供电公司')
  await tap('查询并缴费')
  await see('请绑定缴费户号')
  await tap('请输入缴费户号')
  await type('请输入缴费户号', '0012345678')
  await type('请输入手机号', '13800138000')
  await requestSmsCode()
  await type('请输入验证码', '1234')
  loseResponseOnce('bind_member')
  await tap('确认缴费编号')
  await waitForPage('/addon/live/pages/access_account/index')
  await see('0012345678')
  await tap('查询并缴费')
  await see('电费账单')
  await tap('立即支付')
  await see('请输入正确金额')
  await tap('100元')
  await type('点击输入缴费金额', '66.6')
  await tap('立即支付')
  // The bill is reloaded on the way back, but the entered amount stays.
  await see('余额支付')
  await goBack()
  await tap('立即支付')
  await payFromBalance()
  await waitForPage('/addon/cps/pages/living_payment/order/index')
  await see('0012345678户号电费充值')
  expect(createdOrders().map(({ order_money }) => order_money)).toEqual(['66.60'])
})

it("offers the companies of the phone's city once its position is known, and those of another city until then", async () => {
  const getCurrentPosition = vi.fn<(found: (position: object) => void) => void>()
  Object.defineProperty(navigator, 'geolocation', {
    value: { getCurrentPosition },
    configurable: true,
  })
  onTestFinished(
    () =>
      void Object.defineProperty(navigator, 'geolocation', {
        value: undefined,
        configurable: true,
      }),
  )
  const openUnits = async () =>
    tap(await vi.waitUntil(() => document.querySelector('.grid button')))
  await openApp(home)
  await openUnits()
  await see('杭州供电公司')
  await goBack()
  await openUnits()
  await see('选择缴费单位')
  getCurrentPosition.mock.lastCall![0]({ coords: { longitude: 121.475, latitude: 31.232 } })
  await see('上海供电公司')
  await goBack()
  await see('上海')
})

it('continues with an account number that is already bound, and keeps the number if the company is selected again after the bill', async () => {
  setSessionItem('live_type', 'ELECTRIC')
  await openApp('/addon/live/pages/unit/index?type=ELECTRIC')
  await tap('杭州供电公司')
  await tap('请输入缴费户号')
  await type('请输入缴费户号', bills.accounts[0].cons_no)
  await type('请输入手机号', '13800138000')
  await requestSmsCode()
  await type('请输入验证码', '1234')
  refuseOnce('bind_member', '登录已失效', 401)
  await tap('确认缴费编号')
  await see('下一步')
  await signInByHand()
  await waitForPage('/addon/live/pages/cons_no/index')
  await tap('确认缴费编号')
  await tap('查询并缴费')
  await see('电费账单')
  await goBack()
  await tap('杭州供电公司')
  await see('选择缴费单位')
  await tap('杭州供电公司')
  await see(bills.accounts[0].cons_no)
})

it('leads from a payment page without a bill to the accounts', async () => {
  await openApp('/addon/live/pages/placeOrder/index')
  await tap('去查询')
  await waitForPage(home)
})

it('does not mistake an unconfirmed order of one account for that of another', async () => {
  bills.accounts.push({ ...bills.accounts[0], id: 4, cons_no: '3307654321' })
  await openApp(home)
  await tap('3301234567')
  await tap('50元')
  loseResponseOnce('order_create')
  loseResponseOnce('order_list', 'GET', () => createdOrders().length > 0)
  await tap('立即支付')
  await tap('知道了')
  await goBack()
  await tap('3307654321')
  await tap('50元')
  await tap('立即支付')
  await tap('仍要提交')
  await see('余额支付')
  expect(createdOrders().map(({ more }) => more.bind_id)).toEqual([4, 1])
})

it('reopens the unpaid order of a bill that is requested again, but no order of another account', async () => {
  const [account] = bills.accounts
  const payFifty = async (number: string) => {
    await openApp(home)
    await tap(number)
    await tap('50元')
    await tap('立即支付')
    await see('余额支付')
  }
  const accountsPaid = () => createdOrders().map(({ more }) => more.bind_id)
  for (const _ of '12') await payFifty(account.cons_no)
  expect(accountsPaid()).toEqual([1])
  // Both create a new order: another account number at the same company, and the same account
  // number at another company.
  bills.accounts.push({ ...account, id: 4, cons_no: '3307654321' })
  await payFifty('3307654321')
  bills.accounts.push({ ...account, id: 5, weg_type: 'WATER', inst_id: 'WATER-330100' })
  await payFifty(account.cons_no)
  await payFromBalance()
  await waitForPage('/addon/cps/pages/living_payment/order/index')
  await payFifty(account.cons_no)
  expect(accountsPaid()).toEqual([5, 5, 4, 1])
})

it('titles the bill of a bound account with its own type, and first asks for a missing company', async () => {
  setSessionItem('live_type', 'ELECTRIC')
  await openApp(home)
  await tap('6600778899')
  await tap('杭州燃气集团')
  await see('绑定成功')
  await waitForPage(home)
  await tap('0088123456')
  for (const text of ['水费账单', '￥88.50', '用水地址', '当前金额不可修改']) await see(text)
  // Part of the bill is paid on another phone.
  bills.accounts[1].owed = 3000
  await tap('立即支付')
  await see('账单已变化')
  await see('￥30.00')
  await tap('立即支付')
  await payFromBalance()
  await waitForPage('/addon/cps/pages/living_payment/order/index')
  // A paid bill cannot be paid again.
  await goBack()
  await goBack()
  await waitUntilGone('￥30.00')
  await tap('立即支付')
  await see('请输入正确金额')
})

it.each([
  [
    'at the company of the account found, not the displayed one',
    async () => tap(await vi.waitUntil(() => document.querySelectorAll('[role=radio]')[1])),
    '杭州水务集团',
  ],
  [
    'at the company that the member selected',
    async () => {
      await tap('杭州供电公司')
      await tap('宁波供电公司')
    },
    '宁波供电公司',
  ],
  [
    "at the account's own company, whatever province is selected",
    async () => {
      await tap((await see('电费账单')).nextElementSibling!)
      await see('选择省份')
      await tap('上海市')
      await see('上海市缴费单位')
    },
    '杭州供电公司',
  ],
])('looks up a bill by province %s', async (_, choose, unit) => {
  bills.accounts[1].cons_no = bills.accounts[0].cons_no
  localStorage['app:live_province'] = '"浙江"'
  await openApp(byProvince)
  await see('杭州供电公司')
  await choose()
  await tap('下一步')
  await tap('确定')
  await waitForPage('/addon/cps/pages/living_payment/placeOrder/index')
  await see(unit)
})

it('binds an account by province after the sign-in, and opens the bill of the new account, not of the first one', async () => {
  bills.accounts.splice(1)
  localStorage['app:live_province'] = '"浙江"'
  await openApp(byProvince, { signedIn: false })
  await tap('去登录')
  await signInByHand()
  await tap('燃气费')
  await see('暂未开通，敬请期待')
  await tap('水费')
  await type('缴费户号', '0099887766')
  await waitUntilGone('杭州供电公司')
  await tap('下一步')
  await see('请选择缴费单位')
  await tap('请输入缴费单位')
  await tap('宁波水务集团')
  await tap('下一步')
  await tap('确定')
  await see('手机号13800138000')
  await tap('确认绑定')
  for (const text of ['￥56.30', '宁波水务集团']) await see(text)
})

it('shows no bound number under the type of another account (by province)', async () => {
  const shownNumber = () =>
    document.querySelector<HTMLInputElement>('[placeholder=请输入缴费户号]')?.value
  const [{ cons_no: first }, water, gas] = bills.accounts
  // The first account has an unsupported type (gas), which must not be preselected.
  bills.accounts.splice(0, 3, gas, bills.accounts[0], water)
  await openApp(byProvince)
  await see('电费账单')
  expect(shownNumber()).toBe(first)
  await tap('水费')
  expect(shownNumber()).toBe(water.cons_no)
  await tap('电费')
  await tap('6600778899')
  await see('暂未开通，敬请期待')
  expect(shownNumber()).toBe(first)
  await tap('0088123456')
  await tap('下一步')
  await tap('确定')
  for (const text of ['￥88.50', '水费账单']) await see(text)
  history.back()
  await see('电费账单')
  expect(shownNumber()).toBe(first)
  // An account of an unsupported type must not appear under electricity either.
  bills.accounts.splice(0, 3, gas)
  await openApp(byProvince)
  await see('杭州供电公司')
  expect(shownNumber()).toBe('')
})

it('keeps a number that was entered before the bill types have loaded (by province)', async () => {
  bills.accounts.splice(0, 2)
  const answerNow = delayRequest('weg_map')
  await openApp(byProvince)
  await type('缴费户号', '0099887766')
  answerNow()
  await see('杭州供电公司')
  await tap('下一步')
  await see('是否为户号 0099887766 缴费')
  await tap('取消')
  // The selected electricity company must not stay selected for water bills.
  await tap('水费')
  await waitUntilGone('杭州供电公司')
})

it('tops up a phone number once, and never shows the carrier of another number', async () => {
  const release = delayRequest('13900001111')
  await openApp(topUp)
  await type('请输入充值的手机号码', '13900001111')
  await tap('100元')
  await type('请输入充值的手机号码', '18600001111')
  await see('中国联通')
  // The member returns from another app, where the number was copied.
  returnToApp()
  release()
  await type('请输入充值的手机号码', '186')
  await waitUntilGone('中国联通')
  await type('请输入充值的手机号码', '18600001111')
  await see('中国联通')
  loseResponseOnce('order_create')
  await tap('确认充值')
  await waitUntilGone('中国移动')
  await tap('确认支付')
  // The unconfirmed order is found, and opens again from the form.
  await see('余额支付')
  await goBack()
  await tap('确认充值')
  await tap('确认支付')
  await payFromBalance()
  await see('18600001111话费快充')
  expect(createdOrders().map(({ order_money }) => order_money)).toEqual(['99.00'])
})

it('tops up the bound number without a confirmation dialog, also after an outage', async () => {
  const member = { member_id: 1001 }
  savePerson(member, { id: '', channel_id: 20, name: '', id_card: '', phone: '18900002222' })
  for (const path of ['money_map', 'cps/member/list']) loseResponseOnce(path, 'GET')
  await openApp(topUp)
  await see('加载失败，点击重试')
  const release = delayRequest('cps/member/list')
  await tap('加载失败，点击重试')
  await see('充值号码')
  // The field is disabled until the bound number has loaded, which would replace the input.
  expect(document.querySelector<HTMLInputElement>('input[type=tel]')!.disabled).toBe(true)
  release()
  await see('中国电信')
  await tap('确认充值')
  await payFromBalance()
  await waitForPage('/addon/phone_credit/pages/order/index')
  await see('18900002222话费快充')
  expect(personsOf(member, 20)).toHaveLength(1)
})
