import type * as api from '../../src/api/wallet'
import { endpoints } from '../../src/config/endpoints'
import { fromFen, toFen } from '../../src/utils/money'
import { answer } from '../answer'
import { dateText, daysAgo, demand, refuse, seeded } from '../basics'
import { picture } from '../pictures'
import { ledger, changeBalance, type Account } from '../state/ledger'
import { type Member } from '../state/members'
import { promotionOf, promotionTerms } from '../state/promotions'

// ---- transactions and earlier withdrawals ----

const payoutAccount = (
  account_id: number,
  account_type: api.PayoutKind,
  account_no: string,
  bank_name = '',
): api.PayoutAccount & { member_id: number } => ({
  member_id: 1001,
  account_id,
  account_type,
  account_no,
  bank_name,
  realname: '岚小栖',
  transfer_payment_code: bank_name ? '' : picture('goods', '📱'),
})

const payoutMethodNames = { bank: '银行卡', alipay: '支付宝', wechat_code: '微信' }
function cashOut(
  member_id: number,
  id: number,
  days: number,
  account_type: api.CashOutSource,
  money: number,
  account: api.PayoutAccount,
  overrides: Partial<api.CashOut> = {},
): api.CashOut & { member_id: number } {
  const time = dateText(daysAgo(days))
  return {
    member_id,
    id,
    cash_out_no: `TX${20260000 + id}`,
    account_type,
    status: 1,
    status_name: '待审核',
    apply_money: fromFen(money),
    service_money: fromFen(Math.round((money * config.rate) / 100)),
    create_time: time,
    audit_time: '',
    refuse_reason: '',
    transfer_type: account.account_type,
    transfer_type_name: payoutMethodNames[account.account_type],
    transfer_realname: account.realname,
    transfer_bank: account.bank_name ?? '',
    transfer_account: account.account_no,
    transfer_payment_code: account.transfer_payment_code,
    transfer_time: '',
    transfer_no: '',
    transfer_remark: '',
    transfer_voucher: '',
    ...overrides,
  }
}

const config = {
  is_open: 1,
  min: '10.00',
  rate: 0.6,
  transfer_type: ['bank', 'alipay', 'wechat_code'],
}
export const withdrawals = seeded(() => {
  const card = payoutAccount(1, 'bank', '6222021202026688', '招商银行')
  const alipay = payoutAccount(2, 'alipay', '13800138000')
  const paid = {
    status: 3,
    status_name: '已转账',
    audit_time: dateText(daysAgo(11)),
    transfer_time: dateText(daysAgo(10)),
    transfer_no: '2026071200318',
    transfer_voucher: picture('goods', '🧾'),
  } as const
  const refused = {
    status: -1,
    status_name: '已拒绝',
    audit_time: dateText(daysAgo(27)),
    refuse_reason: '收款人姓名与账户不符，请核对后重新申请',
  } as const
  return {
    payoutAccounts: [card, alipay],
    cashOuts: [
      cashOut(1001, 9004, 1, 'commission', 5000, card),
      cashOut(1001, 9003, 12, 'commission', 5000, card, paid),
      cashOut(1001, 9002, 28, 'commission', 5000, alipay, refused),
      cashOut(1001, 9001, 12, 'money', 10000, card, paid),
    ],
  }
})

/** Returns the member's own rows in the given period, newest first. */
function rowsInPeriod<Row extends { member_id: number }>(
  rows: Row[],
  { member_id }: Member,
  timeOf: (row: Row) => string,
  first = '',
  last = '9999',
) {
  const isInPeriod = (day: string) => day >= first && day <= last
  return rows
    .filter(row => row.member_id === member_id && isInPeriod(timeOf(row).slice(0, 10)))
    .sort((a, b) => timeOf(b).localeCompare(timeOf(a)))
}
/** Whether a change matches a filter for income or expenses. Without a filter, all match. */
function hasDirection(amount: number, filter = '') {
  const isIncome = amount > 0
  return !filter || isIncome === ['1', 'income'].includes(filter)
}

