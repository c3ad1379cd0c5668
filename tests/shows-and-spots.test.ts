import { beforeEach, expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { addPartnerOrder, applyDueChanges } from '../sandbox/state/partner-orders'
import { persons } from '../sandbox/state/persons'
import {
  compileAppFirst,
  currentPage,
  goBack,
  createdOrders,
  waitForPage,
  openApp,
  payFromBalance,
  tapByLabel,
  refuseOnce,
  see,
  waitUntilGone,
  requestSmsCode,
  tap,
  type,
  sleep,
  delayRequest,
  travelToNewYork,
  expectOneOrderDespiteLostResponse,
} from './app'

const booking = '/addon/scenic_area/pages/reserveFund/index?product_id=11&poiName=云栖湿地公园'
const showOrder =
  '/addon/performance/pages/create_order/index?performance_id=101&session_id=1&ticket_id=1&quotation_id=Q1&quantity=1&money=380'
const twoTickets =
  '/addon/performance/pages/create_order/index?performance_id=102&session_id=1&ticket_id=2&quotation_id=Q2&quotation_source_type=0&quantity=2&issuance_type=2&money=430.00'

compileAppFirst()
// The phone provides no position.
beforeEach(
  () =>
    void Object.defineProperty(navigator, 'geolocation', { value: undefined, configurable: true }),
)

it('orders show tickets at the price for the selected quantity', async () => {
  await openApp('/addon/performance/pages/list/index?location=120.13,30.275')
  await tap('《南方来信》年度话剧·杭州站')
  await see('￥120.00 ~ 320.00')
  await tap('立即购买')
  await tap('前排 320元')
  await tapByLabel('增加')
  await tapByLabel('增加')
  await see('最多购买2张')
  await tap('内场 220元')
  await see('合计：￥220')
  await tapByLabel('增加')
  await tap('确定')
  await see('票款：￥430')
  expect(currentPage()).toBe(twoTickets)
  // After a return, the selection shows its current price.
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await server(url, init)
    return url.includes('tick_line')
      ? new Response((await reply.text()).replaceAll('430.00', '450.00'))
      : reply
  })
  await goBack()
  await see('合计：￥450')
})

it('shows the session in the order of a show that was opened from a link', async () => {
  await openApp('/addon/performance/pages/list_detail/index?id=101')
  await tap('立即购买')
  await tap('确定')
  await see(`首场${dateInDays(7)} 19:30`)
})

it('sells a show to two viewers, and shows their vouchers', async () => {
  await openApp(twoTickets)
  await type('请输入取票人姓名', '岚 栖')
  await tap('提交订单')
  await see('取票人姓名请输入中文')
  // This name contains a bullet (•), which some keyboards type instead of a middle dot (·), and a
  // trailing space.
  await type('请输入取票人姓名', '古丽•𬱖 ')
  await type('请输入取票人联系方式', '13800138000')
  await requestSmsCode()
  await type('请输入验证码', '1234')
  await tap('林远山')
  await tap('提交订单')
  await see('还需选1位')
  await tap('岚小栖')
  await see('已选满')
  await expectOneOrderDespiteLostResponse('提交订单', 'order_create')
  await payFromBalance()
  await waitForPage('/addon/performance/pages/order/index')
  await see('实付款￥430.00')
  applyDueChanges(createdOrders()[0], Infinity)
  await tap('实付款￥430.00')
  await tap('取票信息')
  await see('凭证2')
  await see('请在入口出示电子票二维码')
})

it.each([
  ['list/index', '杭州站'],
  ['list/index?location=121.49,31.23', '上海站'],
  ['search/index?location=104.08,30.65', '成都站'],
])(
  'lists the shows of the selected city, otherwise of the stored one: %s',
  async (page, station) => {
    localStorage.setItem('app:performanceAdcode', '"330100"')
    await openApp(`/addon/performance/pages/${page}`)
    await see(station)
    expect(new Set(document.body.textContent!.match(/..站/g))).toEqual(new Set([station]))
  },
)

it.each([
  ['picked', '?location=120.13,30.275'],
  ['kept', ''],
])(
  'searches in the %s city of the list that the member has returned to, and keeps the category in another city',
  async (_, query) => {
    if (!query)
      Object.assign(localStorage, {
        'app:performanceCity': '"杭州市"',
        'app:performanceAdcode': '"330100"',
      })
    await openApp(`/addon/performance/pages/list/index${query}`)
    await tap('杭州市')
    await type('搜索城市/区县/地点', '豫园')
    await tap('豫园')
    await see('上海站')
    await goBack()
    await goBack()
    await tap('戏曲')
    await waitForPage('/addon/performance/pages/search/index')
    await see('杭州站')
    await tap('杭州市')
    await tap('重新定位')
    await see('无法获取当前位置')
    const getCurrentPosition = (tell: (found: object) => void) =>
      tell({ coords: { longitude: 104.08, latitude: 30.65 } })
    Object.defineProperty(navigator, 'geolocation', {
      value: { getCurrentPosition },
      configurable: true,
    })
    await tap('重新定位')
    await see('《游园惊梦》昆曲折子戏·成都站')
    await waitUntilGone('《星河漫游》')
  },
)

it.each([
  [
    'performance/pages/search_detail/index',
    '请输入演出名称',
    '明日',
    '《明日序曲》',
    '当前暂无演出，请稍后尝试',
  ],
  [
    'scenic_area/pages/LocalLife_search/index',
    '搜索本地景点',
    '钱塘',
    '钱塘夜游',
    '已售罄，稍后再尝试～',
  ],
])(
  'finds entries without tickets, but does not open them: %s',
  async (page, field, word, row, told) => {
    await openApp(`/addon/${page}`)
    await type(field, word)
    await tapByLabel('搜索')
    await tap(row)
    await see(told)
    await waitForPage(`/addon/${page}`)
  },
)

