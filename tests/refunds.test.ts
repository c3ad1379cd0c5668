import { expect, it, vi } from 'vitest'
import { refunds } from '../sandbox/refunds'
import { orders } from '../sandbox/state/orders'
import {
  currentPage,
  delayRequest,
  demoMember,
  goBack,
  openApp,
  recordRequests,
  see,
  tap,
  type,
  waitForPage,
} from './app'

const pages = '/addon/shop/pages/refund'
const statuses = { requested: '1', approved: '2', refused: '3', returned: '4', paid: '8' }
const refundTypes = { moneyOnly: 1, withReturn: 2 }
const findRefund = (status: string) => refunds.list.find(refund => refund.status === status)!
const newestRefund = () => refunds.list[0]
const answerAsShop = (shop_reason: string) =>
  fetch('/api/sandbox/refund', {
    method: 'PUT',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ order_refund_no: newestRefund().order_refund_no, shop_reason }),
  })
/** Moves the newest refund to its next step: the shop agrees, has received the goods, or pays. */
const approveAsShop = () => answerAsShop('')
const refuseAsShop = (reason: string) => answerAsShop(reason)
const buttonsIn = (element: Element) =>
  [...element.querySelectorAll('.van-button')].map(button => button.textContent!.trim())

async function selectFirstReason() {
  const label = [...document.querySelectorAll('.van-field__label')].find(
    ({ textContent }) => textContent!.trim() === '退款原因',
  )!
  await tap(label)
  await tap('确认')
}

/** Opens the refund form for goods that have cost 99 yuan. */
async function requestReturn() {
  const orderId = 5003
  const [line] = orders.list.find(({ order_id }) => order_id === orderId)!.goods
  await openApp(`${pages}/apply?order_id=${orderId}&order_goods_id=${line.order_goods_id}`)
  await tap('退货退款')
}

it('requires a reason for a refund', async () => {
  await requestReturn()
  await tap('提交')
  await see('请选择退款原因')
})

it.each([
  { amount: '99.01', message: '退款金额不能超过￥99.00' },
  { amount: '10.005', message: '退款金额最多两位小数' },
])('rejects a refund of $amount for goods that have cost 99.00', async ({ amount, message }) => {
  await requestReturn()
  await selectFirstReason()
  await type('请输入退款金额', amount)
  await tap('提交')
  await see(message)
})

it('requires a tracking number for goods that are sent back', async () => {
  const { order_refund_no } = findRefund(statuses.approved)
  await openApp(`${pages}/detail?order_refund_no=${order_refund_no}`)
  await tap('填写发货物流')
  await type('请输入物流公司', '岚山速运')
  await tap('提交')
  await see('请输入物流单号')
})

it('refunds an order in all steps: requested, approved, returned, refused on arrival, corrected, paid', async () => {
  const balanceWithRefund = Number(demoMember().balance) + 88.5

  // The member requests the refund.
  await requestReturn()
  await selectFirstReason()
  await type('请输入退款金额', '88.5')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  await see('待商家处理')
  expect(newestRefund()).toMatchObject({
    status: statuses.requested,
    refund_type: refundTypes.withReturn,
    apply_money: '88.50',
    reason: '不想要了',
  })

  // The shop approves it, and the member sends the goods back.
  await approveAsShop()
  await tap(newestRefund().order_goods.goods_name)
  await tap('填写发货物流')
  await type('请输入物流公司', '岚山速运')
  await type('请输入物流单号', 'LS1')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(newestRefund()).toMatchObject({
    status: statuses.returned,
    delivery: { express_company: '岚山速运', express_number: 'LS1' },
  })

  // The shop refuses the goods, and the member corrects the tracking number.
  await refuseAsShop('少了充电线')
  await tap(newestRefund().order_goods.goods_name)
  await see('少了充电线')
  await tap('编辑发货物流')
  const fieldValues = () => [...document.querySelectorAll('input')].map(({ value }) => value)
  await vi.waitFor(() => expect(fieldValues()).toContain('LS1'))
  await type('请输入物流单号', 'LS2')
  await tap('提交')
  await waitForPage(`${pages}/list`)

  // The shop accepts the goods, and pays the refund.
  for (const _ of ['received', 'approved', 'paid']) await approveAsShop()
  expect(newestRefund()).toMatchObject({
    status: statuses.paid,
    money: '88.50',
    delivery: { express_number: 'LS2' },
  })
  expect(Number(demoMember().balance)).toBe(balanceWithRefund)
})

