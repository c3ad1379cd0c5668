import { expect, it, vi } from 'vitest'
import { cards } from '../sandbox/ai-works'
import { ai } from '../sandbox/state/ai'
import { orders } from '../sandbox/state/orders'
import { site } from '../sandbox/state/site'
import {
  currentPage,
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
  demoMember,
  setLocalItem,
  sleep,
  recordRequests,
  finishAiWork,
} from './app'

const topPage = () => document.querySelector('[data-page]:last-of-type') as HTMLElement
/** Waits for the first button of the top page with exactly this text. */
const findButton = (text: string) =>
  vi.waitFor(() => {
    const found = [...topPage().querySelectorAll('button')].find(
      button => button.textContent!.trim() === text,
    )
    expect(found, text).toBeTruthy()
    return found!
  })
const findCard = (text: string) =>
  vi.waitFor(() => {
    const found = [...topPage().querySelectorAll<HTMLElement>('.card')].find(card =>
      card.textContent!.includes(text),
    )
    expect(found, text).toBeTruthy()
    return found!
  })
/** Taps the last button of the open dialog, which confirms it. */
const confirmDialog = async () =>
  tap(await vi.waitFor(() => [...document.querySelectorAll('[role=dialog] button')].at(-1)!))
async function payOrder() {
  await tap('确认支付')
  await waitForPage('/app/pages/pay/result')
  await tap('完成')
}

it('sells a package once if the button is tapped twice, and lists its points in the log', async () => {
  const pointsInPackage = 60
  const { length: ordersBefore } = orders.list
  const { point: pointsBefore } = demoMember()
  await openApp('/addon/zv_sora/pages/package')
  const buyButton = await findButton('立即充值')
  await tap(buyButton)
  await tap(buyButton)
  await payOrder()
  await waitForPage('/addon/zv_sora/pages/log')
  await see(`+${pointsInPackage}`)
  expect(orders.list).toHaveLength(ordersBefore + 1)
  expect(demoMember().point).toBe(pointsBefore + pointsInPackage)
})

it('lists only spent points in the log if the member selects this', async () => {
  await openApp('/addon/zv_sora/pages/log')
  await see('套餐充值')
  await tap('支出')
  await waitUntilGone('套餐充值')
  await scrollToEnd()
  await see('没有更多了')
  expect(document.body.textContent).not.toContain('套餐充值')
})

const packagePage = '/addon/ai_image/pages/package'

it('stays on the page of the packages if the balance is too low', async () => {
  await openApp(packagePage)
  await tap(await findButton('立即充值'))
  await see('余额支付')
  demoMember().balance = '1.00'
  await tap('确认支付')
  await see('余额不足')
  expect(currentPage()).toBe(packagePage)
})

it('shows the payment result even if the app is reloaded during the payment', async () => {
  await openApp(packagePage)
  await tap(await findButton('立即充值'))
  await see('余额支付')
  const releasePayment = delayRequest('/pay')
  await tap('确认支付')
  const reload = () => openApp(currentPage())
  await reload()
  releasePayment()
  await see('支付成功')
})

it.each(['未完成支付', '查看订单'])(
  'opens the order if the member returns from an outside payment page without paying, and taps "%s"',
  async dialogButton => {
    const openWindow = vi.spyOn(window, 'open').mockReturnValue(window)
    await openApp('/addon/zv_sora/pages/package')
    await tap(await findButton('立即充值'))
    await tap('支付宝')
    await tap('确认支付')
    await vi.waitFor(() => expect(openWindow).toHaveBeenCalled())
    openWindow.mockRestore()
    returnToApp()
    await tap(dialogButton)
    await waitForPage('/addon/zv_sora/pages/packageorder')
    await see('尝鲜包')
  },
)

it('opens the page that asks a friend to pay for a package, without a list of goods', async () => {
  await openApp('/addon/ai_image/pages/package')
  await tap(await findButton('立即充值'))
  await tap('找朋友帮忙付')
  await tap('确认支付')
  await see('实付金额')
  await waitUntilGone('种商品')
})

it('offers to look up a package order that got no response, instead of reporting a failure', async () => {
  await openApp('/addon/zv_sora/pages/package')
  loseResponseOnce('zvsoraorder')
  await tap(await findButton('立即充值'))
  await see('去查看')
  await waitUntilGone('服务繁忙')
  await tap('去查看')
  await waitForPage('/addon/zv_sora/pages/packageorder')
  await see('尝鲜包')
})

it('asks for the activation fee first if the service has to be activated', async () => {
  site.replies = { 'GET /zv_sora/config/getconfig': { need_buy_soft: '1' } }
  await openApp('/addon/zv_sora/pages/package')
  await see('开通后可购买套餐')
  await waitUntilGone('立即充值')
  await tap('立 即 开 通 (支 付99.00 元)')
  await payOrder()
  await waitForPage('/addon/zv_sora/pages/index')
})

it('sells redemption codes, which the member can mark as given away', async () => {
  await openApp(packagePage)
  await tap(await findButton('立即购买'))
  await payOrder()
  await waitForPage('/addon/ai_image/pages/card')
  const [soldCode] = cards.list
  await findCard(soldCode.num!)
  await tap(await findButton('分配'))
  await see('操作成功')
  expect(soldCode.is_export).toBe(1)
})

const codeField = '请输入有效兑换码'
/** Opens the page where members redeem codes, and submits this code. */
async function redeemCode(service: 'zv_sora' | 'ai_image', code: string) {
  await openApp(`/addon/${service}/pages/verify`)
  await type(codeField, code)
  await tap('立即激活')
}

