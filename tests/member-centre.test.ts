import { expect, it, vi } from 'vitest'
import { coupons } from '../sandbox/state/coupons'
import { accounts } from '../sandbox/state/members'
import { goBack, waitForPage, openApp, scrollToEnd, see, waitUntilGone, tap, type } from './app'

const count = (pattern: RegExp) => document.body.textContent!.match(pattern)?.length ?? 0

/** Makes the next file picker return a picture with this content. */
const pick = (...content: string[]) =>
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    Object.defineProperty(this, 'files', {
      value: [new File(content, 'face.png', { type: 'image/png' })],
    })
    this.onchange?.(new Event('change'))
  })

it('saves each profile change at once, and keeps the old value if the change is refused', async () => {
  const [member] = accounts.members
  await openApp('/app/pages/member/personal')
  await tap('岚小栖')
  await type('请输入名字', '  ')
  await tap('确定')
  await see('名字不能为空')
  await type('请输入名字', '小栖')
  await tap('确定')
  await see('保存成功')
  await waitUntilGone('修改名字')
  await see('小栖')
  await tap('女')
  await tap('2000-01-01')
  await tap('确认')
  await vi.waitFor(() =>
    expect(member).toMatchObject({
      nickname: '小栖',
      sex: 2,
      birthday: expect.stringMatching(/^\d{4}-\d\d-\d\d$/),
    }),
  )

  const { headimg } = member
  pick()
  await tap(document.querySelector('[aria-label=更换头像]')!)
  await see('请选择文件')
  expect(member.headimg).toBe(headimg)
  pick('picture')
  await tap(document.querySelector('[aria-label=更换头像]')!)
  await vi.waitFor(() =>
    expect(document.querySelector('[aria-label=更换头像] img')!.getAttribute('src')).toContain(
      'face.png',
    ),
  )
  expect(member.headimg).toContain('face.png')
})

it('copies the invitation code, and lists the members who have used it', async () => {
  await openApp('/addon/shop/pages/recommend/recommend')
  await see('LX1001')
  await see('已邀请34人')
  await tap('复制')
  await see('已复制')
  expect(await navigator.clipboard.readText()).toBe('LX1001')
  await tap('查看更多')
  await waitForPage('/addon/shop/pages/recommend/invite-list')
  const page = () =>
    document.querySelector('[data-page="addon/shop/pages/recommend/invite-list"]')!.textContent!
  await vi.waitFor(() => expect(page().match(/13\d\*{4}\d{4}/g)).toHaveLength(30))
  await scrollToEnd()
  await see('没有更多了')
  expect(page().match(/13\d\*{4}\d{4}/g)).toHaveLength(34)
})

it('shows coupons by status and type, and leads from a coupon to its goods', async () => {
  await openApp('/addon/shop/pages/member/my_coupon')
  await see('满800元可用')
  await tap('已过期(13)')
  await see('每周回馈券')
  await scrollToEnd()
  await see('没有更多了')
  expect([count(/每周回馈券/g), count(/去使用/g)]).toEqual([13, 0])
  await tap('新人券')
  await see('暂无优惠券')
  await tap('可使用(3)')
  await see('无门槛')
  await tap('去使用')
  await waitForPage('/addon/shop/pages/goods/list?coupon_id=2')
  coupons.claimed.find(({ coupon_id }) => coupon_id === 2)!.is_used = true
  await goBack()
  await see('可使用(2)')
  await waitUntilGone('无门槛')
})

it('counts the daily check-in only once', async () => {
  await openApp('/app/pages/member/sign_in')
  await see('已连续签到3天')
  await tap('立即签到')
  await see('签到成功，积分+10')
  await see('已连续签到4天')
  await see('我的积分 1270')
  await tap('今日已签到')
  const { signToday } = await import('@/api/membership')
  await expect(signToday()).rejects.toMatchObject({ msg: '今天已签到，明天再来吧' })
  expect(accounts.members[0].point).toBe(1270)
})

it('stores the record id of a personal form only while the form is open', async () => {
  await openApp('/app/pages/member/personal_form?form_record_id=700')
  await vi.waitFor(() =>
    expect(document.querySelector<HTMLInputElement>('[placeholder=请输入真实姓名]')!.value).toBe(
      '林小栖',
    ),
  )
  expect(localStorage.getItem('app:personalFormRecordId')).toBe('"700"')
  await tap('保存资料')
  await waitForPage('/app/pages/index/diy_form_result?record_id=700')
  expect(localStorage.getItem('app:personalFormRecordId')).toBeNull()
})

it.each(['/addon/shop/pages/point/index', '/app/pages/member/sign_in'])(
  'shows the current points after returning to %s',
  async path => {
    await openApp(path)
    await tap('1260')
    await waitForPage('/app/pages/member/point')
    accounts.members[0].point = 960
    await goBack()
    await waitForPage(path)
    await see('960')
  },
)
