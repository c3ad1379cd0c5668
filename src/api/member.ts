import { requestClient, type RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'

export interface MemberInfo {
  member_id: number
  /** The member's number in the shop. */
  member_no?: string
  username: string
  nickname: string
  headimg: string
  mobile: string
  country_code?: string
  balance: string
  money: string
  point: number
  /** Commission: available for withdrawal, earned in total, and in pending withdrawals. */
  commission?: string
  commission_get?: string
  commission_cash_outing?: string
  member_level?: number
  member_level_name?: string
  wx_openid?: string
  planet_id?: string
  /** 1: male; 2: female. */
  sex?: number
  birthday?: string
  /** Introduction and cover picture on the member's community page. */
  intro?: string
  back_img?: string
}

export const getMember = (options?: RequestOptions) =>
  requestClient.get<MemberInfo>('member/member', {}, options)
export const getAgreement = (key: string) =>
  requestClient.get<{ agreement_key_name: string; content: string } | null>(`agreement/${key}`)

export interface PersonalInfo {
  mobile: string
  planet_id: string
  type: number
  /** The invitation code of the member's inviter; empty if the member has not bound one. */
  bind_code: string
  /** The member's own invitation code. */
  invite_code: string
}
export const getPersonalInfo = (options?: RequestOptions) =>
  partnerClient.get<PersonalInfo>('/cloud/personal_info', {}, options)
