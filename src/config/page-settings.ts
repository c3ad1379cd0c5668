import { buildSettings, isDemo, parseHosts, withoutSlash } from './settings'

/** Base URL of the chat pages in `public/static`. */
const chatPagesUrl = withoutSlash(
  import.meta.env.VITE_CHAT_PAGES_URL || `${buildSettings.APP_H5_BASE}/static`,
)

/** Settings from .env that the app does not need at the start, but only on a few pages. */
export const pageSettings = {
  YINSHENG_REAL_NAME_CODE: (import.meta.env.VITE_YINSHENG_REAL_NAME_CODE as string) || '',
  HUIJU_REAL_NAME_CODE: (import.meta.env.VITE_HUIJU_REAL_NAME_CODE as string) || '',
  MERCHANT_SERVICE_CODE: (import.meta.env.VITE_MERCHANT_SERVICE_CODE as string) || '',
  OUTSIDE_SHOP_LINK: (import.meta.env.VITE_OUTSIDE_SHOP_LINK as string) || '',
  UPDATE_KEY: (import.meta.env.VITE_UPDATE_KEY as string) || '',
  WECHAT_OFFICIAL_ID: (import.meta.env.VITE_WECHAT_OFFICIAL_ID as string) || '',
  APP_GOFLY_URL: withoutSlash(import.meta.env.VITE_GOFLY_URL || buildSettings.IMG_DOMAIN),
  APP_GOFLY_API_URL: withoutSlash(import.meta.env.VITE_GOFLY_URL || buildSettings.IMG_DOMAIN),
  APP_MEIQIA_ENT_ID: (import.meta.env.VITE_MEIQIA_ENT_ID as string) || '0'.repeat(32),
  APP_MEIQIA_STANDALONE_URL: `${chatPagesUrl}/chatlink.html`,
  MEIQIA_BRIDGE_URL: `${chatPagesUrl}/meiqia-chat.html`,
  APP_MEIQIA_BRIDGE: (import.meta.env.VITE_MEIQIA_BRIDGE as string) || '',
  APP_MEIQIA_API_URL: withoutSlash(import.meta.env.VITE_MEIQIA_API_URL || ''),
  APP_CLINK_CHAT_URL:
    (import.meta.env.VITE_CLINK_CHAT_URL as string) ||
    `${buildSettings.IMG_DOMAIN}/chat.html?language=zh_CN`,
}

/** Filing number that the demo shows. A real app must not show an invented one. */
const demoNumber = isDemo ? '演示备案号' : ''
/** Filing numbers of the operator and of the app, and the name of the developer. */
export const filing = {
  operator: (import.meta.env.VITE_FILING_OPERATOR as string) || demoNumber,
  service: (import.meta.env.VITE_FILING_SERVICE as string) || demoNumber,
  developer: (import.meta.env.VITE_DEVELOPER as string) || '',
}

/** Hosts of payment pages that the app opens without asking for confirmation. */
export const paymentHosts = parseHosts(import.meta.env.VITE_PAYMENT_HOSTS)
