import { expect, it, vi } from 'vitest'
import { dateText, daysAgo, orderNumber } from '../sandbox/basics'
import { addresses, addressesOf } from '../sandbox/state/addresses'
import { memberById, signIn } from '../sandbox/state/members'
import { applyDueChanges } from '../sandbox/state/partner-orders'
import type { MemberAddress } from '../src/api/address'
import {
  currentPage,
  goBack,
  setSessionItem,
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
  sleep,
  delayRequest,
  expectOneOrderDespiteLostResponse,
  demoMember,
} from './app'

/** Taps a row of the order form, and then an address in the list that it opens. */
async function chooseAddress(formRow: string, recipient: string) {
  await tap(formRow)
  await waitForPage('/addon/address/pages/shipping_address/index')
  await see('编辑')
  await tap(recipient)
  await waitUntilGone('编辑')
}
const dateInDays = (days: number) => dateText(daysAgo(-days)).slice(0, 10)

it('orders a cake of the selected size and number, and delivers it only to the displayed address', async () => {
  await openApp('/addon/cake/pages/cake/index')
  await tap('立即下单')
  await tap('海盐芝士蛋糕')
  await tap('确认')
  await tapByLabel('减少')
  await see('最少购买一个')
  await tap('8寸（5-8人）')
  await tapByLabel('增加')
  await see('¥ 399.80')
  await tap('确认')
  await type('请填写联系方式', '13800138000')
  await type('请填写您的祝福语', '生日快乐')
  await tap('请选择配送时间')
  await tap('下一步')
  await tap('确认')

  // The position of the first address arrives after another address was selected, whose position
  // the map cannot find. The order must not combine the two.
  const releasePosition = delayRequest('geocode/geo')
  await chooseAddress('请选择详情地址信息', '岚小栖')
  await tap('立即支付')
  await chooseAddress('文三路', '林爷爷')
  releasePosition()
  await see('请选择正确地址')

  await chooseAddress('鲁迅中路', '岚小栖')
  await expectOneOrderDespiteLostResponse('立即支付', 'create_order')
  await payFromBalance()
  await waitForPage('/addon/cake/pages/order/index')
  await tap('海盐芝士蛋糕 8寸')
  for (const text of ['￥399.80', '生日快乐', '送达时间']) await see(text)
  expect(createdOrders()[0].more.items).toMatchObject([{ num: 2, price: 399.8, isPart: 0 }])
})

/** Fills in the order form for a parcel of 1 kg from 岚小栖 to 林爷爷, at 12.00. */
async function fillParcelForm(open = openApp) {
  await open('/addon/express_delivery/pages/place_order/index')
  await tap('立即下单')
  await see('请选择寄件人信息')
  await chooseAddress('寄件人信息', '林爷爷')
  await tapByLabel('交换寄件人和收件人')
  await chooseAddress('寄件人信息', '岚小栖')
  await tap('物品名称')
  await tap('完成')
  await see('请选择预估重量')
  await tap('自定义')
  await tap('确定')
  await see('请输入标签名称')
  await type('请输入标签名称', '茶具')
  await tap('确定')
  await tapByLabel('增加')
  await see('1 kg')
  await tap('完成')
  await see('茶具 / 1Kg')
  await tap('选择快递公司')
  await tap('确认')
  await see('￥12.00')
}

it("sends a parcel for a member who came through a host's link, and tracks it after its collection", async () => {
  await fillParcelForm(async page => {
    await openApp(`${page}?token=${signIn(demoMember())}`, { signedIn: false })
    await tap('确定')
  })
  await tap('立即下单')
  await payFromBalance()
  await waitForPage('/addon/express_delivery/pages/my_order/index')
  const [order] = createdOrders()
  expect(order.more.extension).toMatchObject({
    cargo: '茶具',
    sendManInfo: { name: '岚小栖' },
    recManInfo: { name: '林爷爷' },
  })

  /** Finds the tracking button of the order that contains this text. */
  const findTrackButton = async (orderText: string) =>
    [...(await see(orderText)).closest('article')!.querySelectorAll('button')].at(-1)!
  await tap(await findTrackButton('已取消'))
  await see('暂无物流信息')
  await sleep(500)
  const trackButton = await findTrackButton(order.order_no)
  await tap(trackButton)
  await see('正在揽收中')

  // The courier collects the parcel.
  applyDueChanges(order, Infinity)
  await vi.waitFor(async () => {
    await tap(trackButton)
    expect(document.querySelector('iframe')?.src).toContain('/partner/parcel')
  })
})

