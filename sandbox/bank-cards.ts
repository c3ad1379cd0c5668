/*
 * Imitates the payment firms with which a member binds bank cards, and manages the bound cards.
 * Most firms bind in two requests: the first stores the card number in `signing` under a random
 * key, the second finds it by that key and passes it to `bind`. Bound cards live in
 * `payments.cards`, shared with the payment state, and `cardsOf` narrows them to one member and
 * one firm. Each firm has its own default card.
 */
import type * as api from '../src/addon/merchant/api'
import { answer } from './answer'
import { dateText, dateInDays, daysAgo, demand, randomKey, seeded } from './basics'
import { isValidCode, type Member } from './state/members'
import { payments } from './state/payment'

const firms: api.CardFirm[] = [
  { name: '银胜', key: 'yinsheng' },
  { name: '汇聚', key: 'joinpay' },
  { name: '汇付', key: 'huifu' },
  { name: '快付', key: 'kuaipay', type: 'PAY_WAY_KUAIPAY_BANK' },
  { name: '万事达', key: 'master' },
]
/**
 * Both kinds of card are supported unless a flag says otherwise, so `'Y', 'N'` makes a bank that
 * takes credit cards only.
 */
const bank = (
  bankname: string,
  supportCreditCard: 'Y' | 'N' = 'Y',
  supportDebitCard: 'Y' | 'N' = 'Y',
): api.Bank => ({
  bankname,
  supportCreditCard,
  supportDebitCard,
})
const banks = [
  bank('招商银行'),
  bank('中国工商银行'),
  bank('中国建设银行'),
  bank('中国农业银行'),
  bank('中国银行'),
  bank('交通银行'),
  bank('浦发银行'),
  bank('中信银行'),
  bank('平安银行', 'Y', 'N'),
  bank('广发银行', 'Y', 'N'),
  bank('中国邮政储蓄银行', 'N', 'Y'),
  bank('杭州银行', 'N', 'Y'),
]

answer<typeof api.getSigningCompany>('GET /voskshop/orderpay/get_signing_company', () => firms)
// Any type other than `credit`, including a missing one, lists the banks for debit cards.
answer<typeof api.getBankList>('GET /voskshop/orderpay/bank_list', ({ params }) =>
  banks.filter(
    bank =>
      bank[params.bank_card_type === 'credit' ? 'supportCreditCard' : 'supportDebitCard'] === 'Y',
  ),
)

/**
 * The default flag is managed within this selection, so changing it at one firm does not touch the
 * cards at another.
 */
const cardsOf = (member: Member, firm: string) =>
  payments.cards.filter(card => card.member_id === member.member_id && card.firm === firm)
answer<typeof api.getBoundCards>('GET /voskshop/orderpay/get_bind_bank', ({ member, params }) =>
  cardsOf(member, params.signing_company),
)
answer<typeof api.setDefaultCard>(
  'POST /voskshop/orderpay/update_default_bank',
  ({ member, params }) => {
    // Rewrites the flag of every card in the selection, which leaves at most one default. The IDs
    // are compared as numbers because the request may carry a string.
    for (const card of cardsOf(member, params.signing_company))
      card.is_default = Number(card.id === Number(params.id))
  },
)
// The firms use different paths to unbind a card, but the card's ID alone identifies it, so one
// handler serves them all.
for (const path of [
  '/voskshop/orderpay/joinpay/bank_un_sign',
  '/voskshop/protocol/cancelProtocol',
  '/aggregate_payment/unbindCard',
]) {
  answer(`POST ${path}`, ({ member, params: { id } }) => {
    // The member must match as well as the ID; the card of another member counts as not found.
    const card = payments.cards.find(
      boundCard => boundCard.id === Number(id) && boundCard.member_id === member.member_id,
    )
    demand(card, '银行卡不存在')
    payments.cards = payments.cards.filter(boundCard => boundCard !== card)
    // Looks for a successor after the removal, so that the removed card cannot be picked. If it
    // was the default, the first remaining card of the same firm takes over; with no card left,
    // nothing happens.
    const [next] = cardsOf(member, card.firm)
    if (card.is_default && next) next.is_default = 1
  })
}

// ---- binding a card: SMS code, then confirmation ----

/**
 * Bank cards whose binding has not been confirmed by SMS code yet. The key is the ID of the binding
 * request.
 */
const signing = seeded(() => ({
  cards: {} as Record<string, { number: string; bank_name: string }>,
}))

/**
 * The first card at a firm becomes the default even if the caller did not ask for it. Older cards
 * lose the flag before the new one is added, which keeps a single default. The new ID is one above
 * the highest of all members, or 1 for an empty list. Only the first and last four digits are
 * stored: 6222021234567890 becomes `6222 **** **** 7890`.
 */
function bind(member: Member, firm: string, number: string, bank_name: string, isDefault = false) {
  const ownCards = cardsOf(member, firm)
  const is_default = Number(isDefault || !ownCards.length)
  if (is_default) for (const card of ownCards) card.is_default = 0
  payments.cards.push({
    id: Math.max(0, ...payments.cards.map(card => card.id)) + 1,
    member_id: member.member_id,
    firm,
    payer_bank_account_no: `${number.slice(0, 4)} **** **** ${number.slice(-4)}`,
    bank_name,
    created_at: dateText(daysAgo(0)),
    is_default,
  })
}
const calls = [
  [
    'joinpay',
    '/voskshop/orderpay/joinpay/send_bank_sign_sms',
    '/voskshop/orderpay/joinpay/bank_sign',
  ],
  ['yinsheng', '/voskshop/protocol/signProtocol', '/voskshop/protocol/confirmSignProtocol'],
  ['huifu', '/aggregate_payment/bindCardSms', '/aggregate_payment/bindCardSign'],
  ['kuaipay', '/aggregate_payment/common/bindCardSms', '/aggregate_payment/common/bindCardSign'],
]
// The firms name the same fields differently, so both handlers accept either spelling.
for (const [firm, send, confirm] of calls) {
  answer(`POST ${send}`, ({ params }) => {
    // A missing number also fails the pattern, since it is tested as the text `undefined`.
    const number: string = params.accountNo ?? params.card_no
    demand(/^\d{16,19}$/.test(number), '银行卡号有误')
    const key = randomKey()
    signing.cards[key] = { number, bank_name: params.bankName ?? params.bank_name ?? '信用卡' }
    // The key goes out under several names, so that each firm's client finds it under the one it
    // expects. `req_date` is the date without dashes.
    return {
      ...(params.bankName ? { mch_order_no: key } : { request_no: key }),
      req_seq_id: key,
      req_date: dateInDays(0).replaceAll('-', ''),
    }
  })
  answer(`POST ${confirm}`, ({ member, params }) => {
    // An unknown key means that no SMS was requested, or that a reset has cleared the pending
    // cards.
    const card = signing.cards[params.request_no ?? params.org_req_seq_id]
    demand(card, '请先获取验证码')
    demand(isValidCode(params.smsCode ?? params.verify_code), '验证码错误')
    bind(member, firm, card.number, params.bank_name ?? card.bank_name)
  })
}
// This firm binds in one step, without an SMS code. The balance is created only if the member has
// none, so binding another card keeps the existing amount.
answer(
  'POST /voskshop/orderpay/memberBindBank',
  ({ member, params: { payer_bank_account_no: number, is_default } }) => {
    demand(/^\d{16,19}$/.test(number), '银行卡号有误')
    bind(member, 'master', number, '万事达卡', is_default === '1')
    payments.storedValue[member.member_id] ??= '0.00'
  },
)
