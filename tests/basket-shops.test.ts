import { expect, it, vi } from 'vitest'
import {
  goBack,
  loseResponseOnce,
  createdOrders,
  waitForPage,
  openApp,
  payFromBalance,
  tapByLabel,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  delayRequest,
  expectOneOrderDespiteLostResponse,
} from './app'

const addToBasket = async (goodsName: string) =>
  tap((await see(goodsName)).closest('article')!.querySelector('[aria-label=增加]')!)
/**
 * Opens the checkout of the basket and selects the current time, at which the pickers start. The
 * request for the delivery hours fails, so that the test also passes outside these hours.
 */
async function openCheckoutForNow() {
  refuseOnce('timeBox', '系统异常', 500)
  await tap('结算')
  for (const [row, placeholder] of [
    ['预约时间', '请选择日期'],
    ['具体时间', '具体时间时间'],
  ]) {
    await tap(row)
    await see('取消')
    await tap([...document.querySelectorAll('.van-picker__confirm')].at(-1)!)
    await waitUntilGone(placeholder)
  }
}

it('orders, pays and tracks flowers, also after an address was edited during the checkout', async () => {
  await openApp('/addon/freshFlower/pages/freshFlower/index')
  await tap('立即下单')
  for (const _piece of [1, 2, 3]) await addToBasket('仙人掌小盆')
  await see('￥59.70')
  await openCheckoutForNow()

  // The checkout reports a delivery time that has passed, and a missing greeting.
  const tenDays = 10 * 24 * 60 * 60_000
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + tenDays)
  await tap('立即结算')
  await see('预约时间已过，请重新选择')
  clock.mockRestore()
  await tap('立即结算')
  await see('请输入贺卡信息')
  await type('请输入贺卡信息给卖家', '天天开心')

  // Edit the second address. The address list of the checkout then fails to load at first.
  await tap('文三路')
  await see('鲁迅中路')
  await tapByLabel('编辑地址')
  await vi.waitUntil(() =>
    [...document.querySelectorAll('input')].some(({ value }) => value === '林爷爷'),
  )
  loseResponseOnce('member/address', 'GET')
  await tap('保存')
  await waitForPage('/addon/cps/pages/create_order/create_order?type=1')
  await see('重试')
  await waitUntilGone('立即结算')
  refuseOnce('timeBox', '未设置')
  await tap('重试')
  await see('林爷爷 13900001111')

  // The position of the edited address cannot be found on the map.
  await tap('立即结算')
  await see('解析失败：')
  await tap('鲁迅中路')
  await tap('文三路')
  await waitUntilGone('鲁迅中路')
  await expectOneOrderDespiteLostResponse('立即结算', 'createOrder')
  await payFromBalance()
  await waitForPage('/addon/cps/pages/order/index')
  const [order] = createdOrders()
  expect(order).toMatchObject({
    order_money: '59.70',
    more: { channelId: 15, extension: { cardInfo: '天天开心', recAddressId: 1 } },
  })

  const orderCard = (await see(order.order_no)).closest('article')!
  const trackButton = [...orderCard.querySelectorAll('button')].at(-1)!
  await tap(trackButton)
  await see('电话 13700002222')
})

it('shows no laundry of another category, creates one order for two addresses, and then empties the basket', async () => {
  // Time slots are in Chinese time: a slot that seems to be over in New York time may still be
  // available, and the other way round.
  vi.stubEnv('TZ', 'America/New_York')
  const releaseFirstCategory = delayRequest('cate_id=1')
  await openApp('/addon/dryCleaningShop/pages/goods/category')
  await tap('鞋子')
  await see('运动鞋清洗')
  releaseFirstCategory()
  await addToBasket('小白鞋去黄')
  await tapByLabel('减少')
  await addToBasket('运动鞋清洗')
  await see('合计：')
  await waitUntilGone('羽绒服')

  await openCheckoutForNow()
  const sameAddressSwitch = document.querySelector('[role=switch]')!
  await tap(sameAddressSwitch)
  await tap('收件')
  await tap('鲁迅中路')
  await expectOneOrderDespiteLostResponse('立即结算', 'createOrder')
  expect(createdOrders()).toMatchObject([
    {
      more: {
        extension: { sendAddressId: 1, recAddressId: 2 },
        items: [{ totalPrice: 39, quantity: 1 }],
      },
    },
  ])

  for (const _page of ['checkstand', 'form']) await goBack('navigateBack')
  await waitForPage('/addon/dryCleaningShop/pages/goods/category')
  await waitUntilGone('合计：')
})

it('shows the tracking without a phone number if the courier refuses the number, also after a return to the app', async () => {
  const server = fetch
  let isDelivered = false
  let reportRefusal = () => {}
  const numberRefused = new Promise<void>(resolve => (reportRefusal = resolve))
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    if (!url.includes('order_logistics')) return server(url, init)
    const hasNumber = String(init?.body).includes('13800138000')
    if (hasNumber) {
      reportRefusal()
      return Response.json({ code: 0, msg: '手机号不符' })
    }
    // The response without a number arrives last.
    await numberRefused
    if (!isDelivered) return server(url, init)
    return Response.json({ code: 1, data: { traces: { list: [{ remark: '已签收', time: '' }] } } })
  })
  await openApp(
    '/addon/cps/pages/logisticsDetails/logisticsDetails?channel=dry-cleaned&logistic_no=LK66006004&address=1',
  )
  await see('商家已发货')
  isDelivered = true
  returnToApp()
  await see('已签收')
})
