import { expect, it, vi } from 'vitest'
import { cart } from '../sandbox/state/cart'
import { findSku } from '../sandbox/state/goods'
import {
  currentPage,
  goBack,
  waitForPage,
  openApp,
  scrollToEnd,
  see,
  waitUntilGone,
  signInByHand,
  tap,
  sleep,
  delayRequest,
} from './app'

const page = '/addon/shop/pages/goods/shopping'
const checkout = '/addon/saas_supply_chain/pages/payment/payment'
const all = (selector: string) => [
  ...document.querySelectorAll(`[data-page="${page.slice(1)}"] ${selector}`),
]
/**
 * Selects cart lines by position. The available lines come first: tea, milk, and a tablet from
 * another sales zone.
 */
const choose = (...lines: number[]) => lines.forEach(line => tap(all('.van-checkbox')[line]))
const numberIn = (line: number) => cart.lines.find(({ id }) => id === line)?.num
const shownNumber = (line: number) => (all('.van-stepper__input')[line] as HTMLInputElement).value
const ordered = () => JSON.parse(localStorage.getItem('app:orderCreateData') ?? 'null')

/** Replaces the response to the next request whose method and URL match. */
function next(pattern: RegExp, answer: (go: () => Promise<Response>) => Promise<Response>) {
  const server = fetch
  let isDone = false
  vi.stubGlobal('fetch', (input: string, init: RequestInit) => {
    const go = () => server(input, init)
    if (isDone || !pattern.test(`${init.method} ${input}`)) return go()
    isDone = true
    return answer(go)
  })
}
const later = (ms: number) => async (go: () => Promise<Response>) => {
  const reply = await go()
  await new Promise(resolve => setTimeout(resolve, ms))
  return reply
}
const offline = () => Promise.reject(new TypeError('Failed to fetch'))
const refused = async () => Response.json({ code: 0, msg: '系统繁忙', data: null })

async function open() {
  await openApp(page)
  await see('结算')
}

it('orders selected lines of one sales zone only', async () => {
  await open()
  await tap('结算')
  await see('还没有选择商品')
  choose(0, 2)
  await see('￥1667.00')
  await tap('结算')
  await see('不同专区不能同时下单')
  expect(ordered()).toBeNull()
  choose(2, 1)
  await tap('结算')
  await waitForPage(checkout)
  expect(ordered()).toEqual({ cart_ids: [1, 2] })
})

it('orders the displayed quantities: the checkout opens only after the server has stored them all', async () => {
  cart.lines[1].num = 500
  await open()
  expect([shownNumber(1), numberIn(2)]).toEqual(['200', 500])
  choose(0, 1)
  next(/PUT .*shop\/cart$/, later(200))
  await tap(all('.van-stepper__plus')[0])
  await sleep(550)
  await tap(all('.van-stepper__plus')[0])
  await tap('结算')
  await waitForPage(checkout)
  expect([numberIn(1), numberIn(2)]).toEqual([3, 200])
})

it.each([
  ['商品库存不足', () => (findSku(1010)!.sku.stock = 1)],
  ['系统繁忙', () => next(/PUT .*shop\/cart$/, refused)],
])(
  "stays on the page and shows the server's quantities if it refuses a change: %s",
  async (problem, refuse) => {
    await open()
    choose(0)
    refuse()
    await tap(all('.van-stepper__plus')[0])
    await tap('结算')
    await see(problem)
    await vi.waitFor(() => expect(shownNumber(0)).toBe('1'))
    expect(currentPage()).toBe(page)
  },
)

it('sends a quantity again with the next attempt if it got no response', async () => {
  await open()
  choose(0)
  next(/PUT/, offline)
  next(/cart\/list/, offline)
  await tap(all('.van-stepper__plus')[0])
  await tap('结算')
  await see('请求失败')
  await tap('结算')
  await waitForPage(checkout)
  expect(numberIn(1)).toBe(2)
})

it('sends a pending quantity when the page is left', async () => {
  await open()
  await tap(all('.van-stepper__plus')[0])
  await tap(document.querySelector('[aria-label=返回]')!)
  await vi.waitFor(() => expect(numberIn(1)).toBe(2), { timeout: 400 })
})

it('shows the total of the latest selection, whatever order the responses arrive in', async () => {
  await open()
  next(/calculate/, later(150))
  choose(0, 1)
  await see('￥157.80')
  await sleep(200)
  await see('￥157.80')
  await tap('优惠明细')
  await see('￥167.80')
  await see('-￥10.00')
})

