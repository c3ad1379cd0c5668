import { expect, it, vi } from 'vitest'
import { formRecords } from '../sandbox/app/diy'
import { withdrawals } from '../sandbox/app/money'
import { addresses } from '../sandbox/state/addresses'
import { ai } from '../sandbox/state/ai'
import { comments } from '../sandbox/state/comments'
import { community } from '../sandbox/state/community'
import { signIn } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import { payments } from '../sandbox/state/payment'
import { endpoints } from '@/config/endpoints'
import {
  answerRequests,
  delayResponse,
  goBack,
  navigateTo,
  setSessionItem,
  setLocalItem,
  loseResponseOnce,
  waitForPage,
  openApp,
  recordRequests,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  demoMember,
  goOffline,
} from './app'

it('finds a withdrawal that got no response, and opens it', async () => {
  const { length: withdrawalsBefore } = withdrawals.cashOuts
  await openApp('/app/pages/member/apply_cash_out')
  await type('请输入提现金额', '100')
  loseResponseOnce(endpoints.cashOuts)
  await tap('立即提现')
  await waitForPage('/app/pages/member/cash_out_detail')
  expect(withdrawals.cashOuts).toHaveLength(withdrawalsBefore + 1)
})

it('informs members about their withdrawal even if they leave before its response, so that they do not repeat it', async () => {
  await openApp('/app/pages/member/apply_cash_out')
  const requests = recordRequests(endpoints.cashOuts)
  await type('请输入提现金额', '100')
  const releaseResponse = delayResponse(endpoints.cashOuts)
  await tap('立即提现')
  await vi.waitUntil(() => requests.length)
  await goBack()
  releaseResponse()
  await see('您刚才的提现申请已提交')
  await tap('去查看')
  await waitForPage('/app/pages/member/cash_out_detail')
})

/** Sends a withdrawal. Its response is lost, and also that of the lookup that follows. */
async function sendUnconfirmedWithdrawal(amount: string) {
  await openApp('/app/pages/member/apply_cash_out')
  await see('立即提现')
  for (const method of ['POST', 'GET']) loseResponseOnce(endpoints.cashOuts, method)
  await withdraw(amount)
  await see('结果尚未确认')
  await tap('知道了')
}
async function withdraw(amount: string) {
  await type('请输入提现金额', amount)
  await tap('立即提现')
}

it('finds an unconfirmed withdrawal when the member repeats it, instead of sending it again', async () => {
  const { length: withdrawalsBefore } = withdrawals.cashOuts
  await sendUnconfirmedWithdrawal('10')
  await withdraw('10')
  await waitForPage('/app/pages/member/cash_out_detail')
  expect(withdrawals.cashOuts).toHaveLength(withdrawalsBefore + 1)
})

it('asks before another amount is withdrawn while a withdrawal is unconfirmed', async () => {
  const { length: withdrawalsBefore } = withdrawals.cashOuts
  await sendUnconfirmedWithdrawal('10')
  await withdraw('20')
  await see('仍要提交')
  await tap('取消')
  await waitUntilGone('仍要提交')
  expect(withdrawals.cashOuts).toHaveLength(withdrawalsBefore + 1)
})

it('does not mistake a withdrawal to another account for one that got no response', async () => {
  const form = '/app/pages/member/apply_cash_out'
  const alipayAccount = '13800138000'
  await openApp(form)
  await see('立即提现')

  // The first withdrawal does not reach the server.
  const reconnect = answerRequests(endpoints.cashOuts, () => Promise.reject(new TypeError()))
  await withdraw('10')
  await tap('知道了')
  reconnect()

  // The second withdrawal has the same amount, but goes to another account.
  await tap(alipayAccount)
  await tap('立即提现')
  await tap('仍要提交')
  await waitForPage('/app/pages/member/cash_out_detail')

  // The first withdrawal is still unconfirmed, so repeating it requires a confirmation.
  await navigateTo(form)
  await withdraw('10')
  await see('仍要提交')
})

