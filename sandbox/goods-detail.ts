/*
 * Answers requests for coupons and for the evaluations of goods. Taking a coupon adds an entry to
 * `taken` and raises the coupon's receive_count, and the coupon list works out each member's own
 * figures from those entries. Evaluations are only read here.
 */
import type { Coupon } from '../src/api/coupon'
import type { GoodsEvaluation } from '../src/api/goods'
import { api, dateText, daysAgo, demand, ok, paged, params, picture, seeded } from './core'
import { memberOf, signedInMember } from './member'

/**
 * The two omitted fields depend on who asks, so they are added when the list is requested.
 */
type CouponSeed = Omit<Coupon, 'member_receive_count' | 'is_receive'>
/**
 * By default a coupon has no total limit (-1) and may be taken once per member. `more` is spread
 * last, so it overrides these defaults.
 */
const coupon = (id: number, title: string, price: string, min_condition_money: string, more: Partial<CouponSeed> = {}): CouponSeed => ({
  id, title, price, min_condition_money, valid_type: 1, length: 7, valid_end_time: '', sum_count: -1, receive_count: 0, limit_count: 1, ...more,
})

/**
 * The samples cover the different cases: coupon 2 may be taken twice, coupon 3 ends on a fixed
 * date ten days ahead, and coupon 4 has 50 of 50 copies gone, so taking it is refused.
 */
export const coupons = seeded(() => ({
  list: [
    coupon(1, '新人立减券', '5.00', '0.00'),
    coupon(2, '满百优惠券', '12.50', '100.00', { limit_count: 2 }),
    coupon(3, '周末专享券', '20.00', '200.00', { valid_type: 2, valid_end_time: dateText(daysAgo(-10)) }),
    coupon(4, '早鸟券', '30.00', '300.00', { sum_count: 50, receive_count: 50 }),
  ],
  /** Coupons that members took, one entry a copy. */
  taken: [] as { member_id: number; coupon_id: number }[],
}))
/**
 * Without a member the count is 0, since each entry carries a numeric member_id. The coupon list
 * relies on this for guests.
 */
const takenBy = (member_id: number | undefined, id: number) => coupons.taken.filter(one => one.member_id === member_id && one.coupon_id === id).length

api.get('/shop/coupon', async c => {
  const member_id = memberOf(c)?.member_id
  const rows = coupons.list.map((one): Coupon => {
    const member_receive_count = takenBy(member_id, one.id)
    return { ...one, member_receive_count, is_receive: member_receive_count > 0 }
  })
  return ok(c, await paged(c, rows))
})
api.post('/shop/coupon', async c => {
  const { member_id } = signedInMember(c)
  const { coupon_id } = await params(c)
  const found = coupons.list.find(({ id }) => id === Number(coupon_id))
  demand(found, '优惠券不存在')
  // The total is checked before the member's own limit, so a member who already has a used-up
  // coupon is told that it has run out.
  demand(found.sum_count === -1 || found.receive_count < found.sum_count, '优惠券已领完')
  demand(takenBy(member_id, found.id) < found.limit_count, '您已领取过该优惠券')
  // The entry and the counter must change together. Nothing is awaited between the checks and
  // these two lines, so two requests cannot both take the last copy.
  coupons.taken.push({ member_id, coupon_id: found.id })
  found.receive_count++
  return ok(c, null, '领取成功')
})

/**
 * The optional elements at the end let a row leave out pictures and reply; evaluation then fills
 * in an empty list and an empty string.
 */
type Told = [goods_id: number, days: number, scores: number, member_name: string, content: string, pictures?: string[], explain_first?: string]
const evaluation = (...[goods_id, days, scores, member_name, content, pictures = [], explain_first = '']: Told) => ({
  goods_id, scores, member_name, content, explain_first, image_mid: pictures, images: pictures,
  member_head: picture('avatar', 'user'), create_time: dateText(daysAgo(days)),
})
/** The newest first. */
export const evaluations = seeded(() => ({
  list: [
    evaluation(101, 1, 5, '青**茶', '汤色清亮，回甘很明显，包装也精致，送长辈很合适。', [picture('goods', 'cup'), picture('goods', 'leaf')], '感谢喜欢，欢迎再来！'),
    evaluation(101, 6, 4, '阿**禾', '味道不错，物流快。'),
    evaluation(102, 3, 5, 'L**n', '降噪效果很好，戴一天也不夹头。', [picture('goods', 'headphones')]),
    evaluation(101, 12, 2, '匿名用户', '罐子有点磕碰。'),
  ] as (GoodsEvaluation & { goods_id: number })[],
}))
api.get('/shop/goods/evaluate/list', async c => {
  const { goods_id } = await params(c)
  const found = evaluations.list.filter(one => one.goods_id === Number(goods_id))
  // The count covers all matches, while the list stops at the first three in stored order.
  return ok(c, { count: found.length, list: found.slice(0, 3) })
})