it('hides a total that got no response, reloads it on demand or with the next selection, and never blocks the checkout', async () => {
  await open()
  choose(0, 1)
  await see('优惠明细')
  const lose = async (act: () => unknown) => {
    next(/calculate/, offline)
    await act()
    await vi.waitFor(() => expect(document.querySelector('.fixed .van-loading')).toBeNull())
    await see('合计：重试')
    await waitUntilGone('优惠明细')
  }
  await lose(() => choose(2))
  await lose(() => tap('重试'))
  await tap('重试')
  await see('￥1756.80')
  await lose(() => choose(2))
  choose(1)
  await see('合计：￥68.00')
  await lose(() => choose(1))
  await tap('结算')
  await waitForPage(checkout)
})

it('renders a large cart page by page, selects and totals all of it, and keeps rendered lines after a return', async () => {
  cart.lines = Array.from({ length: 70 }, (_, at) => ({ ...cart.lines[1], id: at + 1 }))
  await open()
  const drawn = () => all('.van-stepper').length
  expect(drawn()).toBe(30)
  await tap('全选')
  await see('合计：￥6946.00')
  await scrollToEnd()
  await vi.waitFor(() => expect(drawn()).toBe(70))
  await tap(all('.van-swipe-cell button')[0])
  await waitForPage('/addon/shop/pages/goods/detail')
  await goBack()
  await see('合计：￥0.00')
  expect(drawn()).toBe(70)
})

it('keeps a selection made while the cart is reloaded on the way back from goods', async () => {
  await open()
  choose(0)
  await tap(all('.van-swipe-cell button')[0])
  await waitForPage('/addon/shop/pages/goods/detail')
  const release = delayRequest('cart/list')
  await goBack()
  choose(1)
  release()
  await tap('结算')
  await waitForPage(checkout)
  expect(ordered()).toEqual({ cart_ids: [2] })
})

it('deletes lines, also after a refused deletion', async () => {
  await open()
  await see('已售罄')
  await see('已失效')
  next(/delete/, refused)
  await tap('清空')
  await see('系统繁忙')
  await tap('清空')
  await waitUntilGone('件失效商品')
  choose(2)
  await tap(all('.van-swipe-cell__right button')[0])
  await see('共2种商品')
  await see('￥1599.00')
  await tap('管理')
  await tap('全选')
  await tap(all('.fixed .van-button')[0])
  await see('赶紧去逛逛, 购买心仪的商品吧')
  expect(cart.lines).toEqual([])
})

it('adds recommended goods to the cart, also goods just ordered, and despite a line whose goods are missing', async () => {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await server(url, init)
    if (!url.includes('cart/list')) return reply
    const list = await reply.json()
    return Response.json({
      ...list,
      data: [...list.data, { ...list.data[0], id: 99, goods: null }],
    })
  })
  await open()
  await see('猜你喜欢')
  const add = async () => {
    await tap(all('[aria-label=加入购物车]')[1])
    await tap('月光白')
    await tap(all('.van-popup .van-button').at(-1)!)
    await vi.waitFor(() => expect(cart.lines).toHaveLength(6))
  }
  await add()
  await see('共4种商品')
  cart.lines.shift()
  await add()
})

it('adds the goods tapped last to the cart, even if the goods tapped first load later', async () => {
  await open()
  await see('猜你喜欢')
  next(/goods\/detail/, later(200))
  const [first, second] = all('[aria-label=加入购物车]')
  await tap(first)
  await tap(second)
  await tap('月光白')
  await sleep(250)
  await tap(all('.van-popup .van-button').at(-1)!)
  await see('共4种商品')
  expect(cart.lines[0].goods_id).toBe(102)
})

it('explains a full-reduction promotion without selecting its cart line', async () => {
  await open()
  await tap(all('.van-tag')[0])
  for (const text of [
    '门槛满300.00元',
    '订单金额减40.00元',
    '商品包邮',
    '送50积分',
    '送5.00余额',
    '1张满200减20优惠券',
  ])
    await see(text)
  expect(all('[aria-checked=true]')).toEqual([])
})

it('asks a visitor to sign in, and then shows their cart', async () => {
  await openApp(page, { signedIn: false })
  await see('暂未登录')
  await tap('去登录')
  await signInByHand()
  await waitForPage(page)
  await see('结算')
})
