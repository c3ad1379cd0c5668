import { expect, it, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { accounts, signIn } from '../sandbox/state/members'
import { markPaid, orders } from '../sandbox/state/orders'
import { addPartnerOrder, applyDueChanges, partnerOrderItem } from '../sandbox/state/partner-orders'
import type { CpsOrder } from '@/api/cps'
import { partnerServices } from '@/config/partner-services'
import { pageUrl } from '@/platform/urls'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  payFromBalance,
  refuseOnce,
  scrollToEnd,
  see,
  waitUntilGone,
  tap,
  type,
} from './app'

const list = '/addon/cps/pages/order/index'
const detail = '/addon/cps/pages/order_detail/index'
const order = (id: number) => orders.list.find(({ order_id }) => order_id === id)!
const cards = () => [...document.querySelectorAll('article')]
const buttonOn = async (orderNo: string, text: string) =>
  [...(await see(orderNo)).closest('article')!.querySelectorAll('button')].find(button =>
    button.textContent!.includes(text),
  )!
const tab = async (name: string) =>
  tap(
    await vi.waitUntil(() =>
      [...document.querySelectorAll('[role=tab]')].find(one => one.textContent!.trim() === name),
    ),
  )

/** Collects the query parameters of all following list requests. */
function listen() {
  const server = fetch
  const asked: Record<string, string>[] = []
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) => {
    if (url.includes('/cps/order_list'))
      asked.push(Object.fromEntries(new URL(url, 'http://app').searchParams))
    return server(url, init)
  })
  return asked
}

it('opens an order from the list, and refreshes the list on the way back', async () => {
  const asked = listen()
  await openApp(`${list}?channel=dry-cleaned`)
  await see('共2件，实付款￥78.00')
  expect(asked).toEqual([{ page: '1', limit: '20', status: '1,2,3,5,6', channelId: '14' }])
  expect(await buttonOn(orderNumber(6004), '取消订单')).toBeUndefined()
  expect((await see(orderNumber(6006))).closest('article')!.querySelector('img')!.src).toContain(
    '/static/dryCleaningShop/xz.png',
  )
  await tap(await buttonOn(orderNumber(6002), '查看物流'))
  await see('暂无物流信息')

  await tap('羽绒服精洗')
  await waitForPage(`${detail}?id=6002&channel=dry-cleaned`)
  for (const text of ['请尽快完成支付', '岚小栖 13800138000', '林爷爷 13900001111', '¥59.00'])
    await see(text)
  await waitUntilGone('贺卡信息')
  expect(document.body.textContent!.match(/鲁迅中路/g)).toHaveLength(1)

  markPaid(order(6002), 'balancepay', '余额支付')
  applyDueChanges(order(6002), Infinity)
  await tap([...document.querySelectorAll('[aria-label=返回]')].at(-1)!)
  await vi.waitFor(() => expect(cards()[0].textContent).toContain('清洗中'))
})

/** Orders with a payment code (`sinopec`) are in the order list of `cheer`. */
const servicesWithOrderList = Object.entries(partnerServices).filter(([mold]) => mold !== 'sinopec')
it.each(servicesWithOrderList)(
  'leads from an unpaid order to its payment, from the list and from its own page: %s',
  async (mold, { channelId = 'refuelling' as const, orderList }) => {
    const page = pageUrl(orderList.url, orderList.param)
    const facts = {
      showId: 101,
      items: [],
      extension: {},
      productList: { phoneNumber: '13800138000' },
    }
    const { order_no } = addPartnerOrder(accounts.members[0], '9.00', { channelId, ...facts })
    const checkstand = `/addon/pay/pages/checkstand/checkstand?orderNo=${order_no}&channel=${mold === 'live' ? 'h5_cps' : 'cps'}&mold=${mold}`
    await openApp(page)
    await tap(await buttonOn(order_no, '去支付'))
    await waitForPage(checkstand)
    await goBack()
    await tap((await buttonOn(order_no, '查看凭证')) ?? (await see(order_no)).closest('article')!)
    await waitUntilGone('我的订单')
    await tap('去支付')
    await waitForPage(checkstand)
    await payFromBalance()
    await waitForPage(page)
    expect(await buttonOn(order_no, '去支付')).toBeUndefined()
  },
)

it('keeps the dialog open if a cancellation is refused, and reloads the selected tab once it succeeds', async () => {
  await openApp(`${list}?channel=fresh-flower`)
  await tab('待配送')
  await waitUntilGone(orderNumber(6001))
  await tap(await buttonOn(orderNumber(6003), '取消订单'))
  refuseOnce('flower/order_cancel', '商家已接单')
  await tap('确定')
  await see('商家已接单')
  await see('您确定要取消订单？')
  await tap('确定')
  await see('取消成功')
  await see('暂无数据')
  expect([order(6003).more.status, accounts.members[0].balance]).toEqual([6, '987.00'])
})

