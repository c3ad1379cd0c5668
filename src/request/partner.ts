import { buildSettings as settings } from '@/config/settings'
import { createRoad, session, type RequestOptions } from './client'

/** The same server, with the partner token. */
const createPartnerRoad = (noAnswer: string) =>
  createRoad({
    base: settings.APP_BASE_URL,
    token: () => session.partnerToken(),
    header: token => ({
      Authorization: token,
      Token: token,
      'access-token': token,
      [settings.REQUEST_HEADER_SITEID_KEY]: settings.SITE_ID,
    }),
    explain: () => ({ text: noAnswer, icon: 'error' }),
  })
/** Partner services and payments. */
export const partnerClient = createPartnerRoad('当前网络不佳')
/** Merchants and bank cards. */
export const merchantClient = createPartnerRoad('请重新登录')

/** The older payment service, with a token of its own. */
export const legacyPayClient = createRoad({
  base: settings.APP_PELOR_URL,
  token: () => session.olderToken(),
  header: token => ({ 'access-token': token }),
  explain: () => ({ text: '请求失败,请重试', icon: 'error' }),
  success: 0,
})

type Params = Record<string, any>

/** The reply as it came, for a caller that tells several codes apart; everything else goes through `partnerClient`. */
export const cpsGet = <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) =>
  partnerClient.ask<T>(path, { method: 'GET', data }, options)
export const cpsPost = <T = any>(path: string, data: Params = {}, options: RequestOptions = {}) =>
  partnerClient.ask<T>(path, { method: 'POST', data }, options)