const lists: [path: string, ...purses: Account[]][] = [
  ['balance_list', 'balance', 'money'],
  ['balance', 'balance'],
  ['money', 'money'],
  ['commission', 'commission'],
]
for (const [path, ...accounts] of lists) {
  answer<typeof api.getBalanceRecords>(
    `GET /member/account/${path}`,
    ({ member, params: { trade_type, create_time = {} }, page }) =>
      page(
        rowsInPeriod(ledger.changes, member, ({ time }) => time, create_time[0], create_time[1])
          .filter(
            ({ purse, amount }) => accounts.includes(purse) && hasDirection(amount, trade_type),
          )
          .map(({ id, purse, name, amount, time }) => ({
            id,
            account_type: purse,
            account_data: fromFen(toFen(amount)),
            from_type_name: name,
            create_time: time,
          })),
      ),
  )
}

interface WalletRequest {
  member: Member
  params: Record<string, any>
  page<Row>(rows: Row[]): { data: Row[] }
}
/** Returns a page of the transactions of an account, filtered by period and direction. */
function walletRecords(purse: Account, { member, params, page }: WalletRequest) {
  const { start_time, end_time, business_type } = params
  const changes = rowsInPeriod(
    ledger.changes,
    member,
    ({ time }) => time,
    start_time || undefined,
    end_time || undefined,
  )
  const matchingChanges = changes.filter(
    change => change.purse === purse && hasDirection(change.amount, business_type),
  )
  return page(matchingChanges).data
}
/** Returns the charges for a store's promotions as transactions. */
const promotionCharges = (member: Member) =>
  Array.from({ length: promotionOf(member)?.push_times ?? 0 }, (_, index) => ({
    id: index + 1,
    name: '推广扣费',
    amount: -promotionTerms.price,
    time: dateText(daysAgo(index * 0.7) - 3600),
  }))
answer<typeof api.getVoucherRecords>('GET /saas_common/agent_money/getVoucherRecords', request => {
  const charges =
    Number(request.params.bus_type) === 2
      ? request.page(promotionCharges(request.member))
      : undefined
  const records = (charges?.data ?? walletRecords('voucher', request)).map(
    ({ id, name, amount, time }) => ({
      id,
      business_name: name,
      created_at: time,
      amount: Math.abs(amount),
      event: amount < 0 ? 1 : 2,
    }),
  )
  return { records, ...(charges && { total: charges.total }) }
})
answer<typeof api.getGoldBeanRecords>(
  'GET /saas_common/agent_money/getGoldBeanRecords',
  request => ({
    records: walletRecords('gold_bean', request).map(({ id, name, amount, time, note }) => ({
      id,
      event_name: name,
      created_at: time,
      remark: note,
      change_type: amount > 0 ? 1 : 2,
      change_amount: Math.abs(amount),
    })),
  }),
)

// ---- points ----

answer<typeof api.getPointCounts>('GET /member/account/pointcount', ({ member: { point } }) => ({
  point,
  point_get: point + 840,
  use: 840,
}))
answer<typeof api.getPointTasks>('GET /task/point', () => [
  {
    icon: picture('icon', '📝'),
    title: '完善个人资料',
    desc: '首次完善可得 50 积分',
    button: { text: '去完善', wap_redirect: '/app/pages/member/personal' },
  },
  {
    icon: picture('icon', '⭐'),
    title: '评价订单',
    desc: '每评价一件商品得 10 积分',
    button: { text: '去评价', wap_redirect: '/addon/shop/pages/order/list' },
  },
  { icon: picture('icon', '🎂'), title: '生日礼', desc: '生日当天自动到账 100 积分' },
])

// ---- withdrawals ----

const ownAccounts = ({ member_id }: Member) =>
  withdrawals.payoutAccounts.filter(account => account.member_id === member_id)
const ownAccount = (member: Member, id: unknown) =>
  ownAccounts(member).find(({ account_id }) => account_id === Number(id)) ?? refuse('账户不存在')
const ownCashOut = ({ member_id }: Member, id: unknown) =>
  withdrawals.cashOuts.find(
    cashOut => cashOut.member_id === member_id && cashOut.id === Number(id),
  ) ?? refuse('提现记录不存在')

