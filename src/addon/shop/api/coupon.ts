import type { Coupon } from '@/api/coupon'
import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

/** A coupon of the shop, and what it says only where it is offered. */
export interface ShopCoupon extends Coupon {
  /** 2: the shop hands it out itself. */
  receive_type?: number
}
/** Where a coupon holds, in words. */
export interface CouponDetail extends ShopCoupon {
  range_text: string
}
export const getCouponDetail = (coupon_id: number | string) =>
  requestClient.get<CouponDetail>(endpoints.couponDetail, { coupon_id })