it('redeems a code once, whichever AI service it was sold for', async () => {
  const { point: pointsBefore } = demoMember()
  const code = cards.list.find(({ area, is_use }) => area === 'ai_image' && !is_use)!
  await redeemCode('zv_sora', code.num!)
  await waitForPage('/addon/zv_sora/pages/log')
  expect(demoMember().point).toBe(pointsBefore + code.point)

  await redeemCode('ai_image', code.num!)
  await see('卡密已被使用')
  expect(demoMember().point).toBe(pointsBefore + code.point)
})

it('rejects a missing and an unknown redemption code', async () => {
  await redeemCode('zv_sora', '')
  await see('请输入卡密码')
  const codeWithSpecialCharacters = 'a/b?c#d'
  await redeemCode('zv_sora', codeWithSpecialCharacters)
  await see('卡密不存在')
})

it('keeps a second redemption code that was typed while the first one was being redeemed', async () => {
  const code = cards.list.find(({ is_use }) => !is_use)!
  const releaseFirstCode = delayRequest(code.num!)
  await redeemCode('zv_sora', code.num!)
  await type(codeField, 'the next')
  releaseFirstCode()
  await waitForPage('/addon/zv_sora/pages/log')
  const field = document.querySelector<HTMLInputElement>(`[placeholder=${codeField}]`)!
  expect(field.value).toBe('the next')
})

it('plays a finished video', async () => {
  const [, finished] = ai.videos
  await openApp('/addon/zv_sora/pages/works/index')
  const playButton = (await findCard(finished.prompt)).querySelector('button')!
  await tap(playButton)
  await vi.waitFor(() => {
    const video = document.querySelector('.van-popup video')!
    expect(video.getAttribute('src')).toContain(finished.file_url)
  })
})

it('removes a video from the list only after the server has deleted it', async () => {
  const [, finished] = ai.videos
  async function deleteVideo() {
    const deleteButton = (await findCard(finished.prompt)).querySelector('.van-button')!
    await tap(deleteButton)
    await confirmDialog()
  }
  await openApp('/addon/zv_sora/pages/works/index')
  refuseOnce('zvsoracreate', '请稍后再删')
  await deleteVideo()
  await see('请稍后再删')
  await findCard(finished.prompt)

  await deleteVideo()
  await waitUntilGone(finished.prompt)
  expect(ai.videos).not.toContain(finished)
})

const runningPictureName = '正在画的'
/** Opens the list of pictures, and returns its first picture, which is still being generated. */
async function openRunningPicture() {
  const [running] = ai.pictures
  running.model_id_name = runningPictureName
  running.due!.time = Infinity
  await openApp('/addon/zv_sora/pages/works/index?activeTab=image')
  await findCard(runningPictureName)
  return running
}

it('refreshes a running picture on demand, and offers its download in the same card', async () => {
  const running = await openRunningPicture()
  const card = await findCard(runningPictureName)
  expect(card.textContent).not.toContain('下载')
  finishAiWork(running)
  await tap(await findButton('刷新'))
  await see('生成完成')
  await vi.waitFor(() => expect(card.textContent).toContain('下载'))
})

it('shows a picture as finished even if the list was reloaded while its status was being requested', async () => {
  const running = await openRunningPicture()
  const releaseStatusRequest = delayRequest(`/query/${running.id}`)
  await tap(await findButton('刷新'))

  // The return to the app reloads the list.
  const listRequests = recordRequests('image')
  returnToApp()
  await vi.waitUntil(() => listRequests.length)
  const timeToRender = 100
  await sleep(timeToRender)

  finishAiWork(running)
  releaseStatusRequest()
  await see('生成完成')
  await vi.waitFor(async () => {
    const card = await findCard(runningPictureName)
    expect(card.textContent).toContain('下载')
  })
})

it('deletes an HD video on the server after a confirmation', async () => {
  const { length: videosBefore } = ai.enhanced
  await openApp('/addon/zv_sora/pages/enhance')
  await tap(await findButton('删除'))
  await see('确定删除这条高清处理记录吗？')
  expect(ai.enhanced).toHaveLength(videosBefore)
  await confirmDialog()
  await see('删除成功')
  expect(ai.enhanced).toHaveLength(videosBefore - 1)
})

it('reports the inviting member when the page for referrals opens', async () => {
  const invitingMember = 7
  setLocalItem('pid', String(invitingMember))
  const referralRequests = recordRequests('checkfenxiao')
  await openApp('/addon/zv_sora/pages/fenxiao/index')
  await vi.waitFor(() =>
    expect(referralRequests.map(({ data }) => data)).toEqual([{ pid: invitingMember }]),
  )
})

it('lists the orders of referred members by referral level', async () => {
  const [firstLevelOrder, secondLevelOrder] = ['佣金: 9.80', '佣金: 2.94']
  await openApp('/addon/zv_sora/pages/fenxiao/index')
  await tap('查看订单')
  await see(firstLevelOrder)
  await tap('二级订单')
  await see(secondLevelOrder)
  await waitUntilGone(firstLevelOrder)
})

it('shows the number of orders in total, and for each referred member', async () => {
  await openApp('/addon/zv_sora/pages/fenxiao/index')
  await see('累计订单(个) 56')
  await tap('查看成员')
  await see('1单')
})

it('requests a short link that identifies the member, and shows its beginning and end', async () => {
  const linkRequests = recordRequests('getshortlink')
  await openApp('/addon/zv_sora/pages/fenxiao/share')
  await tap('推广方式')
  await see('#小程序://岚栖优选/...k3Xq')
  const { member_id } = demoMember()
  expect(linkRequests[0].data.path).toBe(`/app/pages/index/index?mid=${member_id}`)
})
