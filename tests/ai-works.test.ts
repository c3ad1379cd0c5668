import { expect, it, vi } from 'vitest'
import { cards } from '../sandbox/ai-works'
import { ai } from '../sandbox/state/ai'
import { accounts } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import {
  currentPage,
  goBack,
  loseResponseOnce,
  waitForPage,
  openApp,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
  returnToApp,
  delayRequest,
} from './app'

const points = () => accounts.members[0].point
const page = () => document.querySelector('[data-page]:last-of-type') as HTMLElement
const button = (label: string, at = 0) =>
  vi.waitFor(() => {
    const found = [...page().querySelectorAll('button')].filter(
      one => one.textContent!.trim() === label,
    )[at]
    expect(found, label).toBeTruthy()
    return found
  })
const cardWith = (text: string) =>
  vi.waitFor(() => {
    const found = [...page().querySelectorAll<HTMLElement>('.card')].find(one =>
      one.textContent!.includes(text),
    )
    expect(found, text).toBeTruthy()
    return found!
  })
async function pay() {
  await tap('确认支付')
  await waitForPage('/app/pages/pay/result')
  await tap('完成')
}

it('sells a package once, however often the button is tapped, and lists its points in the log', async () => {
  const before = { orders: orders.list.length, point: points() }
  await openApp('/addon/zv_sora/pages/package')
  const buy = await button('立即充值')
  await tap(buy)
  await tap(buy)
  await pay()
  await waitForPage('/addon/zv_sora/pages/log')
  await see('+60')
  expect([orders.list.length, points()]).toEqual([before.orders + 1, before.point + 60])
  await tap('支出')
  await waitUntilGone('套餐充值')
  await scrollToEnd()
  await see('没有更多了')
})

it('shows the payment result after a reload during the payment, but not after a refused payment', async () => {
  const page = '/addon/ai_image/pages/package'
  await openApp(page)
  await tap(await button('立即充值'))
  await see('余额支付')
  accounts.members[0].balance = '1.00'
  await tap('确认支付')
  await see('余额不足')
  expect(currentPage()).toBe(page)
  accounts.members[0].balance = '888.00'
  const answer = delayRequest('/pay')
  await tap('确认支付')
  await openApp(currentPage())
  answer()
  await see('支付成功')
})

it.each(['未完成支付', '查看订单'])(
  'opens the order after an unpaid return from an outside payment: "%s"',
  async way => {
    const open = vi.spyOn(window, 'open').mockReturnValue(window)
    await openApp('/addon/zv_sora/pages/package')
    await tap(await button('立即充值'))
    await tap('支付宝')
    await tap('确认支付')
    await vi.waitFor(() => expect(open).toHaveBeenCalled())
    open.mockRestore()
    returnToApp()
    await tap(way)
    await waitForPage('/addon/zv_sora/pages/packageorder')
    await see('尝鲜包')
  },
)

it('asks a friend to pay for a package, and shows no goods list for it', async () => {
  await openApp('/addon/ai_image/pages/package')
  await tap(await button('立即充值'))
  await tap('找朋友帮忙付')
  await tap('确认支付')
  await see('实付金额')
  await waitUntilGone('种商品')
})

it('does not report an order without a response as failed', async () => {
  await openApp('/addon/zv_sora/pages/package')
  loseResponseOnce('zvsoraorder')
  await tap(await button('立即充值'))
  await tap('去查看')
  await waitForPage('/addon/zv_sora/pages/packageorder')
  await see('尝鲜包')
})

it('asks for the activation fee first if the service has to be activated', async () => {
  const answer = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await answer(url, init)
    if (!url.includes('zv_sora/config/getconfig')) return reply
    const { data } = await reply.json()
    return Response.json({ code: 1, msg: '', data: { ...data, need_buy_soft: '1' } })
  })
  await openApp('/addon/zv_sora/pages/package')
  await see('开通后可购买套餐')
  await waitUntilGone('立即充值')
  await tap('立 即 开 通 (支 付99.00 元)')
  await pay()
  await waitForPage('/addon/zv_sora/pages/index')
})

