/*
 * Answers the requests of a supplier's account pages: profile, qualification, wallet, top-ups and
 * balance logs. The handlers read and write the record that `supplierOf` returns, so a change
 * shows in the next reply. Some requests depend on earlier ones: a wallet needs a qualification, a
 * bound card needs a wallet, and a top-up needs a code that was requested before. Amounts are
 * stored in fen and converted when they enter or leave.
 */
import type * as api from '../src/addon/saas_supply_chain/api/account'
import type * as seller from '../src/api/seller'
import { groupRows } from '../src/utils/groups'
import { fromFen, toFen } from '../src/utils/money'
import { answer } from './answer'
import { dateText, daysAgo, demand } from './basics'
import { isValidCode } from './state/members'
import { supplierOf, type BalanceChange } from './state/suppliers'

const zeroOnSuccess = { successCode: 0 } as const
/**
 * Takes the size of the net sum, so a month of spending gives a positive figure: -12800 and -4700
 * become 17500 fen. The initial `dcp` rows of member 1001 add up to 128850 fen.
 */
const total = (changes: BalanceChange[]) =>
  fromFen(Math.abs(changes.reduce((sum, { fen }) => sum + fen, 0)))

// ---- account and qualification ----

answer<typeof seller.getSupplyInfo>(
  'GET /saas_supply_chain/info',
  ({ member }) => ({ ...supplierOf(member).account, dcp_money: total(supplierOf(member).dcp) }),
  zeroOnSuccess,
)
answer<typeof api.updateSupplyInfo>(
  'POST /saas_supply_chain/updateApply',
  ({ member, params: { logo, name, type, phone } }) => {
    demand(name, '请输入供应链名称')
    Object.assign(supplierOf(member).account, { logo, name, type, phone })
  },
  zeroOnSuccess,
)
answer<typeof seller.getSupplyMerchantInfo>(
  'GET /saas_supply_chain/merchantInfo',
  ({ member }) => supplierOf(member).business ?? null,
  zeroOnSuccess,
)
// Replaces an existing qualification and sets the status back to 1, even if it was 2. With
// `business` set, `supplierOf` no longer takes data from the onboarding.
answer<typeof api.applyMerchant>('POST /saas_supply_chain/applyMerchant', ({ member, params }) => {
  demand(/^1\d{10}$/.test(params.lawyerPhone), '法人手机号格式不正确')
  const supplier = supplierOf(member)
  supplier.business = params as api.QualificationApplication
  supplier.account.status = 1
})

// ---- wallet ----

answer<typeof api.registerWallet>(
  'POST /aggregate_payment/register_qwallet',
  ({ member, params: { lawyerPhone } }) => {
    const supplier = supplierOf(member)
    demand(supplier.business, '请先完成资质认证')
    // 13800000000 is well formed but always refused, which makes the mismatch message
    // reproducible.
    const isOwnNumber = /^1\d{10}$/.test(lawyerPhone) && lawyerPhone !== '13800000000'
    demand(isOwnNumber, '手机号与法人实名信息不一致')
    // The spread keeps a card that is already bound when the wallet is registered again.
    supplier.wallet = { ...supplier.wallet, lawyerPhone }
  },
)
answer<typeof api.bindWalletCard>('POST /aggregate_payment/bind_card', ({ member, params }) => {
  const { wallet } = supplierOf(member)
  demand(wallet, '请先开通企业钱包')
  // This one card number triggers the mismatch message; other numbers are accepted.
  demand(params.accountNo !== '6222000000000000', '账户户名与卡号不匹配')
  wallet.card = params as api.WalletCard
})
answer<typeof seller.getWalletCard>(
  'GET /aggregate_payment/get_card',
  ({ member }) => supplierOf(member).wallet?.card ?? null,
)

// ---- balances ----

answer<typeof api.sendTopUpCode>('GET /saas_common/send_pmo_auth_code', ({ member, params }) => {
  // `order_no` carries the member's ID here, not the number of an order.
  demand(Number(params.order_no) === member.member_id, '会员信息不符')
  supplierOf(member).hasCode = true
})
answer<typeof api.payDcpMoney>(
  'POST /saas_supply_chain/payDcpMoney',
  ({ member, params: { dcp_money, pay_password, auth_code } }) => {
    const supplier = supplierOf(member)
    demand(Number(dcp_money) >= 200, '充值金额不正确')
    demand(pay_password === member.pay_password, '支付密码错误')
    demand(supplier.hasCode && isValidCode(auth_code), '授权码错误')
    // Uses up the code only after all checks have passed, so a wrong password or amount does not
    // cost the member the code. A second top-up needs a new one.
    supplier.hasCode = false
    supplier.dcp.unshift({ fen: toFen(dcp_money), time: daysAgo(0) })
  },
  { msg: '充值成功' },
)

/**
 * Cuts the date after the month to get the group title: 2026-03-05 becomes 2026年03月.
 */
const groupByMonth = <Row extends BalanceChange>(rows: Row[]) =>
  groupRows(rows, ({ time }) => dateText(time).replace(/-(\d+).*/, '年$1月'))
answer<typeof api.getDcpLog>('GET /saas_supply_chain/dcp_money_log', ({ member }) =>
  groupByMonth(supplierOf(member).dcp).map(([title, rows]) => ({
    title,
    summary: {
      worn: total(rows.filter(({ fen }) => fen < 0)),
      recharge: total(rows.filter(({ fen }) => fen > 0)),
    },
    records: rows.map(({ fen, time }) => ({
      remark: fen > 0 ? 'DCP预存' : '订单磨损',
      money: (fen > 0 ? '+' : '') + fromFen(fen),
      time: dateText(time),
    })),
  })),
)
// Rows of type 3 appear among the records but in neither sum, so the records of a month can exceed
// its two totals.
answer<typeof api.getBacLog>(
  'GET /saas_supply_chain/ledgeMoneyLog',
  ({ member }) =>
    groupByMonth(supplierOf(member).bac).map(([money_str, rows]) => ({
      money_str,
      subMoney: total(rows.filter(({ type }) => type === 2)),
      addMoney: total(rows.filter(({ type }) => type === 1)),
      records: rows.map(({ type, fen, time }) => ({
        type,
        money: fromFen(fen),
        create_time: dateText(time),
      })),
    })),
  zeroOnSuccess,
)
answer<typeof api.setWarningLevel>(
  'POST /saas_supply_chain/tipPersent',
  ({ member, params }) => {
    supplierOf(member).warningLevel = params.tipPersent
  },
  zeroOnSuccess,
)
