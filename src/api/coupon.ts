import type { Id, PageQuery } from './types'
import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** What a coupon says of itself; the lists of the server name some of it differently. */
export interface CouponFacts {
  title: string
  /** The name of its kind. */
  type_name?: string
  price?: string
  coupon_price?: string
  /** "0.00": no threshold. */
  min_condition_money: string
  coupon_min_price?: string
  /** 1 counts `length` days from taking it, 2 runs until `valid_end_time`. */
  valid_type?: number
  length?: number
  valid_end_time?: string
  /** The end of a copy that a member holds. */
  expire_time?: string
}

/** A coupon that members may take. */
export interface Coupon extends CouponFacts {
  id: number
  price: string
  /** Copies issued (-1: no limit) and taken. */
  sum_count: number
  receive_count: number
  /** Copies that one member may take, and that this one took. */
  limit_count: number
  member_receive_count: number
  is_receive: boolean | number
}

export interface CouponQuery extends Partial<PageQuery> {
  order?: string
  sort?: string
  type?: string | number
  /** Those that count for a goods item. */
  category_id?: Id
  goods_id?: Id
}
export const getCouponList = (query: CouponQuery, options?: RequestOptions) =>
  requestClient.get<PagedData<Coupon>>('shop/coupon', query, options)
export const receiveCoupon = (coupon: { coupon_id: number; number: number; type?: string }) =>
  requestClient.post('shop/coupon', coupon, { showSuccessMessage: true })

/** 1 can be used, 2 is used, 3 has expired, 4 is not valid any more. */
export type CouponStatus = 1 | 2 | 3 | 4
/** A copy that the member holds of the coupon `coupon_id`. */
export interface MemberCoupon extends CouponFacts {
  coupon_id: number
}
export const getMemberCoupons = (
  query: PageQuery & { status: CouponStatus; type: string | number },
) => requestClient.get<PagedData<MemberCoupon>>('shop/member/coupon', query)
export const getMemberCouponCounts = () =>
  requestClient.get<{ status: CouponStatus; status_name: string; count: number }[]>(
    'shop/member/coupon/status_count',
  )
export const getCouponTypes = () =>
  requestClient.get<{ label: string; value: string | number }[]>('shop/coupon_type')

export function couponTexts(
  {
    price,
    coupon_price = price,
    min_condition_money,
    coupon_min_price = min_condition_money,
    valid_type,
    length,
    valid_end_time,
    expire_time,
  }: CouponFacts,
  until = '有效期至',
) {
  const end = (expire_time ?? valid_end_time ?? '').slice(0, 10)
  return {
    price: Number(coupon_price),
    threshold: Number(min_condition_money) ? `满${Number(coupon_min_price)}元可用` : '无门槛',
    validity:
      expire_time === undefined && Number(valid_type) === 1
        ? `领取之日起${length}天内有效`
        : end && `${until} ${end}`,
  }
}

/** Whether a member can take it, can only use it, or comes too late. */
export function couponState(
  coupon: Coupon,
  isSignedIn: boolean,
): 'collecting' | 'using' | 'collected' {
  const { sum_count, receive_count, limit_count, member_receive_count, is_receive } = coupon
  if (Number(sum_count) !== -1 && Number(receive_count) === Number(sum_count)) return 'collected'
  return isSignedIn && Number(is_receive) && Number(limit_count) === Number(member_receive_count)
    ? 'using'
    : 'collecting'
}
