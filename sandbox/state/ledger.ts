/*
 * Keeps one list of transactions for all accounts. Repeating patterns fill it for member 1001
 * without touching that member's balances; later changes update the balance and add an entry in
 * one step.
 */
import { fromFen, toFen } from '../../src/utils/money'
import { dateText, daysAgo, seeded } from '../basics'
import type { Member } from './members'

export type Account = 'balance' | 'money' | 'commission' | 'voucher' | 'gold_bean'
interface Change {
  id: number
  member_id: number
  purse: Account
  name: string
  /**
   * In yuan, negative for money that leaves the account.
   */
  amount: number
  time: string
  note?: string
}

/**
 * Transactions that recur, per account. `count` of them are spread over the last three months.
 */
const recurringChanges: [
  account: Account,
  count: number,
  ...changes: [name: string, amount: number, note?: string][],
][] = [
  [
    'balance',
    34,
    ['余额支付', -39.9],
    ['充值', 200],
    ['订单退款', 19.8],
    ['话费充值', -50],
    ['活动奖励', 8.88],
    ['余额支付', -126],
  ],
  ['money', 3, ['余额提现', -100]],
  [
    'commission',
    26,
    ['一级推广佣金', 12.5],
    ['二级推广佣金', 3.6],
    ['佣金提现', -50],
    ['一级推广佣金', 28],
  ],
  ['voucher', 42, ['订单返券', 6.5], ['下单抵扣', -12], ['活动赠送', 20], ['退款返还', 5]],
  [
    'gold_bean',
    33,
    ['每日任务', 5, '完成浏览任务'],
    ['订单抵扣', -3.5],
    ['下单返豆', 2.4, '订单完成后到账'],
    ['邀请好友', 10],
  ],
]
/** Returns the transactions of one account, newest first. */
const seedChanges = ([purse, count, ...changes]: (typeof recurringChanges)[number]) =>
  Array.from({ length: count }, (_, index): Omit<Change, 'id'> => {
    // Starts again after the last pattern: with six of them, index 6 repeats the first.
    const [name, amount, note] = changes[index % changes.length]
    // With 34 transactions, they lie about 2.7 days apart, and the last is about 89 days old.
    const days = (index * 92) / count
    return {
      member_id: 1001,
      purse,
      name,
      amount,
      note,
      time: dateText(daysAgo(days) - 3600),
    }
  })
/**
 * Newest first holds only within each account, since the accounts follow one another. IDs run on
 * across them, from 1 to 138.
 */
export const ledger = seeded(() => ({
  changes: recurringChanges
    .flatMap(seedChanges)
    .map((change, index) => ({ id: index + 1, ...change })),
}))

/** Changes a member's balance and records the transaction. */
export function changeBalance(
  member: Member,
  purse: 'balance' | 'money' | 'commission',
  name: string,
  fen: number,
) {
  if (!fen) return
  // Adds in whole fen to avoid the rounding errors of decimal fractions.
  member[purse] = fromFen(toFen(member[purse]) + fen)
  const { changes } = ledger
  // The ID relies on entries never being removed: the first new one gets 139.
  changes.unshift({
    id: changes.length + 1,
    member_id: member.member_id,
    purse,
    name,
    amount: fen / 100,
    time: dateText(daysAgo(0)),
  })
}