answer<typeof api.getCashOutConfig>('GET /member/cash_out/config', () => config)
answer<typeof api.getFirstCashOutAccount>(
  'GET /member/cashout_account/firstinfo',
  ({ member, params: { account_type } }) =>
    ownAccounts(member).find(account => !account_type || account.account_type === account_type) ??
    null,
)

answer<typeof api.getPayoutAccounts>(`GET /${endpoints.payoutAccounts}`, ({ member }) =>
  ownAccounts(member),
)
answer<typeof api.getPayoutAccount>(`GET /${endpoints.payoutAccounts}/:id`, ({ member, params }) =>
  ownAccount(member, params.id),
)
function updateAccount(
  account: api.PayoutAccount,
  { realname, bank_name, account_no, transfer_payment_code }: Record<string, any>,
) {
  const isBankAccount = account.account_type === 'bank'
  const hasDetails = isBankAccount ? bank_name : transfer_payment_code
  demand(realname && account_no && hasDetails, '请填写完整的账户信息')
  Object.assign(account, { realname, bank_name, account_no, transfer_payment_code })
}
answer<typeof api.savePayoutAccount>(
  `POST /${endpoints.payoutAccounts}`,
  ({ member: { member_id }, params }) => {
    const lastId = Math.max(0, ...withdrawals.payoutAccounts.map(({ account_id }) => account_id))
    const account = { ...payoutAccount(lastId + 1, params.account_type, ''), member_id }
    updateAccount(account, params)
    withdrawals.payoutAccounts.push(account)
  },
)
answer<typeof api.savePayoutAccount>(`PUT /${endpoints.payoutAccounts}/:id`, ({ member, params }) =>
  updateAccount(ownAccount(member, params.id), params),
)
answer<typeof api.deletePayoutAccount>(
  `DELETE /${endpoints.payoutAccounts}/:id`,
  ({ member, params }) => {
    withdrawals.payoutAccounts.splice(
      withdrawals.payoutAccounts.indexOf(ownAccount(member, params.id)),
      1,
    )
  },
)

/** Moves money out of the member's account (negative `fen`) or back into it. */
function changeSource(member: Member, source: api.CashOutSource, name: string, fen: number) {
  changeBalance(member, source, name, fen)
  if (source === 'commission')
    member.commission_cash_outing = fromFen(toFen(member.commission_cash_outing) - fen)
}
answer<typeof api.getCashOuts>(
  `GET /${endpoints.cashOuts}`,
  ({ member, params: { account_type, create_time = {} }, page }) =>
    page(
      rowsInPeriod(
        withdrawals.cashOuts,
        member,
        cashOut => cashOut.create_time,
        create_time[0],
        create_time[1],
      ).filter(cashOut => cashOut.account_type === account_type),
    ),
)
answer<typeof api.getCashOut>(`GET /${endpoints.cashOuts}/:id`, ({ member, params }) =>
  ownCashOut(member, params.id),
)
answer<typeof api.applyCashOut>(`POST /${endpoints.cashOuts}`, ({ member, params }) => {
  const source: api.CashOutSource = params.account_type === 'commission' ? 'commission' : 'money'
  const fen = toFen(params.apply_money)
  demand(fen >= toFen(config.min), '提现金额小于最低提现金额')
  demand(fen <= toFen(member[source]), '提现金额超出可提现金额')
  const id = Math.max(...withdrawals.cashOuts.map(cashOut => cashOut.id)) + 1
  withdrawals.cashOuts.push(
    cashOut(member.member_id, id, 0, source, fen, ownAccount(member, params.account_id)),
  )
  changeSource(member, source, source === 'money' ? '余额提现' : '佣金提现', -fen)
  return { id }
})
answer<typeof api.cancelCashOut>(`PUT /${endpoints.cashOuts}/:id/cancel`, ({ member, params }) => {
  const request = ownCashOut(member, params.id)
  demand(request.status === 1, '该提现已处理，无法取消')
  Object.assign(request, { status: -2, status_name: '已取消' })
  changeSource(member, request.account_type, '提现取消返还', toFen(request.apply_money))
})
