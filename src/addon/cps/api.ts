import { partnerClient } from '@/request/partner'

// Each answers with the address of a partner's own pages.
type Place = { longitude?: number | string; latitude?: number | string }
/** Business travel. Code 1002: the member has not been verified. */
export const getTravelUrl = () => partnerClient.post<string>('/cps/sl/xAccess', {}, { showErrorMessage: false })
export const getChannelUrl = (query: { id?: string; mobile: string } & Place) => partnerClient.get<string>('/cps/ht/channelUrl', query)
export const getCpsLoginUrl = (query: { type?: string } & Place) =>
  partnerClient.get<{ url: string }>('/cps/hdz/get_login_url', query, { success: 0 })
