import type { Id, PageQuery } from '@/api/types'
import type { VoucherRecord } from '@/api/wallet'
import type { PagedData } from '@/request/client'
import { partnerClient } from '@/request/partner'

// ---- the store ----

/**
 * Applies for the promotion tool. The server refuses with code 1001 if the member does not have
 * enough vouchers.
 */
export const applyForMagicPush = () =>
  partnerClient.post('/magic_push/apply', {}, { showErrorMessage: false })
export const getActivityCode = (merchant_id: Id) =>
  partnerClient.post<{ qr_code: string }>(
    '/magic_push/apply_qr_code',
    { merchant_id },
    { showErrorMessage: false },
  )

export interface Choice {
  name: string
  value: Id
  pic?: string
}
export const getChoices = (kind: 'push_platform' | 'award_type' | 'push_type') =>
  partnerClient.get<Choice[] | null>(`/magic_push/${kind}_map`)

export interface PushSettings {
  is_open: string
  /** Values of the selected platforms, joined by ",". */
  push_platform: string
  award_type: Id
  everyone_times: number | string
  push_type: Id
}
export const savePushSettings = (settings: PushSettings) =>
  partnerClient.post('/magic_push/apply_modify', { ...settings, award_num: '', magic_push_url: '' })

/** Loads the vouchers that were deducted for promotions (`bus_type` 2). */
export const getDeductions = (query: { planet_id: string; page: number; page_size: number }) =>
  partnerClient.get<{ records?: VoucherRecord[]; total?: number }>(
    '/saas_common/agent_money/getVoucherRecords',
    {
      ...query,
      bus_type: 2,
      business_type: '',
      start_time: '',
      end_time: '',
    },
  )

// ---- the customer ----

export interface MagicPushTask {
  apply_id: Id
  merchant_info: { pic: string; name: string } | null
  push_platform_name: { pic: string; name: string }[] | null
  /** 1: one-time task; 2: daily task. */
  push_type: number | string
  /** Name of the reward, such as "金豆". */
  award_type: string
  award_num: number | string
  /** How often the member can do a daily task per day. */
  threshold?: number | string | null
  /** How often the member has done the task today. */
  finished_count?: number | string | null
  /** 2: reward pending; 3: completed. */
  status: number | string
  push_date?: string | null
}
/** `type` "1": in progress; "2": done. */
export const getTasks = (query: PageQuery & { type: string; planet_id: Id }) =>
  partnerClient.get<PagedData<MagicPushTask>>('/magic_push/task_list', query)
export const getTaskCounts = (planet_id: Id) =>
  partnerClient.get<{ uncompleted_count?: number; completed_count?: number }>(
    '/magic_push/task_count',
    { planet_id },
    { silent: true },
  )
