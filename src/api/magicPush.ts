import type { RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

// The promotion tool: customers publish short videos for a store, which pays for them with vouchers.

export interface MagicPushConfig {
  /** The balance of vouchers that an application needs, and the member's own. */
  consumer_voucher: number | string
  member_consumer_voucher: number | string
  /** While the application is shown as free. */
  activity_start_date?: string
  activity_end_date?: string
}
export const getMagicPushConfig = () =>
  partnerClient.get<Partial<MagicPushConfig>>('/magic_push/config', {}, { none: {} })

export interface MagicPushApplyInfo {
  /** 0: in review; 2: without a back office. */
  status: number | string
  /** 1: the promotion runs. */
  is_open: number
  /** Promotions for each person. */
  everyone_times: number | string
  /** 1: a single task; 2: a daily one. */
  push_type: number | string
  /** Joined by ",". */
  push_platform: string
  /** The vouchers that one promotion takes. */
  award_deduct_num: number | string
  magic_admin_url: string
  magic_admin_account: string
  magic_admin_pwd: string
}
export interface MagicPushAccount {
  /** 0: the store has not applied. */
  is_apply: number
  apply_info?: MagicPushApplyInfo | null
  /** Promotions that are still free, and the vouchers for each one after them. */
  product_free_num: number | string
  product_deduct_num: number | string
  push_times: number | string
}
export const getMagicPushApplyInfo = () =>
  partnerClient.get<MagicPushAccount>('/magic_push/apply_info')

/** Where a customer publishes; it opens outside the app. */
export const getMagicPushUrl = (
  task: { apply_id: number | string; planet_id: number | string },
  options?: RequestOptions,
) => partnerClient.post<{ url: string }>('/magic_push/get_push_url', task, options)
