/*
 * Holds favourites and visits as lists of member and goods ID pairs, seeded for member 1001. New
 * visits go to the front, which keeps the history newest first.
 */
import { dateText, daysAgo, seeded } from '../basics'

// Members' favourites and browsing history, newest first.

const ofDemoMember = (goods_id: number) => ({ member_id: 1001, goods_id })
export const favourites = seeded(() => ({
  list: [
    109, 124, 137, 101, 117, 102, 133, 141, 106, 148, 119, 111, 155, 126, 108, 160, 134, 139, 112,
    149, 105, 164, 128, 143, 150,
  ].map(ofDemoMember),
}))

/** Number of goods viewed today, yesterday, and so on. */
const visitsPerDay = [4, 7, 2, 0, 9, 5, 6]
/**
 * 23 and 64 share no factor, so the 33 seeded visits all concern different goods: 101, 124, 147,
 * 106 and so on.
 */
export const browsingHistory = seeded(() => ({
  list: visitsPerDay
    .flatMap((count, days) =>
      Array.from({ length: count }, (_, index) => dateText(daysAgo(days) - index * 60)),
    )
    .map((browse_time, index) => ({
      ...ofDemoMember(101 + ((index * 23) % 64)),
      browse_time,
    })),
}))
export function recordVisit(member_id: number, goods_id: number) {
  // Dropping the member's earlier visit to the same goods keeps one entry per pair.
  browsingHistory.list = [
    { member_id, goods_id, browse_time: dateText(daysAgo(0)) },
    ...browsingHistory.list.filter(
      visit => visit.member_id !== member_id || visit.goods_id !== goods_id,
    ),
  ]
}
