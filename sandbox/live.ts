import type * as api from '../src/api/bills'
import { formatMoney, fromFen, toFen } from '../src/utils/money'
import { answer } from './answer'
import { dateText, daysAgo, demand, refuse, seeded } from './basics'
import { checkSmsCode, type Member } from './state/members'
import {
  addChannel,
  addPartnerOrder,
  partnerOrderItem,
  changeLater,
  seedPartnerOrders,
} from './state/partner-orders'

const kinds = {
  WATER: { name: '水费', sort: '2', is_open: 1, company: '水务集团' },
  ELECTRIC: { name: '电费', sort: '1', is_open: 1, company: '供电公司' },
  GAS: { name: '燃气费', sort: '3', is_open: 0, company: '燃气集团' },
}
const towns = [
  ['浙江', '杭州', 330100],
  ['浙江', '宁波', 330200],
  ['上海市', '上海', 310100],
  ['四川', '成都', 510100],
] as const
const units = ['ELECTRIC', 'WATER', 'GAS'].flatMap(type =>
  towns.map(([province, city, code]) => ({
    type,
    province,
    city,
    instId: `${type}-${code}`,
    instName: city + kinds[type as keyof typeof kinds].company,
  })),
)

/**
 * `owed` is the unpaid amount in fen. An account without `owed` is prepaid and accepts any amount.
 */
type Account = api.BillAccount & { member_id: number; owed?: number }
function account(
  id: number,
  weg_type: string,
  cons_no: string,
  overrides: Partial<Account> = {},
): Account {
  const unit = units.find(({ instId }) => instId === overrides.inst_id)
  return {
    id,
    member_id: 1001,
    weg_type,
    cons_no,
    pubms_code: unit?.instName,
    create_time: dateText(daysAgo(60)),
    ...overrides,
  }
}
export const bills = seeded(() => ({
  accounts: [
    account(1, 'ELECTRIC', '3301234567', { inst_id: 'ELECTRIC-330100' }),
    account(2, 'WATER', '0088123456', { inst_id: 'WATER-330100', owed: 8850 }),
    account(3, 'GAS', '6600778899', { owed: 4320 }),
  ],
}))
const accountsOf = ({ member_id }: Member) =>
  bills.accounts.filter(account => account.member_id === member_id)
const ownAccount = (member: Member, id: unknown) =>
  accountsOf(member).find(account => account.id === Number(id)) ?? refuse('未找到绑定的户号')

addChannel(19, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '缴费中', '预计 2 小时内到账'],
    [3, '已到账', '感谢您的使用'],
  ],
  unpaid: 1,
  paid: 2,
  afterPaying(order) {
    changeLater(order, 15, { status: 3 })
    const paid = bills.accounts.find(({ id }) => id === order.more.bind_id)
    if (paid?.owed) paid.owed = Math.max(0, paid.owed - toFen(order.order_money))
  },
})
const billFields = ({ id, cons_no, weg_type, inst_id }: Account, money: string) => ({
  bind_id: id,
  productList: { consNo: cons_no, subBizType: weg_type, instId: inst_id },
  items: [partnerOrderItem(Number(id), '生活缴费', money, '💡', '生活缴费')],
})
seedPartnerOrders(19, () => [
  { id: 6401, status: 3, days: 8, money: '100.00', ...billFields(bills.accounts[0], '100.00') },
  { id: 6402, status: 3, days: 35, money: '62.40', ...billFields(bills.accounts[1], '62.40') },
])

answer<typeof api.getBillKindMap>('GET /cps/gas/weg_map', () => kinds)
answer<typeof api.getBillProvinces>('GET /cps/gas/province_list', () => [
  ...new Set(towns.map(([province]) => province)),
])
answer<typeof api.getBillPayeeUnits>(
  'GET /cps/gas/query_dept_list',
  ({ params: { weg_type, city, province } }) =>
    // Default location: the city 杭州, or its province 浙江.
    units.filter(unit =>
      weg_type
        ? unit.type === weg_type && unit.city === (city || '杭州')
        : unit.province === (province || '浙江'),
    ),
)
answer<typeof api.getBillAccounts>('GET /cps/gas/bind_list', ({ member }) => accountsOf(member))

answer<typeof api.bindBillAccount>('POST /cps/gas/bind_member', ({ member, params }) => {
  const { weg_type, cons_no, phone } = params
  if ('mobile_code' in params) checkSmsCode({ ...params, mobile: phone })
  demand(weg_type in kinds && /^\d{6,20}$/.test(cons_no), '户号不存在，请核对后重试')
  const accountsOfKind = accountsOf(member).filter(account => account.weg_type === weg_type)
  demand(!accountsOfKind.some(account => account.cons_no === cons_no), '该户号已绑定')
  demand(accountsOfKind.length < 2, '同类型账户最多绑定2个')
  const id = bills.accounts.length + 1
  const newAccount = account(id, weg_type, cons_no, {
    member_id: member.member_id,
    owed: weg_type === 'ELECTRIC' ? undefined : 5630,
    create_time: dateText(daysAgo(0)),
  })
  bills.accounts.push(newAccount)
  return { bind_id: id }
})

answer<typeof api.queryBillArrears>('POST /cps/gas/query_arrears', ({ member, params }) => {
  const account = ownAccount(member, params.bind_id)
  const unit =
    units.find(({ instId, type }) => instId === params.instId && type === account.weg_type) ??
    refuse('该缴费单位下没有此户号')
  Object.assign(account, { inst_id: unit.instId, pubms_code: unit.instName })
  return {
    bind_id: account.id,
    consNo: account.cons_no,
    instName: unit.instName,
    consAddr: `${unit.city}市文三路***号2幢***室`,
    subBizType: account.weg_type,
    chargeMode: account.owed === undefined ? '5' : '1',
    instBills: account.owed
      ? [{ amount: fromFen(account.owed + 2000), balance: fromFen(account.owed) }]
      : [],
  }
})
answer<typeof api.createBillOrder>('POST /cps/gas/order_create', ({ member, params }) => {
  const account = ownAccount(member, params.bind_id)
  const money = formatMoney(params.amount)
  demand(account.owed === undefined || account.owed === toFen(money), '账单已变化，请重新查询')
  demand(toFen(money) <= 50000, '每个自然月充值上限500元')
  const { order_no } = addPartnerOrder(member, money, {
    channelId: 19,
    ...billFields(account, money),
  })
  return { orderNo: order_no }
})
