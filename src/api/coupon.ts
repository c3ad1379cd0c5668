import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** A coupon that members may take. */
export interface Coupon {
  id: number
  title: string
  price: string
  /** "0.00": no threshold. */
  min_condition_money: string
  /** 1 counts `length` days from taking it, 2 runs until `valid_end_time`. */
  valid_type: number
  length: number
  valid_end_time: string
  /** Copies issued (-1: no limit) and taken. */
  sum_count: number
  receive_count: number
  /** Copies that one member may take, and that this one took. */
  limit_count: number
  member_receive_count: number
  is_receive: boolean | number
}

export const getCouponList = (query: Record<string, any>, options?: RequestOptions) => requestClient.get<PagedData<Coupon>>('shop/coupon', query, options)
export const receiveCoupon = (coupon: { coupon_id: number; number: number; type?: string }) =>
  requestClient.post('shop/coupon', coupon, { showSuccessMessage: true })

/** Whether a member can take it, can only use it, or comes too late. */
export function couponState(coupon: Coupon, isSignedIn: boolean): 'collecting' | 'using' | 'collected' {
  const { sum_count, receive_count, limit_count, member_receive_count, is_receive } = coupon
  if (sum_count !== -1 && receive_count === sum_count) return 'collected'
  return isSignedIn && is_receive && limit_count === member_receive_count ? 'using' : 'collecting'
}
