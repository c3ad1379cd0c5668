import type { RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

// Promotion tool: customers publish short videos for a store, which pays for them in vouchers.

export interface MagicPushConfig {
  /** Voucher balance required to apply, and the member's current balance. */
  consumer_voucher: number | string
  member_consumer_voucher: number | string
  /** Period in which the application is shown as free of charge. */
  activity_start_date?: string
  activity_end_date?: string
}
export const getMagicPushConfig = () =>
  partnerClient.get<Partial<MagicPushConfig>>('/magic_push/config', {}, { fallback: {} })

export interface MagicPushApplyInfo {
  /** 0: the application is under review; 2: the store has no back office for its promotions. */
  status: number | string
  /** 1: the promotion is running. */
  is_open: number | string
  /** Maximum number of promotions per person. */
  everyone_times: number | string
  /** 1: one-time task; 2: daily task. */
  push_type: number | string
  /** Platform names, joined by ",". */
  push_platform: string
  /** Vouchers deducted per promotion. */
  award_deduct_num: number | string
  magic_admin_url: string
  magic_admin_account: string
  magic_admin_pwd: string
}
export interface MagicPushAccount {
  /** 0: the store has not applied yet. */
  is_apply: number
  apply_info?: MagicPushApplyInfo | null
  /** Remaining free promotions, and the price in vouchers of each further one. */
  product_free_num: number | string
  product_deduct_num: number | string
  push_times: number | string
}
export const getMagicPushApplyInfo = () =>
  partnerClient.get<MagicPushAccount>('/magic_push/apply_info')

/** Returns the page where a customer publishes a video. It opens outside the app. */
export const getMagicPushUrl = (
  task: { apply_id: number | string; planet_id: number | string },
  options?: RequestOptions,
) => partnerClient.post<{ url: string }>('/magic_push/get_push_url', task, options)
