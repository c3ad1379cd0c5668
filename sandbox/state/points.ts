/*
 * Keeps a log of point changes, newest first, and adjusts the member's points together with each
 * new entry. The log starts with 46 generated rows that do not add up to the member's points.
 */
import { dateText, daysAgo, seeded } from '../basics'
import type { Member } from './members'

/** Reasons for which points are added or deducted. */
export const pointSources = {
  recharge: '套餐充值',
  card: '卡密兑换',
  create: 'AI创作',
  refund: '创作失败返还',
  order: '购物返积分',
  exchange: '积分兑换',
  wheel: '幸运转盘',
  sign: '每日签到',
}
type Source = keyof typeof pointSources
interface PointChange {
  id: number
  member_id: number
  source: Source
  amount: number
  time: string
}

const recurringChanges: [Source, number][] = [
  ['create', -60],
  ['order', 12],
  ['create', -5],
  ['recharge', 600],
  ['create', -120],
  ['refund', 120],
  ['exchange', -300],
  ['create', -10],
  ['card', 100],
]
/** Newest first. */
export const points = seeded(() => ({
  changes: Array.from({ length: 46 }, (_, index): PointChange => {
    // Cycles through the nine entries: index 9 is 'create' with -60 again.
    const [source, amount] = recurringChanges[index % recurringChanges.length]
    // Index 0 is the newest row with ID 46, and index 45 the oldest with ID 1.
    return {
      id: 46 - index,
      member_id: 1001,
      source,
      amount,
      time: dateText(daysAgo(index * 2.7) - 3600),
    }
  }),
}))

/**
 * A negative `amount` deducts, without a check for sufficient points. The first new entry gets ID
 * 47.
 */
export function changePoints(member: Member, source: Source, amount: number) {
  member.point += amount
  points.changes.unshift({
    id: points.changes.length + 1,
    member_id: member.member_id,
    source,
    amount,
    time: dateText(daysAgo(0)),
  })
}
