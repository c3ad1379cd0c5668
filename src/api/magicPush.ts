import type { RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

// Promotion tool: customers publish short videos for a store, which pays for them in vouchers.

export interface MagicPushConfig {
  /** Vouchers that a member needs in order to apply. */
  consumer_voucher: number | string
  /** The member's current number of vouchers. */
  member_consumer_voucher: number | string
  /** Start of a campaign during which the app shows the tool as free of charge. */
  activity_start_date?: string
  /** End of the campaign. */
  activity_end_date?: string
}
export const getMagicPushConfig = () =>
  partnerClient.get<Partial<MagicPushConfig>>('/magic_push/config', {}, { fallback: {} })

export interface MagicPushApplyInfo {
  /**
   * 0: the application is under review; 2: the store has no login for the tool's back office (the
   * `magic_admin_…` fields).
   */
  status: number | string
  /** 1: the promotion is running. */
  is_open: number | string
  /** How often each customer can publish a video for the store. */
  everyone_times: number | string
  /** 1: one-time task; 2: daily task. */
  push_type: number | string
  /** Values of the selected platforms, joined by ",". */
  push_platform: string
  /** Vouchers that the store pays per published video. */
  award_deduct_num: number | string
  magic_admin_url: string
  magic_admin_account: string
  magic_admin_pwd: string
}
export interface MagicPushAccount {
  /** 0: the store has not applied yet. */
  is_apply: number
  apply_info?: MagicPushApplyInfo | null
  /** Number of videos that the store still gets free of charge. */
  product_free_num: number | string
  /** Price in vouchers of each further video. */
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
