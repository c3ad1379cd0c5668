import { toQuery } from './http'

export interface WechatShare {
  scene: 'chat' | 'timeline'
  title: string
  summary: string
  imageUrl: string
  href: string
  /** Given for a mini-program card. */
  miniProgram?: { id: string; path: string }
}

/** Our own native plug-in; a browser and a package without it have none. */
interface WechatPlugin {
  authorize(): Promise<{ code: string }>
  share(message: WechatShare): Promise<void>
  /** Takes the parameters as the API server signed them. */
  pay(parameters: Record<string, unknown>): Promise<void>
}
let plugin: WechatPlugin | undefined

async function call<T>(run: (wechat: WechatPlugin) => Promise<T>): Promise<T> {
  const { Capacitor, registerPlugin } = await import('@capacitor/core')
  if (!Capacitor.isPluginAvailable('Wechat')) throw { errMsg: 'fail service not found' }
  try {
    return await run((plugin ??= registerPlugin<WechatPlugin>('Wechat')))
  } catch (error) {
    throw { errMsg: (error as Error).message || 'fail' }
  }
}

/** A one-time authorisation code; no profile. */
export const wechatAuthorize = () => call(async wechat => (await wechat.authorize()).code)
export const wechatShare = (message: WechatShare) => call(wechat => wechat.share(message))
export const wechatPay = (parameters: Record<string, unknown>) => call(wechat => wechat.pay(parameters))

/** A page that WeChat itself shows. */
export const isInWechat = () => /MicroMessenger/i.test(navigator.userAgent)

interface PageBridge {
  invoke(name: 'getBrandWCPayRequest', parameters: object, done: () => void): void
}
const pageBridge = () => (window as { WeixinJSBridge?: PageBridge }).WeixinJSBridge
/** Pays on such a page, as soon as WeChat is ready; it shows the outcome itself. */
export function payOnWechatPage(parameters: object) {
  const pay = () => pageBridge()!.invoke('getBrandWCPayRequest', parameters, () => {})
  if (pageBridge()) pay()
  else document.addEventListener('WeixinJSBridgeReady', pay, { once: true })
}
/** The link that opens a mini program in WeChat. */
export const miniProgramLink = (appid: string, path: string, query: string) =>
  `weixin://dl/business/?${toQuery({ appid, path, query, env_version: 'release' })}`
