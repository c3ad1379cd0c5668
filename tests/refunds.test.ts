import { expect, it, vi } from 'vitest'
import { refunds } from '../sandbox/refunds'
import { accounts } from '../sandbox/state/members'
import { orders } from '../sandbox/state/orders'
import { goBack, waitForPage, openApp, see, tap, type } from './app'

const pages = '/addon/shop/pages/refund'
const inState = (status: string) => refunds.list.find(one => one.status === status)!
const newest = () => refunds.list[0]
/** Approves the newest refund as the shop, or refuses it if a reason is given. */
const shop = (shop_reason = '') =>
  fetch('/api/sandbox/refund', {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ order_refund_no: newest().order_refund_no, shop_reason }),
  })
const buttons = (within: Element) =>
  [...within.querySelectorAll('.van-button')].map(button => button.textContent!.trim())

async function chooseReason() {
  await tap(
    [...document.querySelectorAll('.van-field__label')].find(
      label => label.textContent === '退款原因',
    )!,
  )
  await tap('确认')
}

it('refunds an order in all steps: requested, approved, returned, rejected on arrival, corrected, paid', async () => {
  const [member] = accounts.members
  const [line] = orders.list.find(({ order_id }) => order_id === 5003)!.goods
  await openApp(`${pages}/apply?order_id=5003&order_goods_id=${line.order_goods_id}`)
  await tap('退货退款')
  await tap('提交')
  await see('请选择退款原因')
  await chooseReason()
  await type('请输入退款金额', '99.01')
  await tap('提交')
  await see('退款金额不能超过￥99.00')
  await type('请输入退款金额', '10.005')
  await tap('提交')
  await see('退款金额最多两位小数')
  await type('请输入退款金额', '88.5')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  await see('待商家处理')
  expect(newest()).toMatchObject({
    status: '1',
    refund_type: 2,
    apply_money: '88.50',
    reason: '不想要了',
  })

  await shop()
  await tap(newest().order_goods.goods_name)
  await tap('填写发货物流')
  await type('请输入物流公司', '岚山速运')
  await tap('提交')
  await see('请输入物流单号')
  await type('请输入物流单号', 'LS1')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(newest()).toMatchObject({
    status: '4',
    delivery: { express_company: '岚山速运', express_number: 'LS1' },
  })

  await shop('少了充电线')
  await tap(newest().order_goods.goods_name)
  await see('少了充电线')
  await tap('编辑发货物流')
  await vi.waitFor(() =>
    expect([...document.querySelectorAll('input')].map(({ value }) => value)).toContain('LS1'),
  )
  await type('请输入物流单号', 'LS2')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  for (let step = 0; step < 3; step++) await shop()
  expect(newest()).toMatchObject({
    status: '8',
    money: '88.50',
    delivery: { express_number: 'LS2' },
  })
  expect(member.balance).toBe('976.50')
})

it('edits a refused refund, and sends it again', async () => {
  const refund = inState('3')
  const voucher = (refund.voucher = ['upload/scratch.png'])
  await openApp(`${pages}/detail?order_refund_no=${refund.order_refund_no}`)
  await see(refund.shop_reason)
  await tap('编辑退款信息')
  await tap('退款方式')
  await tap('退货退款')
  await goBack()
  await tap('编辑退款信息')
  await type('补充描述', '只试用了一次。')
  await goBack()
  await tap('继续填写')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  const sent = {
    refund_type: 1,
    apply_money: '200.00',
    reason: '不想要了',
    remark: '只试用了一次。',
    voucher,
  }
  expect(refund).toMatchObject({ status: '1', ...sent })
})

it('withdraws a refund only once, and allows a new request afterwards', async () => {
  const { order_refund_no, order_id, order_goods_id } = inState('1')
  const answer = vi.spyOn(globalThis, 'fetch')
  await openApp(`${pages}/list`)
  const card = (await see(order_refund_no)).closest('article')!
  const button = card.querySelector('.van-button')!
  await tap(button)
  await see('撤销之后本次申请将会关闭')
  await tap('确定')
  await tap(button)
  await vi.waitFor(() => expect(card.textContent).toContain('已取消'))
  expect(buttons(card)).toEqual([])
  expect(answer.mock.calls.filter(([url]) => String(url).includes('refund/close'))).toHaveLength(1)

  await openApp(`${pages}/apply?order_id=${order_id}&order_goods_id=${order_goods_id}`)
  await tap('仅退款')
  await chooseReason()
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(newest()).toMatchObject({ order_goods_id, status: '1' })
})

it.each([
  ['2', [], ['首页', '取消退款', '填写发货物流']],
  ['3', [], ['首页', '取消退款', '编辑退款信息']],
  ['4', ['取消退款'], ['首页', '取消退款']],
  ['5', [], ['首页', '取消退款', '编辑发货物流']],
  ['7', [], ['首页']],
  ['-3', [], ['首页']],
])('offers the actions that status %s allows', async (status, inList, onDetail) => {
  const { order_refund_no } = inState(status)
  refunds.list.sort(one => (one.order_refund_no === order_refund_no ? -1 : 1))
  await openApp(`${pages}/list`)
  const number = await see(order_refund_no)
  expect(buttons(number.closest('article')!)).toEqual(inList)
  await tap(number)
  await see('协商记录')
  expect(buttons(document.querySelector('[data-page$=detail]')!)).toEqual(onDetail)
})

it.each(['detail', 'log'])(
  'opens the refund list if the address of %s contains no refund number',
  async page => {
    await openApp(`${pages}/${page}`)
    await see('缺少订单号')
    await waitForPage(`${pages}/list`)
  },
)