it('requires a weight for a parcel, and creates only one order if the response is lost', async () => {
  await fillParcelForm()
  await tapByLabel('减少')
  await see('茶具 / 0Kg')
  await tap('立即下单')
  await see('请选择预估重量')
  await tapByLabel('增加')
  await see('￥12.00')
  await expectOneOrderDespiteLostResponse('立即下单', 'order_create')
})

it('never orders a parcel at the price of another route or weight, nor for a deleted address', async () => {
  await fillParcelForm()
  refuseOnce('express_price', '该线路暂不支持')
  await tapByLabel('交换寄件人和收件人')
  await see('重新获取运费')
  await waitUntilGone('￥12.00')
  await tap('立即下单')
  await tap('重新获取运费')
  await see('￥12.00')
  await tapByLabel('增加')
  await see('￥14.00')

  const [home] = addressesOf(demoMember())
  const addressInShanghai = {
    ...home,
    id: 99,
    name: '王小北',
    full_address: '上海市黄浦区人民大道 1 号',
  }
  addresses.list.push(addressInShanghai)
  await chooseAddress('岚小栖', '王小北')
  await see('￥20.00')
  expect(createdOrders()).toEqual([])

  // In the address book, the recipient was deleted and the sender renamed.
  addresses.list = addresses.list
    .filter(address => address.id !== addressInShanghai.id)
    .map(address => (address.name === '林爷爷' ? { ...address, name: '林奶奶' } : address))
  await tap('林爷爷')
  await goBack()
  await see('林奶奶')
  await see('收件人信息')
  await tap('立即下单')
  await see('请选择收件人信息')
})

it("finds factories without a search term, and shows a factory's goods by price and its licence", async () => {
  await openApp('/addon/factory/pages/search/index')
  await tapByLabel('搜索')
  await tap('岚山食品工坊')
  await see('综合排序')
  expect(currentPage()).toBe('/addon/factory/pages/details/index?id=1&member_id=801')
  const shownPrices = () =>
    [...document.querySelectorAll('article .text-price')].map(price =>
      Number(price.textContent!.trim().slice('￥'.length)),
    )
  await vi.waitUntil(() => shownPrices().length)
  await tap('价格')
  await vi.waitFor(() => expect(shownPrices().slice(0, 3)).toEqual([0.01, 19.9, 29.9]))
  await tap('资质')
  await see('2014-03-18至长期')
})

