import { expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { personsOf } from '../sandbox/state/persons'
import {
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
  travelToNewYork,
  expectOneOrderDespiteLostResponse,
} from './app'

const pages = '/addon/teethClean/pages'
const patients = () => personsOf({ member_id: 1001 }, 27)
function phoneIsAt(coords?: { longitude: number; latitude: number }) {
  const getCurrentPosition = (
    found: (position: object) => void,
    refused: (problem: object) => void,
  ) => (coords ? found({ coords }) : refused({ code: 1 }))
  Object.defineProperty(navigator, 'geolocation', {
    configurable: true,
    value: { getCurrentPosition },
  })
}
const hangzhou = { longitude: 120.13, latitude: 30.275 }

it('books an appointment on a selected day for a new patient', async () => {
  travelToNewYork()
  phoneIsAt(hangzhou)
  await openApp(`${pages}/teethClean/index`)
  await see('据您0.0km')
  await tap('请输入门店名称')
  await type('请输入门店名称', '贝壳')
  await tap('搜索')
  await waitUntilGone('皓齿口腔')
  await tap('贝壳口腔门诊')
  await tap('舒适喷砂洁牙')
  // The page stays open overnight.
  vi.setSystemTime(Date.now() + 24 * 3600 * 1000)
  returnToApp()
  await vi.waitFor(() =>
    expect(document.querySelector('[aria-pressed=true]')?.textContent).toBe(
      `今天${dateInDays(0).slice(5).replace('-', '/')}`,
    ),
  )
  await tap('后天')
  await tap('立即预约')
  await waitForPage(`${pages}/details/index`)
  await tap(
    await vi.waitUntil(() =>
      [...document.querySelectorAll('h2')].find(head => head.textContent!.trim() === '预约人'),
    ),
  )
  await tap('新增')
  await type('联系人手机号', '12900001111')
  await tap('确认')
  await see('请填写完整信息')
  await type('请输入真实姓名', '林远山')
  await type('请输入证件号', '33010619900708001')
  await tap('尾号X')
  await tap('确认')
  await see('请输入正确的手机号')
  await type('联系人手机号', '13900001111')
  await tap('确认')
  await see('3301** ******** *01X')
  await tap('手机号：139****1111')
  await tap('立即预约')
  await waitForPage(`${pages}/createOrder/index`)
  expect(currentPage()).not.toMatch(/13900001111|19900708/)
  await see('合计：¥159.90')
  // The server may refuse the order list of a member without orders.
  refuseOnce('/cps/order_list', '暂无订单')
  await tap('立即支付')
  await payFromBalance()
  await waitForPage(`${pages}/order/index`)
  await tap('贝壳口腔门诊')
  for (const text of ['待到店', '139****1111', '￥159.90', `预约时间：${dateInDays(2)}`])
    await see(text)
  expect(createdOrders()).toHaveLength(1)
})

it.each([
  ["shows distances from the phone's position", hangzhou, '据您16'],
  ['needs no position', undefined, '预订'],
])('lists the clinics near a selected place: %s', async (_, position, text) => {
  phoneIsAt(position)
  await openApp(`${pages}/teethClean/index?location=121.475,31.232`)
  await see('人民广场店')
  await see(text)
  await waitUntilGone('龙井山庄店')
  await tap('请输入门店名称')
  await waitForPage(`${pages}/search/index`)
  await see('人民广场店')
})

it('reports a missing position, and finds it on the next attempt', async () => {
  phoneIsAt()
  await openApp(`${pages}/teethClean/index`)
  for (const text of ['无法获取当前位置', '未定位']) await see(text)
  phoneIsAt(hangzhou)
  await tap('重试')
  await see('龙井山庄店')
})

it('edits and deletes the selected patient, also on the booking page, and keeps the dialog open if a deletion is refused', async () => {
  await openApp(`${pages}/details/index?stationCode=330106-1`)
  await tap('请选择预约人')
  await tap('3301** ******** *027')
  await tap('岚小栖 138****8000')
  await tap('编辑')
  await see('编辑证件')
  await type('请输入真实姓名', '岚栖')
  refuseOnce('/cps/member/modify', '姓名与证件不符')
  await tap('确认')
  await see('姓名与证件不符')
  await tap('确认')
  await waitUntilGone('岚小栖')
  expect(patients()).toMatchObject([{ name: '岚栖', gender: 'F', phone: '13800138000' }])
  await goBack()
  await tap('岚栖 138****8000')
  await tap('新增')
  await see('新增证件')
  await tap('取消')
  refuseOnce('/cps/member/del', '请稍后再试')
  await tap('删除')
  await tap(await see('确定要删除').then(() => document.querySelector('.van-popup [type=submit]')!))
  await see('请稍后再试')
  await tap(document.querySelector('.van-popup [type=submit]')!)
  await see('暂无预约人')
  await goBack()
  await see('请选择预约人')
})

it('creates no second order after a lost response, a return from the checkstand or a reload', async () => {
  travelToNewYork()
  await openApp(`${pages}/details/index?stationCode=330106-1`)
  await tap('请选择预约人')
  await tap('证件号：')
  await tap('更多')
  await tap('确认')
  await waitUntilGone('明天')
  await tap('立即预约')
  await waitForPage(`${pages}/createOrder/index`)
  const form = currentPage()
  await expectOneOrderDespiteLostResponse('立即支付', '/cps/teeth_cleaning/order_create')
  await openApp(form)
  await tap('立即支付')
  await see('余额支付')
  expect(createdOrders()).toHaveLength(1)
  // The member submits the open form again two days later.
  await goBack('navigateBack')
  vi.setSystemTime(Date.now() + 2 * 864e5)
  await tap('立即支付')
  await see('预约日期已过')
})
