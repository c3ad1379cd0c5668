import { buildSettings as settings } from '@/config/settings'
import { createRoad, session, type RequestOptions } from './client'

/** The partner road: the same server, with the partner token. */
export const partnerClient = createRoad({
  base: settings.APP_BASE_URL,
  token: () => session.partnerToken(),
  header: token => ({ Authorization: token, Token: token, 'access-token': token, [settings.REQUEST_HEADER_SITEID_KEY]: settings.SITE_ID }),
  explain: () => ({ text: '当前网络不佳', icon: 'error' }),
})

type Params = Record<string, any>

/** The reply as it came, for a caller that tells several codes apart; everything else goes through `partnerClient`. */
export const cpsGet = <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) => partnerClient.ask<T>(path, { method: 'GET', data }, options)
export const cpsPost = <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) => partnerClient.ask<T>(path, { method: 'POST', data }, options)