it('books a cleaning for a day and time slot, and resets them if the day or the address changes', async () => {
  async function chooseDay(day: string) {
    await tap('预约时间')
    await see('（不可订）')
    await tap(day)
    await see('选择时间段')
  }
  async function chooseTime(day: string, hours: string) {
    await chooseDay(day)
    await tap(hours)
    await waitUntilGone('选择时间段')
  }
  const [tomorrow, dayAfterTomorrow] = [dateInDays(1), dateInDays(2)]
  await openApp('/addon/housewifery/pages/list/index?name=文三路&location=120.130,30.275')
  await tap('日常清洁')
  await tap('选择服务')
  await tap('3 小时')
  await see('¥ 139')
  await tap('确定')
  await tap('预约时间')
  await see('请选择地址')
  await chooseAddress('请选择详情地址信息', '岚小栖')

  // Another day resets the time, and another address also the day.
  await chooseTime(tomorrow, '08:00-12:00')
  await chooseDay(dayAfterTomorrow)
  await tapByLabel('关闭')
  await waitUntilGone('选择时间段')
  await tap('立即支付')
  await see('请选择时间')
  await chooseAddress('文三路 100', '林爷爷')
  await tap('立即支付')
  await see('请选择日期')

  await chooseAddress('鲁迅中路', '岚小栖')
  await chooseTime(dayAfterTomorrow, '13:00-17:00')
  await expectOneOrderDespiteLostResponse('立即支付', 'order_create')
  await payFromBalance()
  await waitForPage('/addon/housewifery/pages/orderList/index')
  const secondSlot = 2
  expect(createdOrders()).toMatchObject([
    { order_money: '139.00', more: { booked: `${dayAfterTomorrow} ${secondSlot}` } },
  ])

  // The first order is paid, so submitting the form again tries to create a new order.
  for (const _page of ['order list', 'checkstand']) await goBack()
  await tap('立即支付')
  await see('该时间段已约满')
})

it.each<{
  state: string
  changeAddress: (address: MemberAddress) => unknown
  shownAddress: string
  result: 'checkstand' | string
}>([
  {
    state: 'is unchanged',
    changeAddress: address => (address.is_default = 0),
    shownAddress: '文三路 100 号',
    result: 'checkstand',
  },
  {
    state: 'cannot be looked up',
    changeAddress: () => loseResponseOnce('member/address', 'GET'),
    shownAddress: '文三路 100 号',
    result: 'checkstand',
  },
  {
    state: 'has been changed',
    changeAddress: address => (address.full_address = '浙江省杭州市西湖区龙井路 1 号'),
    shownAddress: '龙井路 1 号',
    result: '请选择日期',
  },
  {
    state: 'has been deleted',
    changeAddress: () => addresses.list.shift(),
    shownAddress: '请选择详情地址信息',
    result: '请选择地址',
  },
])(
  'uses the current state of the address when the form is submitted again: an address that $state',
  async ({ changeAddress, shownAddress, result }) => {
    setSessionItem('addressInfo1', JSON.stringify(addresses.list[0]))
    await openApp(
      '/addon/housewifery/pages/create_order/index?goodsId=JZ2301&attributeBid=23010&salePrice=99.00&count=1',
    )
    await tap('预约时间')
    await tap(dateInDays(1))
    await tap('08:00-12:00')
    await waitUntilGone('选择时间段')
    await tap('立即支付')
    await see('余额支付')

    changeAddress(addresses.list[0])
    await goBack('navigateBack')
    await tap('立即支付')
    await see(result === 'checkstand' ? '余额支付' : result)
    expect(document.body.textContent).not.toContain('接口请求错误')
    // The unchanged form opens its existing order, and a changed one creates none.
    expect(createdOrders()).toHaveLength(1)
    if (result === 'checkstand') await goBack('navigateBack')
    await see(shownAddress)
  },
)

it.each([
  { link: 'with', query: `?orderNo=${orderNumber(6901)}`, shown: '订单金额' },
  { link: 'without', query: '', shown: '暂无订单信息' },
])(
  'keeps the consultations after a failed reload, and opens the checkstand only for a link with an order number: $link',
  async ({ query, shown }) => {
    await openApp(`/addon/doctor/pages/diagnose/index${query}`)
    await see('已付费咨询1')
    loseResponseOnce('ordernum')
    returnToApp()
    await sleep(100)
    await see('已付费咨询1')
    await tap('支付须知')
    await tap('立即支付')
    await see(shown)
  },
)

it('shows an unpaid consultation to a member without earlier consultations', async () => {
  const memberWithoutConsultations = memberById(1002)!
  await openApp(
    `/addon/doctor/pages/diagnose/index?orderNo=CONSULT&token=${signIn(memberWithoutConsultations)}`,
    { signedIn: false },
  )
  await tap('确定')
  await see('¥39.00')
})
