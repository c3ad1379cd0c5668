import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { markPaid } from '../sandbox/state/orders'
import {
  compileAppFirst,
  currentPage,
  goBack,
  createdOrders,
  waitForPage,
  openApp,
  payFromBalance,
  refuseOnce,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  sleep,
  delayRequest,
  expectOneOrderDespiteLostResponse,
} from './app'

const home = '/addon/movie/pages/movieHot/index'
const hall = (sessionId: string) =>
  `/addon/movie/pages/chooseSeat/index?cinemaId=301&movieId=1&sessionId=${sessionId}`
const named = (name: string) =>
  vi.waitUntil(
    () =>
      [
        ...document.querySelectorAll<HTMLButtonElement>(`[aria-label="${name}"], [alt="${name}"]`),
      ].at(-1),
    12000,
  )
async function press(...names: string[]) {
  for (const name of names) await tap(await named(name))
}

const inHangzhou = { coords: { longitude: 120.13, latitude: 30.275 } }
const phoneTells = (
  getCurrentPosition: (found: (position: object) => void, failed: () => void) => unknown,
) =>
  void Object.defineProperty(navigator, 'geolocation', {
    value: { getCurrentPosition },
    configurable: true,
  })
compileAppFirst()
beforeEach(() => phoneTells(found => found(inHangzhou)))
afterEach(() => void vi.useRealTimers())

async function orderSeat() {
  await openApp(hall('1-1'))
  await tap('确认购票')
  await press('1排1座')
  await tap('确认选座')
  await type('请输入手机号', '13800138000')
}

it('sells two seats on the selected day, once, and shows their codes', async () => {
  await openApp(home)
  await tap('熊猫小厨')
  await tap('明天')
  await tap('光年影院（杭州科技园店）')
  await tap((await see('11:56散场')).closest('li')!.querySelector('button')!)
  await tap('确认购票')
  expect(currentPage()).toContain('cinemaId=C302&movieId=2&sessionId=1-1')
  await press('2排5座', '3排5座')
  await tap('￥75.50 确认选座')
  await see('1号激光厅 2排5座 | 3排5座')
  await tap('立即支付')
  await see('请输入取票人手机号')
  await type('请输入手机号', '12800138000')
  await tap('立即支付')
  await see('请输入正确的手机号')
  await type('请输入手机号', '13800138000')
  const pay = await see('立即支付')
  await Promise.all([tap(pay), tap(pay)])
  await payFromBalance()
  await waitForPage('/addon/movie/pages/order/index')
  expect(createdOrders()).toMatchObject([{ order_money: '75.50', more: { cityName: '杭州' } }])
  await tap('共2件商品 合计￥75.50')
  await see(`28${createdOrders()[0].order_id}02`)
})

it('uses 北京 without a position, and does not accept "未定位" as a city', async () => {
  phoneTells((_, failed) => failed())
  await openApp(home)
  await see('星海归途')
  await tap('北京')
  await type('请输入城市名称', '成')
  await waitUntilGone('未定位')
  await press('关闭')
  await tap('北京')
  await tap('未定位')
  await see('请从列表中选择城市')
  await tap('影院')
  await see('北京中心广场店')
  await tap(document.querySelector('header [aria-label=搜索]')!)
  await type('搜索电影院', '光年')
  await press('搜索')
  await see('北京科技园店')
  await waitUntilGone('北京中心广场店')
})

it('shows no cinemas of another city if the city list fails to load', async () => {
  refuseOnce('city_list', '系统繁忙')
  await openApp(home)
  await tap('影院')
  await tap('点击重试')
  await see('杭州中心广场店')
})

it('keeps the selected city if the position arrives later', async () => {
  let arrive = () => {}
  phoneTells(found => (arrive = () => found(inHangzhou)))
  await openApp(home)
  await tap('影院')
  await tap('定位中')
  await tap('成都')
  await see('成都中心广场店')
  arrive()
  await waitUntilGone('定位中')
  await see('成都中心广场店')
  expect(localStorage['app:movieCity']).toBe('"成都"')
})

it('lists only the cinemas of the day selected last', async () => {
  await openApp('/addon/movie/pages/movieSchedule/index?movieId=1&cityId=3')
  await see('杭州学府路店')
  // This cinema has no showings on the third day.
  const release = delayRequest(`showDate=${encodeURIComponent('后天')}`)
  await tap('后天')
  await waitUntilGone('杭州学府路店')
  await tap('明天')
  await see('杭州学府路店')
  release()
  await sleep(100)
  await see('杭州学府路店')
})