/** Opens the form in which a refused refund is corrected. */
async function editRefusedRefund() {
  const refund = findRefund(statuses.refused)
  await openApp(`${pages}/detail?order_refund_no=${refund.order_refund_no}`)
  await see(refund.shop_reason)
  await tap('编辑退款信息')
  return refund
}

it('sends a refused refund again with a new description and its other data unchanged', async () => {
  const { refund_type, apply_money, reason } = findRefund(statuses.refused)
  const voucher = ['upload/scratch.png']
  findRefund(statuses.refused).voucher = voucher
  const refund = await editRefusedRefund()
  await type('补充描述', '只试用了一次。')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(refund).toMatchObject({
    status: statuses.requested,
    remark: '只试用了一次。',
    refund_type,
    apply_money,
    reason,
    voucher,
  })
})

it('corrects a refused refund even if the list of reasons does not load', async () => {
  delayRequest('refund/reason')
  const refund = await editRefusedRefund()
  const { reason } = refund
  await type('补充描述', '只试用了一次。')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(refund).toMatchObject({ remark: '只试用了一次。', reason })
})

it('asks before the member leaves a refund with a new description', async () => {
  await editRefusedRefund()
  await type('补充描述', '只试用了一次。')
  await goBack()
  await tap('继续填写')
  expect(currentPage()).toContain(`${pages}/edit_apply`)
})

it('discards another type of refund if the member goes back without submitting it', async () => {
  const refund = await editRefusedRefund()
  expect(refund.refund_type).toBe(refundTypes.moneyOnly)
  await tap('退款方式')
  await tap('退货退款')
  await goBack()
  await tap('编辑退款信息')
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(refund.refund_type).toBe(refundTypes.moneyOnly)
})

it('withdraws a refund only once, and allows a new request afterwards', async () => {
  const { order_refund_no, order_id, order_goods_id } = findRefund(statuses.requested)
  const requests = recordRequests('refund/close')
  await openApp(`${pages}/list`)
  const card = (await see(order_refund_no)).closest('article')!
  const withdrawButton = card.querySelector('.van-button')!
  await tap(withdrawButton)
  await see('撤销之后本次申请将会关闭')
  await tap('确定')
  const tapAgainDuringRequest = () => tap(withdrawButton)
  await tapAgainDuringRequest()
  await vi.waitFor(() => expect(card.textContent).toContain('已取消'))
  expect(buttonsIn(card)).toEqual([])
  expect(requests).toHaveLength(1)

  await openApp(`${pages}/apply?order_id=${order_id}&order_goods_id=${order_goods_id}`)
  await tap('仅退款')
  await selectFirstReason()
  await tap('提交')
  await waitForPage(`${pages}/list`)
  expect(newestRefund()).toMatchObject({ order_goods_id, status: statuses.requested })
})

it.each([
  {
    status: '2',
    name: '待买家退货',
    buttonsInList: [],
    buttonsOnPage: ['首页', '取消退款', '填写发货物流'],
  },
  {
    status: '3',
    name: '商家拒绝退款',
    buttonsInList: [],
    buttonsOnPage: ['首页', '取消退款', '编辑退款信息'],
  },
  {
    status: '4',
    name: '待商家收货',
    buttonsInList: ['取消退款'],
    buttonsOnPage: ['首页', '取消退款'],
  },
  {
    status: '5',
    name: '商家拒绝收货',
    buttonsInList: [],
    buttonsOnPage: ['首页', '取消退款', '编辑发货物流'],
  },
  { status: '7', name: '退款中', buttonsInList: [], buttonsOnPage: ['首页'] },
  { status: '-3', name: '已关闭', buttonsInList: [], buttonsOnPage: ['首页'] },
])(
  'offers only the actions that apply to a refund in status $name',
  async ({ status, name, buttonsInList, buttonsOnPage }) => {
    const refund = findRefund(status)
    // Move the refund to the first page of the list.
    refunds.list = [refund, ...refunds.list.filter(other => other !== refund)]
    await openApp(`${pages}/list`)
    const refundNumber = await see(refund.order_refund_no)
    const card = refundNumber.closest('article')!
    expect(card.textContent).toContain(name)
    expect(buttonsIn(card)).toEqual(buttonsInList)
    await tap(refundNumber)
    await see('协商记录')
    expect(buttonsIn(document.querySelector('[data-page$=detail]')!)).toEqual(buttonsOnPage)
  },
)

it.each(['detail', 'log'])(
  'opens the refund list if the link to the page "%s" contains no refund number',
  async page => {
    await openApp(`${pages}/${page}`)
    await see('缺少订单号')
    await waitForPage(`${pages}/list`)
  },
)