it('pays a merchant again only after a confirmation if the first payment got no response', async () => {
  const balanceBefore = Number(demoMember().balance)
  const paidAmount = () => balanceBefore - Number(demoMember().balance)
  /** Restarts the app on the page that pays this amount. */
  async function openPayment(money: string) {
    await openApp(
      `/addon/merchant/pages/zhifudingdan/zhifudingdan?money=${money}&merchantMemberId=30101`,
    )
    await see('余额支付')
  }
  setLocalItem('access_token', signIn(demoMember()))
  await openPayment('25')
  loseResponseOnce('create-order')
  await tap('确认支付')
  const questionAboutMerchant = '确定向'
  await see(questionAboutMerchant)
  await tap('确认支付')
  await see('请先向商家确认是否到账')
  // The payment may have succeeded, so the app must not call it failed.
  await waitUntilGone('请求失败')

  // After a restart, the app still knows about the unconfirmed payment of "25", even if the link
  // now says "25.00".
  await openPayment('25.00')
  await tap('确认支付')
  await tap('取消')
  await waitUntilGone('支付中')
  expect(paidAmount()).toBe(25)

  await tap('确认支付')
  await tap('仍要提交')
  await waitForPage('/addon/merchant/pages/result/result')
  expect(paidAmount()).toBe(25 + 25)
})

it('offers the list of works after a picture request without a response, but not after a refused one', async () => {
  const { length: picturesBefore } = ai.pictures
  await openApp('/addon/ai_image/pages/picture/index?isShow=0&model_id=10&key=zv_txxg')
  await type('雨后的江南小镇', '橘猫看雨')
  refuseOnce(endpoints.imageJobs, '点数不足')
  await tap('点击生成')
  await see('点数不足')
  await waitUntilGone('去查看')

  loseResponseOnce(endpoints.imageJobs)
  await tap('点击生成')
  await tap('去查看')
  await waitForPage('/addon/zv_sora/pages/works/index')
  expect(ai.pictures).toHaveLength(picturesBefore + 1)
})

it('finds a new address that got no response, and passes it to the checkout', async () => {
  const { length: addressesBefore } = addresses.list
  const checkoutPage = '/addon/shop/pages/order/payment'
  // Store what the checkout stores before it opens the address page: the goods, and its own path.
  setSessionItem('orderCreateData', { sku_data: [{ sku_id: 1030, num: 1 }] })
  setSessionItem('selectAddressCallback', { back: checkoutPage, delivery: 'express' })
  await openApp('/app/pages/member/address_edit?source=shop_order_payment')
  await type('请输入收货人姓名', '王小明')
  await type('请输入手机号码', '13700137000')
  await tap(document.querySelector('[placeholder=请选择地区]')!)
  for (const region of ['浙江省', '杭州市', '上城区']) await tap(region)
  await type('请填写详细地址', '解放路 8 号')
  loseResponseOnce('member/address')
  await tap('保存')
  await waitForPage(checkoutPage)
  await see('王小明')
  expect(addresses.list).toHaveLength(addressesBefore + 1)
})

it('finds a new payout account that got no response, and reports it as saved', async () => {
  const { length: accountsBefore } = withdrawals.payoutAccounts
  await openApp('/app/pages/member/account_edit?type=bank')
  await type('姓名', '王小明')
  await type('银行名称', '招商银行')
  await type('卡号', '6225880011112222')
  loseResponseOnce(endpoints.payoutAccounts)
  await tap('保存')
  await see('保存成功')
  expect(withdrawals.payoutAccounts).toHaveLength(accountsBefore + 1)
})

/** Opens a checkout, and waits until its order can be submitted. */
async function openCheckout(page: string, goods: object) {
  setSessionItem('orderCreateData', { sku_data: [{ ...goods, num: 1 }] })
  await openApp(page)
  await vi.waitUntil(async () => !(await see('提交订单')).closest('button')!.disabled)
}
const openShopCheckout = () => openCheckout('/addon/shop/pages/order/payment', { sku_id: 1030 })
const openSupplyCheckout = () =>
  openCheckout('/addon/saas_supply_chain/pages/payment/payment', { sku_id: 1030 })

