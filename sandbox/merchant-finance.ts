import type * as api from '../src/addon/merchant/api/finance'
import type * as cards from '../src/addon/merchantEnter/api/settlementCard'
import type { getStoreTurnover } from '../src/addon/saas_supply_chain/api/onboarding'
import { fromFen, toFen } from '../src/utils/money'
import { answer } from './answer'
import { dateText, dateInDays, daysAgo, demand, refuse, seeded } from './basics'
import { picture } from './pictures'
import type { Member } from './state/members'
import { bindCard, settlementCardOf, sellers } from './state/sellers'

// ---- customers' payments and their withdrawal ----

const payTypes: Record<string, string> = { balancepay: '余额支付', 2: '微信支付', 3: '银行卡支付' }
const statusTexts = ['', '待审核', '已驳回', '审核通过', '部分打款失败', '已到账']
const payers = [
  '👩|林夏',
  '🧔|山间客',
  '👧|沈小满',
  '👨|周明远',
  '👵|陈阿姨',
  '🧑|爱吃面的阿杰',
  '👱|Momo',
].map(row => row.split('|'))

type FlowOrder = api.MerchantFlowOrder & { member_id: number; type: string }
type Withdrawal = api.WithdrawalRecord & { member_id: number; order_ids: number[] }
const sumOf = (orders: FlowOrder[]) =>
  fromFen(orders.reduce((sum, order) => sum + toFen(order.merchant_money), 0))

function withdrawal(id: number, orders: FlowOrder[], status: number, days: number): Withdrawal {
  const [{ member_id, type }] = orders
  const card = settlementCardOf({ member_id }, 'locallife')
  return {
    id,
    member_id,
    order_ids: orders.map(order => order.id),
    title: `${payTypes[type]}提款`,
    name: card ? `${card.bank_type_name}（${card.bank_account.slice(-4)}）` : '商家账户',
    money: sumOf(orders),
    type_text: payTypes[type],
    status,
    status_text: statusTexts[status],
    apply_time: dateText(daysAgo(days)),
    deal_time: status > 1 ? dateText(daysAgo(days - 1)) : '',
    withdraw_date: status === 5 ? dateText(daysAgo(days - 2)) : '',
    reason: status === 2 ? '结算卡户名与营业执照不一致，请核对后重新申请' : '',
  }
}

export const finance = seeded(() => {
  // Half of the orders have the first payment type, so that the list of this type has a second
  // page.
  const orders = Array.from({ length: 60 }, (_, index): FlowOrder => {
    const [face, nickname] = payers[index % payers.length]
    return {
      id: 7600 + index,
      member_id: 1001,
      type: ['balancepay', '2', 'balancepay', '3'][index % 4],
      headimg: picture('avatar', face),
      nickname,
      pay_date: dateText(daysAgo(0) - (index + 1) * 31111),
      merchant_money: fromFen(1880 + ((index * 3730) % 16000)),
      status: 2,
    }
  })
  orders[54].error_msg = '收款银行系统维护，将于下个工作日重新打款'
  /** Positions of the orders in each withdrawal. */
  const withdrawnOrders = [
    [47, 51],
    [48, 50],
    [49, 53],
    [52, 54],
    [56, 58],
  ]
  return {
    orders,
    withdrawals: withdrawnOrders.map((positions, index) => {
      const ownOrders = positions.map(position => orders[position])
      const status = index + 1
      return withdrawal(5 - index, ownOrders, status, 3 + index * 3)
    }),
  }
})

const ownRows = <Row extends { member_id: number }>(rows: Row[], { member_id }: Member) =>
  rows.filter(row => row.member_id === member_id)
/** Whether an order can be withdrawn. Orders of a rejected withdrawal can be withdrawn again. */
const canWithdraw = ({ id }: FlowOrder) =>
  !finance.withdrawals.some(({ status, order_ids }) => status !== 2 && order_ids.includes(id))

