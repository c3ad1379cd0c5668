const host: string = import.meta.env.VITE_API_HOST || location.origin
const withoutSlash = (address: string) => address.replace(/\/$/, '')
const parseHosts = (text = '') => text.split(/[\s,]+/).filter(Boolean)
const hostOf = (address: string) => address.replace(/^https?:\/\//, '').replace(/[:/].*/, '')
/** Base URL of the chat pages in `public/static`. */
const chatPagesUrl = withoutSlash(
  import.meta.env.VITE_CHAT_PAGES_URL || `${withoutSlash(host)}/wap/static`,
)

/**
 * Settings that are fixed at build time. All values are text; those that differ between deployments
 * come from .env.
 */
export const buildSettings = {
  // In development, requests go through the dev server's proxy, since the API server may not allow
  // another origin.
  APP_BASE_URL: `${withoutSlash(import.meta.env.DEV ? location.origin : host)}/api`,
  APP_H5_BASE: `${withoutSlash(host)}/wap`,
  WAP_URL_DOMAIN: `${withoutSlash(host)}/wap`,
  IMG_DOMAIN: withoutSlash(host),
  AGREEMENT_URL: withoutSlash(import.meta.env.VITE_AGREEMENT_URL || host),
  AUTONAVI_URL: withoutSlash(import.meta.env.VITE_MAP_URL || host),
  AUTONAVI_KEY: (import.meta.env.VITE_MAP_KEY as string) || '',
  UNIONPAY_HELP_URL: (import.meta.env.VITE_UNIONPAY_HELP_URL as string) || '',
  YINSHENG_REAL_NAME_CODE: (import.meta.env.VITE_YINSHENG_REAL_NAME_CODE as string) || '',
  HUIJU_REAL_NAME_CODE: (import.meta.env.VITE_HUIJU_REAL_NAME_CODE as string) || '',
  MERCHANT_SERVICE_CODE: (import.meta.env.VITE_MERCHANT_SERVICE_CODE as string) || '',
  OUTSIDE_SHOP_LINK: (import.meta.env.VITE_OUTSIDE_SHOP_LINK as string) || '',
  UPDATE_KEY: (import.meta.env.VITE_UPDATE_KEY as string) || '',
  // The older payment service. The sandbox, which replaces the API server if VITE_API_HOST is
  // empty, also simulates this service.
  APP_PELOR_URL: withoutSlash(
    import.meta.env.VITE_LEGACY_PAY_URL || (import.meta.env.VITE_API_HOST ? '' : host),
  ),
  WECHAT_APP_ID: (import.meta.env.VITE_WECHAT_APP_ID as string) || '',
  WECHAT_UNIVERSAL_LINK: (import.meta.env.VITE_WECHAT_UNIVERSAL_LINK as string) || '',
  WECHAT_OFFICIAL_ID: (import.meta.env.VITE_WECHAT_OFFICIAL_ID as string) || '',
  APP_GOFLY_URL: withoutSlash(import.meta.env.VITE_GOFLY_URL || host),
  APP_GOFLY_API_URL: withoutSlash(import.meta.env.VITE_GOFLY_URL || host),
  APP_MEIQIA_ENT_ID: (import.meta.env.VITE_MEIQIA_ENT_ID as string) || '0'.repeat(32),
  APP_MEIQIA_STANDALONE_URL: `${chatPagesUrl}/chatlink.html`,
  MEIQIA_BRIDGE_URL: `${chatPagesUrl}/meiqia-chat.html`,
  APP_MEIQIA_BRIDGE: (import.meta.env.VITE_MEIQIA_BRIDGE as string) || '',
  APP_MEIQIA_API_URL: withoutSlash(import.meta.env.VITE_MEIQIA_API_URL || ''),
  APP_CLINK_CHAT_URL:
    (import.meta.env.VITE_CLINK_CHAT_URL as string) ||
    `${withoutSlash(host)}/chat.html?language=zh_CN`,
  PRO_TYPE:
    (import.meta.env.VITE_PRO_TYPE as string) ||
    (import.meta.env.MODE === 'development' && !import.meta.env.VITE_API_HOST ? '1' : '0'),
  SITE_ID: (import.meta.env.VITE_SITE_ID as string) || '100000',
  REQUEST_STORAGE_TOKEN_KEY: 'wapToken',
  REQUEST_HEADER_TOKEN_KEY: 'token',
  REQUEST_HEADER_SITEID_KEY: 'site-id',
  REQUEST_HEADER_CHANNEL_KEY: 'channel',
  APP_VERSION: '1.0.1',
  COUPON_HEAD_PICTURE: 'addon/shop/coupon/coupon_head.png',
  PERF_LOG: (import.meta.env.VITE_PERF_LOG as string) || '',
}

/** Operator and developer of the app, as registered with the authorities. */
export const filing = {
  operator: (import.meta.env.VITE_FILING_OPERATOR as string) || '',
  service: (import.meta.env.VITE_FILING_SERVICE as string) || '',
  developer: (import.meta.env.VITE_DEVELOPER as string) || '',
}

/** Hosts of payment pages that the app opens without asking for confirmation. */
export const paymentHosts = parseHosts(import.meta.env.VITE_PAYMENT_HOSTS)
/**
 * Hosts whose pages may use the camera, microphone, position etc. inside the app: the operator's
 * own hosts and those listed in .env.
 */
export const deviceHosts = [
  hostOf(buildSettings.IMG_DOMAIN),
  hostOf(buildSettings.AGREEMENT_URL),
  ...parseHosts(import.meta.env.VITE_DEVICE_HOSTS),
]

/** Origins that may embed the app in a frame. */
export const hostOrigins = [location.origin, ...parseHosts(import.meta.env.VITE_HOST_ORIGINS)]

/** Query parameters that contain credentials: they are never reported, shared or logged. */
export const credentialKeys = [
  'token',
  'access_token',
  'saas_token',
  'login_name',
  'auth_code',
  'password',
  'pay_password',
  'pwd',
]