it('books a sight without a position, for a selected day and a new tourist, and cancels the booking', async () => {
  travelToNewYork()
  await openApp('/addon/scenic_area/pages/buyTicket/index')
  await tap('门票预订')
  await tap('富春山居古村')
  await see('简介')
  // The order must contain the name of the sight even if its details fail to load.
  refuseOnce('scenic_info', '系统繁忙')
  await tap('订')
  await see('使用说明')
  await tap('立即购买')
  await tap('后天')
  await see('该日期不可订')
  await tap('明天')
  const full = await see(dateInDays(3))
  expect(full.parentElement!.textContent).toContain('约满')
  await tap(full)
  await see('该日期时间段均约满')
  await tap('新增')
  await type('请输入真是姓名', '林小满')
  await type('请输入证件号码', '330106201001010011')
  await tap('保存')
  await see('请完整填写信息')
  await type('请输入手机号码', '13900002222')
  await tap('保存')
  await tap('林小满')
  await tap('新增')
  expect(document.querySelector<HTMLInputElement>('[placeholder*=真是姓名]')!.value).toBe('')
  await goBack()
  await tap('提交订单')
  await payFromBalance()
  await waitForPage('/addon/scenic_area/pages/myOrder/index')
  expect(createdOrders()).toMatchObject([
    {
      order_money: '90.00',
      more: { productList: { name: '富春山居古村', useDate: dateInDays(1) } },
    },
  ])
  await tap((await see('实付款￥90.00')).closest('article')!.querySelector('footer button')!)
  await tap('确定')
  await see('取消成功')
  expect(createdOrders()[0].more.status).toBe(3)
})

it('lists the products even if their categories fail to load', async () => {
  refuseOnce('product_cate', '系统繁忙')
  await openApp('/addon/scenic_area/pages/reserve/index?is_type=2')
  await see('湖滨欢乐世界')
})

it('keeps the selected day and time slot while prices reload, and creates one order for them', async () => {
  await openApp(booking)
  await tap('岚小栖')
  await tap('明天')
  await tap('12:00-16:30')
  refuseOnce('ticket/order_create', '票价已变动，请重新选择')
  await tap('提交订单')
  await see('票价已变动')
  await expectOneOrderDespiteLostResponse('提交订单', 'ticket/order_create')
  expect(createdOrders()).toMatchObject([
    { more: { resource_id: 2, productList: { useDate: dateInDays(1) } } },
  ])
})

it('leads a member to the payment of their own unpaid ticket if that ticket blocks the booking', async () => {
  for (const _ of '12') {
    await openApp(booking)
    await tap('岚小栖')
    await tap('明天')
    await tap('提交订单')
    await vi.waitFor(() => expect(createdOrders()).toHaveLength(1))
  }
  await see('该游客当天已有门票，您有尚未支付的门票订单')
  await tap('去查看')
  await waitForPage('/addon/scenic_area/pages/myOrder/index')
  await tap('去支付')
  await payFromBalance()
  await vi.waitFor(() => expect(createdOrders()).toMatchObject([{ status: '2' }]))
})

it('does not blame a refusal on an unpaid ticket for another show or day', async () => {
  const member = { member_id: 1001 }
  // An open dialog would keep the button in its loading state.
  const isOver = () => vi.waitUntil(() => !document.querySelector('.van-button--loading'))
  addPartnerOrder(member, '430.00', {
    channelId: 21,
    productList: { performanceName: '《明日序曲》' },
  })
  await openApp(showOrder)
  await type('请输入取票人姓名', '岚小栖')
  await type('请输入取票人联系方式', '13800138000')
  await type('请输入验证码', '0000')
  await tap('林远山')
  await tap('提交订单')
  await see('手机验证码错误')
  await isOver()

  addPartnerOrder(member, '80.00', { channelId: 16, productList: { useDate: dateInDays(4) } })
  await openApp(booking)
  await tap('岚小栖')
  await tap('明天')
  refuseOnce('ticket/order_create', '票价已变动，请重新选择')
  await tap('提交订单')
  await see('票价已变动')
  await isOver()
})

it('keeps a viewer selected after an edit, and removes a deleted one', async () => {
  await openApp(showOrder)
  await tap('林远山')
  await tapByLabel('编辑林远山')
  await see('浙江省杭州市西湖区')
  await type('请输入真是姓名', '林近水')
  refuseOnce('member/list', '系统繁忙')
  await tap('保存')
  await waitUntilGone('编辑观演人信息')
  await tapByLabel('编辑林近水')
  await tap('删除信息')
  await waitUntilGone('林近水')
  await see('还需选 1 位')
  await tap('新增')
  await see('添加观演人信息')
})

it('never fills a new form with the late response for an edited person', async () => {
  await openApp(booking)
  await tap('岚小栖')
  const release = delayRequest('tourist_info')
  await tapByLabel('编辑岚小栖')
  await tap('新增')
  release()
  await sleep(100)
  await type('请输入真是姓名', '林小满')
  await type('请输入证件号码', '330106201001010011')
  await type('请输入手机号码', '13900002222')
  await tap('保存')
  await see('保存成功')
  expect(
    persons.list.filter(({ channel_id }) => Number(channel_id) === 16).map(({ name }) => name),
  ).toEqual(['岚小栖', '林小满'])
})