it('loads 20 orders per page, and shows an order whose items cannot be parsed', async () => {
  for (let at = 0; at < 22; at++)
    addPartnerOrder(accounts.members[0], '9.00', {
      channelId: 15,
      items: [partnerOrderItem(1, '雏菊', '9', '🌼', '花束')],
    })
  order(6005).more.jsonExtension = '{"orderItems'
  order(6003).more.jsonExtension = {
    orderItems: [{ productName: '郁金香', discountPrice: 12.5, count: 2 }],
  }
  await openApp(`${list}?channel=fresh-flower`)
  await see('雏菊')
  expect(cards()).toHaveLength(20)
  await scrollToEnd()
  await see('没有更多数据了...')
  await see('共0件，实付款￥258.00')
  await see('￥12.50')
})

it('requests orders only after the tabs have loaded, and retries both', async () => {
  const asked = listen()
  refuseOnce('order_status', '系统繁忙')
  await openApp(`${list}?channel=fresh-flower`)
  await see('系统繁忙')
  expect(asked).toEqual([])
  await tab('全部')
  await see(orderNumber(6001))
})

it('lists the orders of the member whose link opened the page', async () => {
  const { order_no } = addPartnerOrder(accounts.members[1], '9.00', { channelId: 15 })
  await openApp(`${list}?channel=fresh-flower&token=${signIn(accounts.members[1])}`, {
    signedIn: false,
  })
  await tap('确定')
  await see(order_no)
  expect(cards()).toHaveLength(1)
})

it.each([
  ['复制成功', true],
  ['复制失败', false],
])(
  'copies the number without opening the order, also in an app that blocks the clipboard: %s',
  async (told, isCopied) => {
    await openApp(`${list}?channel=fresh-flower`)
    vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(
      new Error('Write permission denied'),
    )
    let copied = ''
    document.execCommand = () => (
      (copied = document.querySelector<HTMLTextAreaElement>('body > textarea')!.value),
      isCopied
    )
    await tap(await buttonOn(orderNumber(6003), '复制'))
    await see(told)
    expect(copied).toBe(orderNumber(6003))
    expect(currentPage()).toContain(list)
  },
)

it('shows the greeting of a flower order, and the order itself if its address fails to load', async () => {
  order(6003).more.extension = { recAddressId: 99, cardInfo: '生日快乐' }
  refuseOnce('member/address', '系统异常', 500)
  await openApp(`${detail}?id=6003&channel=fresh-flower`)
  await tap('加载失败，点击重试')
  for (const text of ['生日快乐', '向日葵花束', '收货地址不存在']) await see(text)
  // A deleted address cannot be loaded again, so no retry is offered.
  for (const text of ['邮寄地址', '加载失败，点击重试']) await waitUntilGone(text)
})

it('supports a service with its own API calls, an empty status for "全部" and a required cancellation reason', async () => {
  const row = {
    id: 1,
    orderNo: 'A1',
    tradeNo: '',
    status: 1,
    statusName: '待揽收',
    payAmount: '8',
    productList: '{"cargo":"书籍"}',
  }
  const source = {
    states: () => new Promise<never>(() => {}),
    orders: vi.fn(async () => ({ data: { data: [row], total: 1 } })),
  }
  const send = vi.fn(async () => ({ code: 1, msg: '已取消', data: null }))
  vi.doMock('@/addon/cps/pages/order/index.vue', async () => {
    const [{ h }, frame] = await Promise.all([
      import('vue'),
      import('@/components/order/channel-orders.vue'),
    ])
    const props = { source, all: '', cancel: { when: () => true, send, needsReason: true } }
    return {
      default: {
        render: () => h(frame.default as any, props, ({ product }: any) => h('p', product.cargo)),
      },
    }
  })
  await openApp(list)
  await see('书籍')
  await see('待揽收')
  expect(source.orders).toHaveBeenCalledWith({ page: 1, limit: 20, status: '' })
  await tap('取消订单')
  await tap('确定')
  await see('请输入取消原因')
  await type('请输入内容', '不寄了')
  await tap('确定')
  await see('已取消')
  expect(send.mock.calls).toEqual([[row, '不寄了']])
  vi.doUnmock('@/addon/cps/pages/order/index.vue')
})

it('cancels an order on its own page, which then shows the new status', async () => {
  const page = '@/addon/cps/pages/order_detail/index.vue'
  vi.doMock(page, async () => {
    const [{ h }, { default: OrderDetail }, { cancelFlowerOrder, getCpsOrderInfo }] =
      await Promise.all([
        import('vue'),
        import('@/components/order/channel-order-detail.vue'),
        import('@/api/cps'),
      ])
    const awaitsDelivery = 2
    const cancel = {
      when: ({ status }: CpsOrder) => Number(status) === awaitsDelivery,
      send: ({ id }: CpsOrder) => cancelFlowerOrder(id),
    }
    return {
      default: { render: () => h(OrderDetail as any, { get: getCpsOrderInfo, cancel }, () => []) },
    }
  })
  await openApp(`${detail}?id=6003&channel=fresh-flower`)
  await tap('取消订单')
  await tap('确定')
  await see('已取消')
  vi.doUnmock(page)
})
