import { requestClient, type RequestOptions } from '@/request/client'
import { partnerClient } from '@/request/partner'
import type { MemberInfo } from './member'

export type ProfileField = 'headimg' | 'nickname' | 'back_img' | 'intro' | 'sex' | 'birthday'

export const updateCommunityBackImage = (back_img: string) =>
  requestClient.post('sow_community/upBackImg', { back_img })
export const updateCommunityIntro = (intro: string) =>
  requestClient.post('sow_community/upIntro', { intro })
export const modifyMemberField = (field: ProfileField, value: string | number) =>
  requestClient.put(`member/modify/${field}`, { field, value })

/**
 * Saves a profile field. The cover picture and the introduction belong to the community, which has
 * separate endpoints for them.
 */
export function saveProfileField<Field extends ProfileField>(
  field: Field,
  value: NonNullable<MemberInfo[Field]>,
) {
  if (field === 'back_img') return updateCommunityBackImage(String(value))
  if (field === 'intro') return updateCommunityIntro(String(value))
  return modifyMemberField(field, value)
}

export interface PersonalInfo {
  mobile: string
  planet_id: string
  type: number
  /** The invitation code of the member's inviter; empty if the member has not entered one. */
  bind_code: string
  /** The member's own invitation code. */
  invite_code: string
}
export const getPersonalInfo = (options?: RequestOptions) =>
  partnerClient.get<PersonalInfo>('/cloud/personal_info', {}, options)