it('keeps the selected day, whose label changes at midnight', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse(`${dateInDays(0)}T08:00+08:00`) })
  await openApp('/addon/movie/pages/movieSchedule/index?movieId=1&cityId=3')
  const isChosen = (day: string) =>
    vi.waitFor(() =>
      expect(document.querySelector('[aria-selected=true]')?.textContent).toContain(day),
    )
  await tap('后天')
  await isChosen('后天')
  vi.setSystemTime(Date.now() + 86400_000)
  returnToApp()
  await isChosen('明天')
  await see('杭州学府路店')
})

it('removes the showings of the previous movie if those of the next one fail to load', async () => {
  await openApp('/addon/movie/pages/cinemaSchedule/index?cinemaId=301')
  await see('散场')
  refuseOnce('movie_cinema_show_list', '排期繁忙')
  await press('熊猫小厨')
  await see('排期繁忙')
  await waitUntilGone('散场')
})

it('limits the selection to four seats, and selects double seats only as a whole', async () => {
  await openApp(hall('1-1'))
  await press('6排2座', '1排1座', '6排3座')
  await see('最多选择4个座位')
  await see('￥128.70')
  await press('取消6排1座')
  await see('￥39.90 确认选座')
})

it('re-renders only the tapped seat of a large hall', async () => {
  await openApp(hall('1-2'))
  await named('20排30座')
  const drawn = () =>
    [...document.querySelectorAll<any>('button.seat')].map(seat => seat.__vueParentComponent)
  const parts = [drawn()[0].parent, ...drawn()]
  const before = parts.map(part => part.subTree)
  await press('1排2座')
  await see('确认选座')
  expect(
    parts.filter((part, at) => part.subTree !== before[at]).map(part => part.props.seat?.seatName),
  ).toEqual(['1排2座'])
})

it('creates one order for a seat, and leads the member back to that order until it is paid', async () => {
  await orderSeat()
  await expectOneOrderDespiteLostResponse('立即支付', 'order_create')
  const checkstand = currentPage()
  await openApp(hall('1-4'))
  await tap('确认购票')
  await waitUntilGone('尚未支付')
  await openApp(hall('1-1'))
  await tap('确认购票')
  expect((await named('1排1座')).disabled).toBe(true)
  await tap('去支付')
  await waitForPage(checkstand)
  await payFromBalance()
  await waitForPage('/addon/movie/pages/order/index')
  await openApp(hall('1-1'))
  await tap('确认购票')
  await named('1排1座')
  await waitUntilGone('尚未支付')
  // Another member buys the selected seat.
  await press('1排2座')
  await see('确认选座')
  createdOrders()[0].more.productList.seatNames += ',1排2座'
  returnToApp()
  await see('请先选座')
})

it('asks the server for the status of an order that was paid in another app', async () => {
  await orderSeat()
  const form = currentPage()
  await tap('立即支付')
  await see('余额支付')
  const [order] = createdOrders()
  // Simulate a return from the payment app, which reloads the page.
  await openApp(form)
  await waitUntilGone('14:')
  await tap('立即支付')
  await waitForPage(`/addon/pay/pages/checkstand/checkstand?orderNo=${order.order_no}`)

  await openApp(hall('1-1'))
  await tap('确认购票')
  await see('尚未支付')
  markPaid(order, 'alipay', '支付宝')
  await tap('去支付')
  await waitForPage('/addon/movie/pages/order/index')
  await goBack()
  await waitUntilGone('尚未支付')
  await openApp(form)
  await tap('查看订单')
  await waitForPage('/addon/movie/pages/order/index')
})

it('makes the form usable again after its order was closed', async () => {
  await orderSeat()
  await tap('立即支付')
  await see('余额支付')
  createdOrders()[0].more.statusName = '已关闭'
  await goBack('navigateBack')
  await see('14:')
})

it('offers no payment without a selected showing', async () => {
  await openApp('/addon/movie/pages/submitOrder/index?seatNames=1排5座&price=39.90')
  await see('请先选择场次和座位')
})

it('closes the order form after 15 minutes', async () => {
  await orderSeat()
  vi.setSystemTime(Date.now() + 901_000)
  await see('支付已超时')
  await waitForPage('/addon/movie/pages/chooseSeat/index')
})

it('stops the countdown once the order exists, and pays the same order on a second attempt', async () => {
  await orderSeat()
  await tap('立即支付')
  await see('确认支付')
  const checkstand = currentPage()
  vi.setSystemTime(Date.now() + 901_000)
  await sleep(1200)
  expect(currentPage()).toBe(checkstand)
  await goBack('navigateBack')
  await tap('立即支付')
  await waitForPage(checkstand)
  // Days later, the showing is over.
  await goBack('navigateBack')
  vi.setSystemTime(Date.now() + 3 * 864e5)
  returnToApp()
  await see('已超时')
  await openApp('/addon/movie/pages/order/index')
  await see('已超时')
  await waitUntilGone('去支付')
})