it.each([
  {
    record: 'form',
    path: 'diy/form/record',
    submitButton: '提交报名',
    storedRecords: () => formRecords.list,
    async fillForm() {
      await openApp('/app/pages/index/diy_form?id=102')
      await type('请输入姓名', '张三')
      await type('请输入手机号码', '13800138000')
      await tap('上午场')
    },
  },
  {
    record: 'comment',
    path: 'sow_community/comment',
    submitButton: '发送',
    storedRecords: () => comments.list,
    async fillForm() {
      const post = community.posts.find(
        ({ content_type, status, is_closed }) => content_type === 1 && !status && !is_closed,
      )!
      await openApp(`/addon/sow_community/pages/image/detail?content_id=${post.content_id}`)
      await see('评论(')
      await tap(document.querySelector('footer button')!)
      await type('请输入关键字', '已经下单了')
    },
  },
  {
    record: 'payment to a merchant',
    path: 'pre_order',
    submitButton: '付款',
    storedRecords: () => orders.list,
    async fillForm() {
      // Without these values, the page opens its sign-in.
      for (const account of ['saas_token', 'access_token', 'login_name', 'source'])
        setLocalItem(account, '1')
      await openApp('/addon/merchant/pages/fukuan/fukuan?Id=30101')
      await see('付款给商家')
      const keyOfAmount = '8'
      await tap(keyOfAmount)
    },
  },
  {
    record: 'bank card',
    path: 'memberBindBank',
    submitButton: '确认绑定',
    storedRecords: () => payments.cards,
    async fillForm() {
      await openApp('/addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index')
      await tap('万事达')
      await type('请输入卡号', '6225880012345678')
    },
  },
  {
    record: 'shop order',
    path: 'order_create/create',
    submitButton: '提交订单',
    storedRecords: () => orders.list,
    fillForm: openShopCheckout,
  },
  {
    record: 'exchange of points',
    path: 'exchange_order/create',
    submitButton: '提交订单',
    storedRecords: () => orders.list,
    fillForm: () => openCheckout('/addon/shop/pages/point/payment', { id: 3 }),
  },
  {
    record: 'supply order',
    path: 'order/detail',
    submitButton: '提交订单',
    storedRecords: () => orders.list,
    fillForm: openSupplyCheckout,
  },
])(
  'asks before it repeats a $record that got no response, even after an app restart',
  async ({ path, submitButton, storedRecords, fillForm }) => {
    const { length: recordsBefore } = storedRecords()
    await fillForm()
    loseResponseOnce(path)
    await tap(submitButton)
    await tap('知道了')

    // `fillForm` restarts the app, which must still know about the unconfirmed request.
    await fillForm()
    await tap(submitButton)
    await see('仍要提交')
    expect(storedRecords()).toHaveLength(recordsBefore + 1)
  },
)

/** Submits a shop order whose response is lost. */
async function submitUnconfirmedOrder() {
  await openShopCheckout()
  loseResponseOnce('order_create/create')
  await tap('提交订单')
  await tap('知道了')
}

it('asks before an unconfirmed order is sent again, even if another page has created an order since', async () => {
  await submitUnconfirmedOrder()

  await openSupplyCheckout()
  await tap('提交订单')
  await see('确认支付')

  await openShopCheckout()
  await tap('提交订单')
  await see('仍要提交')
})

it('does not ask whether to submit an order again if the phone was offline at the first attempt', async () => {
  const { length: ordersBefore } = orders.list
  await openShopCheckout()
  const goOnline = await goOffline()
  await tap('提交订单')
  await see('当前无网络连接')
  goOnline()
  await tap('提交订单')
  await see('确认支付')
  expect(document.body.textContent).not.toContain('仍要提交')
  expect(orders.list).toHaveLength(ordersBefore + 1)
})

it('asks again before an unconfirmed order is repeated if the previous attempt was offline or refused', async () => {
  await submitUnconfirmedOrder()

  const goOnline = await goOffline()
  await tap('提交订单')
  await tap('仍要提交')
  await see('当前无网络连接')
  goOnline()

  await tap('提交订单')
  refuseOnce('order_create/create', '优惠券不可用')
  await tap('仍要提交')
  await see('优惠券不可用')

  await tap('提交订单')
  await see('仍要提交')
})

it('warns that an order without a response may exist, even if the phone wrongly reports that it is offline', async () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  await openShopCheckout()
  loseResponseOnce('order_create/create')
  await tap('提交订单')
  await see('可能已经提交成功')
})
