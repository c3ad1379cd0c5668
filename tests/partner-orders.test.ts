import { expect, it, onTestFinished, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { accounts, signIn } from '../sandbox/state/members'
import { markPaid, orders } from '../sandbox/state/orders'
import { addPartnerOrder, applyDueChanges } from '../sandbox/state/partner-orders'
import type { CpsOrder } from '@/api/cps'
import { partnerServices } from '@/config/partner-services'
import { pageUrl } from '@/platform/urls'
import {
  currentPage,
  delayResponse,
  demoMember,
  loseResponseOnce,
  openApp,
  payFromBalance,
  pressBackKey,
  recordRequests,
  refuseOnce,
  scrollToEnd,
  see,
  sleep,
  tap,
  tapByLabel,
  type,
  waitForPage,
  waitUntilGone,
} from './app'

const flowerOrders = '/addon/cps/pages/order/index?channel=fresh-flower'
const cleaningOrders = '/addon/cps/pages/order/index?channel=dry-cleaned'
const orderPage = '/addon/cps/pages/order_detail/index'
const flowerChannel = 15
/** IDs of the demo member's orders for flowers and for dry cleaning, by their status. */
const flowers = { unpaid: 6001, awaitsDelivery: 6003, completed: 6005 }
const cleaning = { unpaid: 6002, inProgress: 6004, completed: 6006 }

const findOrder = (id: number) => orders.list.find(({ order_id }) => order_id === id)!
const cards = () => [...document.querySelectorAll('article')]
const findCard = async (orderNo: string) => (await see(orderNo)).closest('article')!
/** Returns the button with this text on the card of an order, or undefined. */
const findButton = async (orderNo: string, text: string) =>
  [...(await findCard(orderNo)).querySelectorAll('button')].find(button =>
    button.textContent!.includes(text),
  )
const tapButton = async (orderNo: string, text: string) => tap((await findButton(orderNo, text))!)
const selectTab = async (name: string) =>
  tap(
    await vi.waitUntil(() =>
      [...document.querySelectorAll('[role=tab]')].find(
        ({ textContent }) => textContent!.trim() === name,
      ),
    ),
  )

it('lists only the orders of one service', async () => {
  const requests = recordRequests('/cps/order_list')
  await openApp(cleaningOrders)
  await see(orderNumber(cleaning.inProgress))
  await see('共2件，实付款￥78.00')
  await waitUntilGone(orderNumber(flowers.unpaid))
  const allStatuses = '1,2,3,5,6'
  const cleaningChannel = '14'
  expect(requests.map(({ data }) => data)).toEqual([
    { page: '1', limit: '20', status: allStatuses, channelId: cleaningChannel },
  ])
})

it('shows an order with the picture of its goods', async () => {
  await openApp(cleaningOrders)
  const completedOrder = await findCard(orderNumber(cleaning.completed))
  expect(completedOrder.querySelector('img')!.src).toContain('/static/dryCleaningShop/xz.png')
})

it('does not offer to cancel an order in progress', async () => {
  await openApp(cleaningOrders)
  expect(await findButton(orderNumber(cleaning.unpaid), '取消订单')).toBeDefined()
  expect(await findButton(orderNumber(cleaning.inProgress), '取消订单')).toBeUndefined()
})

it('reports that an order has not been shipped yet', async () => {
  await openApp(cleaningOrders)
  await tapButton(orderNumber(cleaning.unpaid), '查看物流')
  await see('暂无物流信息')
})

it('opens a cleaning order with its pickup and return addresses, without repeating the street', async () => {
  await openApp(cleaningOrders)
  await tap('羽绒服精洗')
  await waitForPage(`${orderPage}?id=${cleaning.unpaid}&channel=dry-cleaned`)
  for (const recipient of ['岚小栖 13800138000', '林爷爷 13900001111']) await see(recipient)
  // The server sends the street of the second address twice: alone and in the full address.
  expect(document.body.textContent!.match(/鲁迅中路/g)).toHaveLength(1)
})

it('shows no greeting card in a cleaning order', async () => {
  await openApp(`${orderPage}?id=${cleaning.unpaid}&channel=dry-cleaned`)
  await see('请尽快完成支付')
  await see('¥59.00')
  const greetingInFlowerOrders = '贺卡信息'
  await waitUntilGone(greetingInFlowerOrders)
})

it("refreshes the list when the member returns from an order's page", async () => {
  const order = findOrder(cleaning.unpaid)
  await openApp(cleaningOrders)
  await tap('羽绒服精洗')
  await see('请尽快完成支付')

  // Meanwhile, the order is paid on another phone, and the clothes arrive at the cleaner's.
  markPaid(order, 'balancepay', '余额支付')
  const afterArrival = Infinity
  applyDueChanges(order, afterArrival)
  await tapByLabel('返回')
  await vi.waitFor(async () => {
    const card = await findCard(order.order_no)
    expect(card.textContent).toContain('清洗中')
  })
})

const checkstand = '/addon/pay/pages/checkstand/checkstand'
const servicesWithOrderList = Object.entries(partnerServices)
  // `sinopec` has no list of its own: its orders are in that of `cheer`.
  .filter(([mold]) => mold !== 'sinopec')
  .map(([mold, { channelId = 'refuelling' as const, orderList }]) => ({
    mold,
    channelId,
    listPage: pageUrl(orderList.url, orderList.param),
    // Utility bills have a payment channel of their own.
    paymentChannel: mold === 'live' ? 'h5_cps' : 'cps',
    // Orders for sights open with this button, all others with a tap on their card.
    detailsButton: mold === 'ticket' ? '查看凭证' : undefined,
  }))
/** Adds an unpaid order of this service, with the data that any of the services may need. */
const addUnpaidOrder = (channelId: (typeof servicesWithOrderList)[number]['channelId']) =>
  addPartnerOrder(demoMember(), '9.00', {
    channelId,
    showId: 101,
    items: [],
    extension: {},
    productList: { phoneNumber: '13800138000' },
  }).order_no

it.each(servicesWithOrderList)(
  'opens the payment of an unpaid order from the order list: $mold',
  async ({ mold, channelId, listPage, paymentChannel }) => {
    const orderNo = addUnpaidOrder(channelId)
    await openApp(listPage)
    await tapButton(orderNo, '去支付')
    await waitForPage(`${checkstand}?orderNo=${orderNo}&channel=${paymentChannel}&mold=${mold}`)
  },
)

it.each(servicesWithOrderList)(
  "pays an order from the order's own page, and then lists it without a payment button: $mold",
  async ({ mold, channelId, listPage, paymentChannel, detailsButton }) => {
    const orderNo = addUnpaidOrder(channelId)
    await openApp(listPage)
    if (detailsButton) await tapButton(orderNo, detailsButton)
    else await tap(await findCard(orderNo))
    const titleOfOrderList = '我的订单'
    await waitUntilGone(titleOfOrderList)

    await tap('去支付')
    await waitForPage(`${checkstand}?orderNo=${orderNo}&channel=${paymentChannel}&mold=${mold}`)
    await payFromBalance()
    await waitForPage(listPage)
    expect(await findButton(orderNo, '去支付')).toBeUndefined()
  },
)

/** Opens the dialog that cancels the only order on the tab 待配送. */
async function startToCancelFlowers() {
  await openApp(flowerOrders)
  await selectTab('待配送')
  await waitUntilGone(orderNumber(flowers.unpaid))
  await tapButton(orderNumber(flowers.awaitsDelivery), '取消订单')
}

it('keeps the confirmation dialog open if the server refuses to cancel an order', async () => {
  await startToCancelFlowers()
  refuseOnce('flower/order_cancel', '商家已接单')
  await tap('确定')
  await see('商家已接单')
  await see('您确定要取消订单？')
})

it('keeps the dialog of another order open if an earlier cancellation gets no response', async () => {
  await openApp(flowerOrders)
  loseResponseOnce('flower/order_cancel')
  const releaseResponse = delayResponse('flower/order_cancel')
  const question = '您确定要取消订单？'
  await tapButton(orderNumber(flowers.awaitsDelivery), '取消订单')
  await tap('确定')
  await pressBackKey()
  await waitUntilGone(question)

  await tapButton(orderNumber(flowers.unpaid), '取消订单')
  await see(question)
  releaseResponse()
  await see('服务繁忙')
  const timeToCloseDialog = 100
  await sleep(timeToCloseDialog)
  await see(question)
})

it('refunds a cancelled order, and removes it from the tab of its old status', async () => {
  const order = findOrder(flowers.awaitsDelivery)
  const balanceWithRefund = Number(demoMember().balance) + Number(order.order_money)
  await startToCancelFlowers()
  await tap('确定')
  await see('取消成功')
  const emptyTab = '暂无数据'
  await see(emptyTab)
  const cancelled = 6
  expect(order.more.status).toBe(cancelled)
  expect(Number(demoMember().balance)).toBe(balanceWithRefund)
})

it('loads 20 orders first, and the others when the member scrolls to the end', async () => {
  const newOrders = 22
  for (let count = 0; count < newOrders; count++)
    addPartnerOrder(demoMember(), '9.00', { channelId: flowerChannel })
  await openApp(flowerOrders)
  await vi.waitFor(() => expect(cards()).toHaveLength(20))
  await scrollToEnd()
  await see('没有更多数据了...')
  const earlierOrders = Object.keys(flowers).length
  expect(cards()).toHaveLength(newOrders + earlierOrders)
})

it('shows an order without its items if they cannot be parsed', async () => {
  const truncatedJson = '{"orderItems'
  findOrder(flowers.completed).more.jsonExtension = truncatedJson
  await openApp(flowerOrders)
  await see('共0件，实付款￥258.00')
})

it('shows the items of an order even if the server returns them as an object instead of a string', async () => {
  findOrder(flowers.awaitsDelivery).more.jsonExtension = {
    orderItems: [{ productName: '郁金香', discountPrice: 12.5, count: 2 }],
  }
  await openApp(flowerOrders)
  await see('郁金香')
  await see('￥12.50')
})

it('requests orders only after the tabs have loaded, and loads both when the member taps 全部', async () => {
  const requests = recordRequests('/cps/order_list')
  refuseOnce('order_status', '系统繁忙')
  await openApp(flowerOrders)
  await see('系统繁忙')
  expect(requests).toEqual([])

  // The tab 全部 is always there. All others, such as 待配送, come from the server.
  await selectTab('全部')
  await see('待配送')
  await see(orderNumber(flowers.unpaid))
})

it('lists the orders of the member whose token is in the link, after a confirmation', async () => {
  const [, otherMember] = accounts.members
  const { order_no } = addPartnerOrder(otherMember, '9.00', { channelId: flowerChannel })
  await openApp(`${flowerOrders}&token=${signIn(otherMember)}`, { signedIn: false })
  const confirmSignIn = '确定'
  await tap(confirmSignIn)
  await see(order_no)
  expect(cards()).toHaveLength(1)
})

it.each([
  { isCopied: true, message: '复制成功' },
  { isCopied: false, message: '复制失败' },
])(
  "copies an order number with the browser's older command if the clipboard is blocked, and shows the result: $message",
  async ({ isCopied, message }) => {
    await openApp(flowerOrders)
    vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(
      new Error('Write permission denied'),
    )
    // `execCommand` copies the selected text, so the app selects the number in a text field.
    let copiedText = ''
    document.execCommand = () => {
      copiedText = document.querySelector<HTMLTextAreaElement>('body > textarea')!.value
      return isCopied
    }
    await tapButton(orderNumber(flowers.awaitsDelivery), '复制')
    await see(message)
    expect(copiedText).toBe(orderNumber(flowers.awaitsDelivery))
    // A tap on the copy button must not open the order, unlike a tap elsewhere on its card.
    expect(currentPage()).toBe(flowerOrders)
  },
)

it('shows the greeting of a flower order', async () => {
  findOrder(flowers.awaitsDelivery).more.extension = { cardInfo: '生日快乐' }
  await openApp(`${orderPage}?id=${flowers.awaitsDelivery}&channel=fresh-flower`)
  await see('生日快乐')
})

it('shows an order even if its address fails to load, with a retry unless the address was deleted', async () => {
  const deletedAddressId = 99
  findOrder(flowers.awaitsDelivery).more.extension = { recAddressId: deletedAddressId }
  refuseOnce('member/address', '系统异常', 500)
  await openApp(`${orderPage}?id=${flowers.awaitsDelivery}&channel=fresh-flower`)
  await see('向日葵花束')
  await tap('加载失败，点击重试')

  // The server now replies that the address does not exist, so there is nothing to retry.
  await see('收货地址不存在')
  await waitUntilGone('加载失败，点击重试')
  await waitUntilGone('邮寄地址')
})

// ---- settings of order pages that a new service can use ----

/**
 * Replaces a page of the app by one that shows the component from `load`. The tests below need this
 * for combinations of settings that no service of the app uses yet.
 */
function replacePage(
  page: string,
  load: () => Promise<{ component: any; props: object; slot?: (slotProps: any) => unknown }>,
) {
  vi.doMock(page, async () => {
    const { h } = await import('vue')
    const { component, props, slot = () => [] } = await load()
    return { default: { render: () => h(component, props, slot) } }
  })
  onTestFinished(() => void vi.doUnmock(page))
}

/**
 * Opens the order list of an invented service. The list contains one order, which the member can
 * cancel after entering a reason. The request for the list's tabs never gets a response.
 */
async function openOrdersOfInventedService() {
  const order = {
    id: 1,
    orderNo: 'A1',
    tradeNo: '',
    status: 1,
    statusName: '待揽收',
    payAmount: '8',
    productList: '{"cargo":"书籍"}',
  }
  const neverLoads = () => new Promise<never>(() => {})
  const source = {
    states: neverLoads,
    orders: vi.fn(async () => ({ data: { data: [order], total: 1 } })),
  }
  const sendCancellation = vi.fn(async () => ({ code: 1, msg: '已取消', data: null }))
  replacePage('@/addon/cps/pages/order/index.vue', async () => ({
    component: (await import('@/components/order/channel-orders.vue')).default,
    props: {
      source,
      all: '',
      cancel: { when: () => true, send: sendCancellation, needsReason: true },
    },
    slot: ({ product }) => product.cargo,
  }))

  await openApp('/addon/cps/pages/order/index')
  return { order, requestOrders: source.orders, sendCancellation }
}

it('lists the orders of a service before its tabs have loaded, if the service accepts an empty status', async () => {
  const { requestOrders } = await openOrdersOfInventedService()
  await see('书籍')
  await see('待揽收')
  expect(requestOrders).toHaveBeenCalledWith({ page: 1, limit: 20, status: '' })
})

it('requires a reason for a cancellation if the service needs one', async () => {
  const { order, sendCancellation } = await openOrdersOfInventedService()
  await tap('取消订单')
  await tap('确定')
  await see('请输入取消原因')
  await type('请输入内容', '不寄了')
  await tap('确定')
  await see('已取消')
  expect(sendCancellation.mock.calls).toEqual([[order, '不寄了']])
})

it('clears the reason for a cancellation when the dialog opens again', async () => {
  await openOrdersOfInventedService()
  await tap('取消订单')
  await type('请输入内容', '不寄了')
  const closeDialog = '取消'
  await tap(closeDialog)
  await tap('取消订单')
  const reasonField = document.querySelector<HTMLTextAreaElement>('[placeholder=请输入内容]')
  await vi.waitFor(() => expect(reasonField!.value).toBe(''))
})

/**
 * Opens a flower order on a page that can cancel orders. `channel-order-detail` supports this, but
 * no page of the app uses it yet.
 */
async function openOrderPageWithCancellation() {
  replacePage('@/addon/cps/pages/order_detail/index.vue', async () => {
    const { cancelFlowerOrder, getCpsOrderInfo } = await import('@/api/cps')
    const awaitsDelivery = 2
    const cancel = {
      when: ({ status }: CpsOrder) => Number(status) === awaitsDelivery,
      send: ({ id }: CpsOrder) => cancelFlowerOrder(id),
    }
    return {
      component: (await import('@/components/order/channel-order-detail.vue')).default,
      props: { get: getCpsOrderInfo, cancel },
    }
  })
  await openApp(`${orderPage}?id=${flowers.awaitsDelivery}&channel=fresh-flower`)
}

it('shows the new status after an order was cancelled on its own page', async () => {
  await openOrderPageWithCancellation()
  await tap('取消订单')
  await tap('确定')
  await see('已取消')
})
