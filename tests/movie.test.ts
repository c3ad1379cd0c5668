import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { markPaid, orders } from '../sandbox/state/orders'
import {
  compileAppFirst,
  createdOrders,
  currentPage,
  delayRequest,
  expectOneOrderDespiteLostResponse,
  getLocalItem,
  goBack,
  openApp,
  payFromBalance,
  refuseOnce,
  returnToApp,
  see,
  sleep,
  tap,
  tapByLabel,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const home = '/addon/movie/pages/movieHot/index'
/** The hall of a showing. Session "1-4" is the fourth showing of tomorrow. */
const hall = (sessionId: string) =>
  `/addon/movie/pages/chooseSeat/index?cinemaId=301&movieId=1&sessionId=${sessionId}`
const oneDay = 24 * 3600_000
/** Time in which an order must be submitted: 15 minutes, and one second in which 00:00 is shown. */
const timeToOrder = 15 * 60_000 + 1000

const findSeat = (name: string) =>
  vi.waitUntil(() => document.querySelector<HTMLButtonElement>(`[aria-label="${name}"]`))
async function tapSeats(...names: string[]) {
  for (const name of names) await tap(await findSeat(name))
}
const tapPoster = async (movie: string) =>
  tap(await vi.waitUntil(() => document.querySelector(`[alt="${movie}"]`)))
const expectSelectedDay = (day: string) =>
  vi.waitFor(() =>
    expect(document.querySelector('[aria-selected=true]')?.textContent).toContain(day),
  )

const inHangzhou = { coords: { longitude: 120.13, latitude: 30.275 } }
/** Simulates how the phone answers the app's requests for its position. */
function stubPosition(
  getCurrentPosition: (onSuccess: (position: object) => void, onFailure: () => void) => unknown,
) {
  const geolocation = { getCurrentPosition }
  Object.defineProperty(navigator, 'geolocation', { value: geolocation, configurable: true })
}
compileAppFirst()
beforeEach(() => stubPosition(onSuccess => onSuccess(inHangzhou)))
afterEach(() => void vi.useRealTimers())

/** Selects a seat, and opens and fills the order form. */
async function fillOrderForm() {
  await openApp(hall('1-1'))
  await tap('确认购票')
  await tapSeats('1排1座')
  await tap('确认选座')
  await type('请输入手机号', '13800138000')
}

it('sells two seats on the selected day, creates one order on a double tap, and shows the ticket codes', async () => {
  await openApp(home)
  await tap('熊猫小厨')
  await tap('明天')
  await tap('光年影院（杭州科技园店）')
  const firstShowing = (await see('11:56散场')).closest('li')!
  await tap(firstShowing.querySelector('button')!)
  await tap('确认购票')
  expect(currentPage()).toContain('cinemaId=C302&movieId=2&sessionId=1-1')
  await tapSeats('2排5座', '3排5座')
  await tap('￥75.50 确认选座')
  await see('1号激光厅 2排5座 | 3排5座')

  await tap('立即支付')
  await see('请输入取票人手机号')
  await type('请输入手机号', '12800138000')
  await tap('立即支付')
  await see('请输入正确的手机号')
  await type('请输入手机号', '13800138000')
  const payButton = await see('立即支付')
  await Promise.all([tap(payButton), tap(payButton)])
  await payFromBalance()
  await waitForPage('/addon/movie/pages/order/index')
  expect(createdOrders()).toMatchObject([{ order_money: '75.50', more: { cityName: '杭州' } }])

  await tap('共2件商品 合计￥75.50')
  const codeOfSecondTicket = `28${createdOrders()[0].order_id}02`
  await see(codeOfSecondTicket)
})

it('uses 北京 without a position, and does not accept "未定位" as a city', async () => {
  stubPosition((_, onFailure) => onFailure())
  await openApp(home)
  await see('星海归途')
  await tap('北京')
  await type('请输入城市名称', '成')
  await waitUntilGone('未定位')
  await tapByLabel('关闭')
  await tap('北京')
  await tap('未定位')
  await see('请从列表中选择城市')
  await tap('影院')
  await see('北京中心广场店')
})

it('searches the cinemas of the city', async () => {
  await openApp(home)
  await tap('影院')
  await see('杭州中心广场店')
  await tapByLabel('搜索')
  await type('搜索电影院', '光年')
  await tapByLabel('搜索')
  await see('杭州科技园店')
  await waitUntilGone('杭州中心广场店')
})

it('shows no cinemas of another city if the city list fails to load', async () => {
  refuseOnce('city_list', '系统繁忙')
  await openApp(home)
  await tap('影院')
  await see('点击重试')
  await waitUntilGone('中心广场店')
  await tap('点击重试')
  await see('杭州中心广场店')
})

it('keeps the selected city if the position arrives later', async () => {
  let sendPosition = () => {}
  stubPosition(onSuccess => {
    sendPosition = () => onSuccess(inHangzhou)
  })
  await openApp(home)
  await tap('影院')
  await tap('定位中')
  await tap('成都')
  await see('成都中心广场店')
  sendPosition()
  await waitUntilGone('定位中')
  await see('成都中心广场店')
  expect(getLocalItem('movieCity')).toBe('成都')
})

it('ignores the cinemas of a day if another day has been selected since', async () => {
  await openApp('/addon/movie/pages/movieSchedule/index?movieId=1&cityId=3')
  await see('杭州学府路店')
  // This cinema has no showings on the third day.
  const sendRequest = delayRequest(`showDate=${encodeURIComponent('后天')}`)
  await tap('后天')
  await waitUntilGone('杭州学府路店')
  await tap('明天')
  await see('杭州学府路店')
  sendRequest()
  await sleep(100)
  await see('杭州学府路店')
})

it('keeps the selected day, whose label changes at midnight', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${dateInDays(0)}T08:00+08:00`) })
  await openApp('/addon/movie/pages/movieSchedule/index?movieId=1&cityId=3')
  await tap('后天')
  await expectSelectedDay('后天')
  vi.setSystemTime(Date.now() + oneDay)
  returnToApp()
  await expectSelectedDay('明天')
  await see('杭州学府路店')
})

it('removes the showings of the previous movie if those of the next one fail to load', async () => {
  await openApp('/addon/movie/pages/cinemaSchedule/index?cinemaId=301')
  await see('散场')
  refuseOnce('movie_cinema_show_list', '排期繁忙')
  await tapPoster('熊猫小厨')
  await see('排期繁忙')
  await waitUntilGone('散场')
})

it('limits the selection to four seats, and selects double seats only as a whole', async () => {
  await openApp(hall('1-1'))
  // The seats of the sixth row are double seats: 1 and 2, 3 and 4.
  await tapSeats('6排2座', '1排1座', '6排3座')
  await see('最多选择4个座位')
  await see('￥128.70')
  await tapSeats('取消6排1座')
  await see('￥39.90 确认选座')
})

it('re-renders only the tapped seat of a large hall', async () => {
  await openApp(hall('1-2'))
  await findSeat('20排30座')
  const seats = [...document.querySelectorAll<any>('button.seat')].map(
    seat => seat.__vueParentComponent,
  )
  const components = [seats[0].parent, ...seats]
  // Vue replaces the subTree of a component whenever it renders the component.
  const treesBefore = components.map(component => component.subTree)
  await tapSeats('1排2座')
  await see('确认选座')
  const rendered = components.filter((component, index) => component.subTree !== treesBefore[index])
  expect(rendered.map(component => component.props.seat?.seatName)).toEqual(['1排2座'])
})

it('creates one order for a seat, and leads the member from the hall to that order until it is paid', async () => {
  await fillOrderForm()
  await expectOneOrderDespiteLostResponse('立即支付', 'order_create')
  const checkstand = currentPage()

  // The hall of another showing does not mention the order.
  await openApp(hall('1-4'))
  await tap('确认购票')
  await waitUntilGone('尚未支付')

  await openApp(hall('1-1'))
  await tap('确认购票')
  expect((await findSeat('1排1座')).disabled).toBe(true)
  await tap('去支付')
  await waitForPage(checkstand)
  await payFromBalance()
  await waitForPage('/addon/movie/pages/order/index')
  await openApp(hall('1-1'))
  await tap('确认购票')
  await findSeat('1排1座')
  await waitUntilGone('尚未支付')
})

it('deselects a seat that another member has bought meanwhile', async () => {
  await openApp(hall('1-4'))
  await tap('确认购票')
  await tapSeats('1排2座')
  await see('确认选座')
  const orderForThisShowing = orders.list.find(({ order_id }) => order_id === 6101)!
  orderForThisShowing.more.productList.seatNames += ',1排2座'
  returnToApp()
  await see('请先选座')
})

it('finds an existing order on the server, and opens its payment, or the order list once it is paid', async () => {
  await fillOrderForm()
  const orderForm = currentPage()
  await tap('立即支付')
  await see('余额支付')
  const [order] = createdOrders()
  const countdown = '14:'

  // The return from a payment app reloads the page.
  await openApp(orderForm)
  await waitUntilGone(countdown)
  await tap('立即支付')
  await waitForPage(`/addon/pay/pages/checkstand/checkstand?orderNo=${order.order_no}`)

  // The order is paid in another app while the hall still shows it as unpaid.
  await openApp(hall('1-1'))
  await tap('确认购票')
  await see('尚未支付')
  markPaid(order, 'alipay', '支付宝')
  await tap('去支付')
  await waitForPage('/addon/movie/pages/order/index')
  await goBack()
  await waitUntilGone('尚未支付')
  await openApp(orderForm)
  await tap('查看订单')
  await waitForPage('/addon/movie/pages/order/index')
})

it('restarts the countdown of the form after its order was closed', async () => {
  await fillOrderForm()
  await tap('立即支付')
  await see('余额支付')
  createdOrders()[0].more.statusName = '已关闭'
  await goBack('navigateBack')
  await see('14:')
})

it('offers no payment without a selected showing', async () => {
  await openApp('/addon/movie/pages/submitOrder/index?seatNames=1排5座&price=39.90')
  await see('请先选择场次和座位')
  await waitUntilGone('立即支付')
})

it('closes the order form after 15 minutes', async () => {
  await fillOrderForm()
  vi.setSystemTime(Date.now() + timeToOrder)
  await see('支付已超时')
  await waitForPage('/addon/movie/pages/chooseSeat/index')
})

it('keeps an order payable after the 15 minutes of its form, until the showing is over', async () => {
  await fillOrderForm()
  await tap('立即支付')
  await see('确认支付')
  const checkstand = currentPage()
  vi.setSystemTime(Date.now() + timeToOrder)
  await sleep(1200)
  expect(currentPage()).toBe(checkstand)
  await goBack('navigateBack')
  await tap('立即支付')
  await waitForPage(checkstand)

  await goBack('navigateBack')
  const afterTheShowing = Date.now() + 3 * oneDay
  vi.setSystemTime(afterTheShowing)
  returnToApp()
  await see('已超时')
  await openApp('/addon/movie/pages/order/index')
  await see('已超时')
  await waitUntilGone('去支付')
})
