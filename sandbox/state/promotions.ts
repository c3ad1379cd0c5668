import type { MagicPushApplyInfo } from '../../src/api/magicPush'
import { seeded } from '../basics'
import type { Member } from './members'

/** A store's application for the promotion tool. */
export interface Promotion extends MagicPushApplyInfo {
  /** Time of the automatic approval, in milliseconds. */
  approvedAt: number
  product_free_num: number
  push_times: number
}
/**
 * `needed` is the minimum voucher balance for an application, `price` the price of one promotion in
 * vouchers.
 */
export const promotionTerms = { needed: 100, price: 2 }

const application = (member_id: number, approvedAt: number): Promotion => ({
  approvedAt,
  status: 0,
  is_open: 0,
  everyone_times: '',
  push_type: '',
  push_platform: '',
  award_deduct_num: promotionTerms.price,
  magic_admin_url: 'https://push.example.com',
  magic_admin_account: `push${member_id}`,
  magic_admin_pwd: `Push@${member_id}`,
  product_free_num: 3,
  push_times: 0,
})

export const promotions = seeded(() => ({
  byMember: {
    1001: {
      ...application(1001, 0),
      is_open: 1,
      everyone_times: 2,
      push_type: 2,
      push_platform: '1,2',
      product_free_num: 0,
      push_times: 19,
    },
  } as Record<number, Promotion | undefined>,
}))

/** Returns the member's application, after approving it if its time has come. */
export function promotionOf({ member_id }: Member) {
  const promotion = promotions.byMember[member_id]
  const isDue = promotion?.status === 0 && Date.now() >= promotion.approvedAt
  if (isDue) promotion.status = 1
  return promotion
}
export function applyForPromotion({ member_id }: Member) {
  promotions.byMember[member_id] ??= application(member_id, Date.now() + 10_000)
  return promotions.byMember[member_id]
}