answer<typeof api.getDrawPayTypes>('GET /aggregate_payment/draw/getPayType', () =>
  ['balancepay', 2, 3].map(id_key => ({ id_key, name: payTypes[id_key] })),
)
answer<typeof api.getFlowTotals>(
  'POST /saas_local_life/merchant/getCalculationMonry',
  ({ member }) => {
    const orders = ownRows(finance.orders, member)
    return { flowing_water: sumOf(orders), drawing: sumOf(orders.filter(canWithdraw)) }
  },
)
answer<typeof getStoreTurnover>(
  'GET /saas_local_life/merchant/getFlowingWaterMoney',
  ({ member }) => {
    const orders = ownRows(finance.orders, member)
    const today = dateInDays(0)
    return {
      drawing_money: (Number(sumOf(orders.filter(canWithdraw))) / 10000).toFixed(2),
      day_water: sumOf(orders.filter(({ pay_date }) => pay_date.startsWith(today))),
    }
  },
)
answer<typeof api.getMerchantDrawInfoList>(
  'GET /saas_local_life/merchant/getDrawInfoList',
  ({ member, params, page }) => {
    const orders = ownRows(finance.orders, member).filter(
      order => order.type === params.type && (params.status === '2' || canWithdraw(order)),
    )
    return { list: page(orders), info: { flowing_water: sumOf(orders) } }
  },
)
answer<typeof api.addDrawing>(
  'POST /saas_local_life/merchant/addDrawing',
  ({ member, params: { money, url, order_ids, type } }) => {
    demand(order_ids, '请选择要提款的订单')
    const ids = String(order_ids).split(',').map(Number)
    const orders = ownRows(finance.orders, member).filter(
      order => ids.includes(order.id) && order.type === String(type) && canWithdraw(order),
    )
    demand(orders.length === ids.length, '所选订单已提款或不存在')
    demand(money === sumOf(orders), '提款金额与所选订单不符')
    demand(url || String(type) !== '3', '请上传发票')
    finance.withdrawals.unshift(withdrawal(finance.withdrawals.length + 1, orders, 1, 0))
  },
)
answer<typeof api.getDrawingList>('GET /saas_local_life/merchant/drawingList', ({ member, page }) =>
  page(ownRows(finance.withdrawals, member)),
)
answer<typeof api.getDrawInfo>(
  'POST /saas_local_life/merchant/getDrawInfo',
  ({ member, params }) => {
    const info =
      ownRows(finance.withdrawals, member).find(({ id }) => id === params.id) ??
      refuse('提款记录不存在')
    return { info, list: finance.orders.filter(({ id }) => info.order_ids.includes(id)) }
  },
)

// ---- QR code for payments to a merchant ----

const service = `
  <p>1. 收款码仅限本店经营收款使用，不得转借、出租或出售。</p>
  <p>2. 顾客付款后，款项按约定的比例计入商家流水，可在“财务订单”中查看并申请提款。</p>
  <p>3. 不得以虚构交易等方式套取资金；一经发现，平台有权暂停收款与提款。</p>
  <p>4. 请定期检查张贴的收款码，谨防被他人覆盖或替换。</p>`
answer<typeof api.getPaymentCode>(
  'GET /saas_local_life/getqrcode/:code',
  ({ params: { code } }) => {
    const isMerchant = sellers.onboardings.some(
      onboarding =>
        onboarding.business_type === 'locallife' && onboarding.business_no.slice(-6) === code,
    )
    demand(isMerchant, '商家不存在')
    return { path: `upload/code/${code}`, service }
  },
)

// ---- settlement card ----

answer<typeof cards.bindBankCard>(
  'POST /saas_merchant/bindBankCard',
  ({ member, params }) => {
    demand(/^\d{8,30}$/.test(params.bank_account), '银行卡号有误，请核对后重试')
    bindCard(member, params as cards.SettlementCardForm)
  },
  { msg: '绑定成功' },
)
answer<typeof cards.unBindCard>(
  'POST /saas_merchant/unBindCard',
  ({ member, params }) => {
    const card =
      ownRows(sellers.cards, member).find(({ id }) => id === Number(params.id)) ??
      refuse('结算卡不存在')
    sellers.cards = sellers.cards.filter(other => other !== card)
  },
  { msg: '解绑成功' },
)
