import { requestClient, type RequestOptions } from '@/request/client'

export interface MemberInfo {
  member_id: number
  /** Number that the app displays as the member's "UID". Requests use `member_id` instead. */
  member_no?: string
  username: string
  nickname: string
  headimg: string
  mobile: string
  country_code?: string
  balance: string
  money: string
  point: number
  /** Commission that can be withdrawn. */
  commission?: string
  /** Commission earned in total. */
  commission_get?: string
  /** Commission in pending withdrawals. */
  commission_cash_outing?: string
  member_level?: number
  member_level_name?: string
  wx_openid?: string
  planet_id?: string
  /** 1: male; 2: female. */
  sex?: number
  birthday?: string
  /** Introduction on the member's community page. */
  intro?: string
  /** Cover picture of the member's community page. */
  back_img?: string
}

export const getMember = (options?: RequestOptions) =>
  requestClient.get<MemberInfo>('member/member', {}, options)
