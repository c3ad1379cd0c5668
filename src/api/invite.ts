import { optionalTimeout, requestClient, type RequestOptions } from '@/request/client'

/** A person invited by the member. */
export interface Invitee {
  phone?: string | number
  bind_code_time: string
}
export interface InviteInfo {
  /** The member's own invitation code. */
  invite_code: string
  total?: number | string
  list?: Invitee[]
}
/**
 * Loads the member's invitation code and invitees. The server expects the paging parameters at the
 * top level for the full list, but inside `data` for a preview of the first few.
 */
export const getInviteInfo = (
  page: { page: number; page_size: number } | { data: { page: number; page_size: number } },
  options?: RequestOptions,
) => requestClient.get<InviteInfo>('cloud/invite_code_info', page, options)
/**
 * Loads the invitation code for a shared link. After a timeout, the link is shared without the code.
 */
export const getOwnInvite = () =>
  getInviteInfo({ data: { page: 1, page_size: 10 } }, { silent: true, timeout: optionalTimeout })
