import type { Coupon } from '../../src/api/coupon'
import { dateText, daysAgo, demand, seeded } from '../basics'

interface CouponKind extends Omit<Coupon, 'member_receive_count' | 'is_receive'> {
  /** The shop hands it out itself: it stands in no list to take it from. */
  is_given?: boolean
}
const kind = (id: number, title: string, price: string, min_condition_money: string, more: Partial<CouponKind> = {}): CouponKind => ({
  id, title, price, min_condition_money, valid_type: 1, length: 7, valid_end_time: '', sum_count: -1, receive_count: 0, limit_count: 1, ...more,
})

/** A copy that a member holds. */
export interface OwnCoupon {
  id: number
  coupon_id: number
  member_id: number
  create_time: string
  expire_time: string
  is_used?: boolean
}
const given = (id: number): OwnCoupon => ({ id, coupon_id: id, member_id: 1001, create_time: dateText(daysAgo(3)), expire_time: dateText(daysAgo(-27)) })

export const coupons = seeded(() => ({
  kinds: [
    kind(1, '满100减10元', '10.00', '100.00', { is_given: true }),
    kind(2, '新人立减5元', '5.00', '0.00', { is_given: true }),
    kind(3, '大额满减券', '80.00', '800.00', { is_given: true }),
    kind(4, '新人立减券', '5.00', '0.00'),
    kind(5, '满百优惠券', '12.50', '100.00', { limit_count: 2 }),
    kind(6, '周末专享券', '20.00', '200.00', { valid_type: 2, valid_end_time: dateText(daysAgo(-10)) }),
    kind(7, '早鸟券', '30.00', '300.00', { sum_count: 50, receive_count: 50 }),
  ],
  own: [given(1), given(2), given(3)],
}))

export const copiesOf = (member_id: number | undefined, coupon_id: number) => coupons.own.filter(one => one.member_id === member_id && one.coupon_id === coupon_id).length

export function takeCoupon(member_id: number, coupon_id: number) {
  const found = coupons.kinds.find(({ id, is_given }) => id === coupon_id && !is_given)
  demand(found, '优惠券不存在')
  demand(found.sum_count === -1 || found.receive_count < found.sum_count, '优惠券已领完')
  demand(copiesOf(member_id, found.id) < found.limit_count, '您已领取过该优惠券')
  const expire_time = found.valid_type === 1 ? dateText(daysAgo(-found.length)) : found.valid_end_time
  coupons.own.push({ id: coupons.own.length + 1, coupon_id, member_id, create_time: dateText(daysAgo(0)), expire_time })
  found.receive_count++
}

/** The copies that a member can still use, with what they are worth. */
export const usableCoupons = (member_id: number) =>
  coupons.own.filter(one => one.member_id === member_id && !one.is_used && one.expire_time > dateText(daysAgo(0))).map(own => {
    const { title, price, min_condition_money } = coupons.kinds.find(({ id }) => id === own.coupon_id)!
    return { own, title, price, min_condition_money }
  })