it('sells redemption codes, each of which can be redeemed once', async () => {
  await openApp('/addon/ai_image/pages/package')
  await tap(await button('立即购买'))
  await pay()
  await waitForPage('/addon/ai_image/pages/card')
  const [bought] = cards.list
  const line = await cardWith(bought.num!)
  await tap([...line.querySelectorAll('button')].at(-1)!)
  await see('操作成功')
  expect(bought.is_export).toBe(1)

  // The redemption page of the AI video service accepts the code, too.
  const before = points()
  await openApp('/addon/zv_sora/pages/verify')
  await tap('立即激活')
  await see('请输入卡密码')
  await type('请输入有效兑换码', 'a/b?c#d')
  await tap('立即激活')
  await see('卡密不存在')
  await type('请输入有效兑换码', bought.num!)
  const release = delayRequest(bought.num!)
  await tap('立即激活')
  await type('请输入有效兑换码', 'the next')
  release()
  await waitForPage('/addon/zv_sora/pages/log')
  expect(document.querySelector<HTMLInputElement>('[placeholder=请输入有效兑换码]')!.value).toBe(
    'the next',
  )
  expect(points()).toBe(before + bought.point)
  await openApp('/addon/ai_image/pages/verify')
  await type('请输入有效兑换码', bought.num!)
  await tap('立即激活')
  await see('卡密已被使用')
  expect(points()).toBe(before + bought.point)
})

it('plays a finished video, and removes one only after the server has deleted it', async () => {
  const [, finished] = ai.videos
  await openApp('/addon/zv_sora/pages/works/index')
  await tap((await cardWith(finished.prompt)).querySelector('button')!)
  await vi.waitFor(() =>
    expect(document.querySelector('.van-popup video')!.getAttribute('src')).toContain(
      finished.file_url,
    ),
  )
  await tap('关闭')
  for (const isRefused of [true, false]) {
    if (isRefused) refuseOnce('zvsoracreate', '请稍后再删')
    await tap((await cardWith(finished.prompt)).querySelector('.van-button')!)
    await tap(
      await vi.waitFor(() => [...document.querySelectorAll('[role=dialog] button')].at(-1)!),
    )
    if (isRefused) await see('请稍后再删')
  }
  await waitUntilGone(finished.prompt)
  expect(ai.videos).not.toContain(finished)
})

it('refreshes a picture in its own card, even if the card has moved in the list', async () => {
  const [running] = ai.pictures
  Object.assign(running, {
    model_id_name: '正在画的',
    due: { ...running.due, time: Date.now() + 60000 },
  })
  await openApp('/addon/zv_sora/pages/works/index?activeTab=image')
  const card = await cardWith('正在画的')
  running.due!.time = 0
  await tap(await button('刷新'))
  await see('生成完成')
  await vi.waitFor(() => expect(card.textContent).toContain('下载'))
})

it('deletes an HD video on the server', async () => {
  const { length } = ai.enhanced
  await openApp('/addon/zv_sora/pages/enhance')
  await tap(await button('删除'))
  await see('确定删除这条高清处理记录吗？')
  await tap(await vi.waitFor(() => [...document.querySelectorAll('[role=dialog] button')].at(-1)!))
  await see('删除成功')
  expect(ai.enhanced).toHaveLength(length - 1)
})

it("sends the inviting member's id, and lists orders and members by referral level", async () => {
  localStorage.setItem('app:pid', '7')
  const call = vi.spyOn(globalThis, 'fetch')
  await openApp('/addon/zv_sora/pages/fenxiao/index')
  await see('累计订单(个)56')
  expect(call.mock.calls.find(([url]) => String(url).includes('checkfenxiao'))![1]!.body).toContain(
    '7',
  )
  await tap('查看订单')
  await see('佣金: 9.80')
  await tap('二级订单')
  await see('佣金: 2.94')
  await waitUntilGone('佣金: 9.80')
  await goBack()
  await tap('查看成员')
  await see('1单')
})

it('shares a short link that identifies the member', async () => {
  await openApp('/addon/zv_sora/pages/fenxiao/share')
  await tap('推广方式')
  await see('#小程序://岚栖优选/...k3Xq')
})
