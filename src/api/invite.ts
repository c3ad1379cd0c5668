import { requestClient, type RequestOptions } from '@/request/client'

/** Somebody whom the member has invited. */
export interface Invitee {
  phone?: string | number
  bind_code_time: string
}
export interface InviteInfo {
  /** The member's own code. */
  invite_code: string
  total?: number | string
  list?: Invitee[]
}
/** The whole list takes its page as it is; for the first few it stands in `data`. */
export const getInviteInfo = (
  page: { page: number; page_size: number } | { data: { page: number; page_size: number } },
  options?: RequestOptions,
) => requestClient.get<InviteInfo>('cloud/invite_code_info', page, options)
/** For a link that is shared. A call that hangs must not hold it back: it then goes out without the code. */
export const getOwnInvite = () =>
  getInviteInfo({ data: { page: 1, page_size: 10 } }, { silent: true, timeout: 10000 })
