import { expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { coupons } from '../sandbox/state/coupons'
import {
  demoMember,
  getLocalItem,
  goBack,
  openApp,
  pickFileOnce,
  scrollToEnd,
  see,
  tap,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const countOnPage = (text: string) => document.body.textContent!.split(text).length - 1
const tapPortrait = () => tap(document.querySelector('[aria-label=更换头像]')!)
const portraitOnPage = () =>
  document.querySelector('[aria-label=更换头像] img')!.getAttribute('src')

it('saves each profile change at once, but no blank name and no empty picture', async () => {
  const member = demoMember()
  await openApp('/app/pages/member/personal')

  await tap('岚小栖')
  await type('请输入名字', '  ')
  await tap('确定')
  await see('名字不能为空')
  expect(member.nickname).toBe('岚小栖')
  await type('请输入名字', '小栖')
  await tap('确定')
  await see('保存成功')
  await waitUntilGone('修改名字')
  await see('小栖')
  expect(member.nickname).toBe('小栖')

  await tap('女')
  // Without a birthday, the date picker starts with the current day.
  await tap('2000-01-01')
  await tap('确认')
  await vi.waitFor(() => expect(member).toMatchObject({ sex: 2, birthday: dateInDays(0) }))

  const oldPortrait = member.headimg
  pickFileOnce('empty.png', { content: '' })
  await tapPortrait()
  await see('请选择文件')
  expect(member.headimg).toBe(oldPortrait)
  pickFileOnce('face.png')
  await tapPortrait()
  await vi.waitFor(() => expect(portraitOnPage()).toContain('face.png'))
  expect(member.headimg).toContain('face.png')
})

it('copies the invitation code, and lists all members who have used it', async () => {
  await openApp('/addon/shop/pages/recommend/recommend')
  await see('LX1001')
  await tap('复制')
  await see('已复制')
  expect(await navigator.clipboard.readText()).toBe('LX1001')

  await see('已邀请34人')
  await tap('查看更多')
  await waitForPage('/addon/shop/pages/recommend/invite-list')
  const listedPhoneNumbers = () =>
    document
      .querySelector('[data-page="addon/shop/pages/recommend/invite-list"]')!
      .textContent!.match(/13\d\*{4}\d{4}/g)
  await vi.waitFor(() => expect(listedPhoneNumbers()).toHaveLength(30))
  await scrollToEnd()
  await see('没有更多了')
  expect(listedPhoneNumbers()).toHaveLength(34)
})

it('filters coupons by status and type, and no longer lists a coupon after it was used', async () => {
  await openApp('/addon/shop/pages/member/my_coupon')
  await see('满800元可用')
  await tap('已过期(13)')
  await see('每周回馈券')
  await scrollToEnd()
  await see('没有更多了')
  expect(countOnPage('每周回馈券')).toBe(13)
  expect(countOnPage('去使用'), 'buttons to use an expired coupon').toBe(0)
  await tap('新人券')
  await see('暂无优惠券')

  // The button of a valid coupon opens its goods, where the member uses it.
  await tap('可使用(3)')
  await see('无门槛')
  await tap('去使用')
  await waitForPage('/addon/shop/pages/goods/list?coupon_id=2')
  coupons.claimed.find(({ coupon_id }) => coupon_id === 2)!.is_used = true
  await goBack()
  await see('可使用(2)')
  await waitUntilGone('无门槛')
})

it('gives points for the daily check-in only once', async () => {
  const member = demoMember()
  const pointsWithReward = member.point + 10
  await openApp('/app/pages/member/sign_in')
  await see('已连续签到3天')
  await tap('立即签到')
  await see('签到成功，积分+10')
  await see('已连续签到4天')
  await see(`我的积分 ${pointsWithReward}`)

  // Neither the button nor a request from another phone counts a second check-in.
  await tap('今日已签到')
  const { signToday } = await import('@/api/membership')
  await expect(signToday()).rejects.toMatchObject({ msg: '今天已签到，明天再来吧' })
  expect(member.point).toBe(pointsWithReward)
})

it('stores the record ID of a personal form only until the form is saved', async () => {
  await openApp('/app/pages/member/personal_form?form_record_id=700')
  await vi.waitFor(() =>
    expect(document.querySelector<HTMLInputElement>('[placeholder=请输入真实姓名]')!.value).toBe(
      '林小栖',
    ),
  )
  expect(getLocalItem('personalFormRecordId')).toBe('700')
  await tap('保存资料')
  await waitForPage('/app/pages/index/diy_form_result?record_id=700')
  expect(getLocalItem('personalFormRecordId')).toBeNull()
})

it.each(['/addon/shop/pages/point/index', '/app/pages/member/sign_in'])(
  'updates the points when the member returns to %s',
  async path => {
    await openApp(path)
    await tap('1260')
    await waitForPage('/app/pages/member/point')
    demoMember().point = 960
    await goBack()
    await waitForPage(path)
    await see('960')
  },
)
