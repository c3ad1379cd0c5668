import type { Coupon } from '@/api/coupon'
import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

export interface ShopCoupon extends Coupon {
  /**
   * Only sent for coupons on offer. 2: the shop itself distributes the coupon, so members cannot
   * claim it.
   */
  receive_type?: number
}
/** Coupon with a description of the goods that it applies to. */
export interface CouponDetail extends ShopCoupon {
  range_text: string
}
export const getCouponDetail = (coupon_id: number | string) =>
  requestClient.get<CouponDetail>(endpoints.couponDetail, { coupon_id })
