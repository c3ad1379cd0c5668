import type { CapacitorWechatPlugin } from '@capgo/capacitor-wechat'
import { buildSettings } from '@/config/settings'
import { beginningOf } from './beginning'
import { toQuery } from './http'

export interface WechatShare {
  scene: 'chat' | 'timeline'
  title: string
  summary: string
  imageUrl: string
  href: string
  /** Set to share a mini-program card instead of a link. */
  miniProgram?: { id: string; path: string }
}

/**
 * Error of a failed WeChat call. `errMsg` is empty if it is unknown what the member did in WeChat.
 */
export interface WechatFailure {
  errMsg: string
}

/**
 * Waits for WeChat's response, and rejects with an empty error if none comes. WeChat only responds
 * if the member leaves it by its own buttons: not if they switch back by hand, or if the phone did
 * not let the app open WeChat.
 */
function untilBack<T>(answer: Promise<T>): Promise<T> {
  const listening = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<never>((_, reject) => {
    const wait = (time: number) => (timer = setTimeout(() => reject(new Error()), time))
    wait(30000)
    const watch = () => {
      clearTimeout(timer)
      // A response arrives together with the member, so only wait briefly after their return.
      if (!document.hidden) wait(1500)
    }
    document.addEventListener('visibilitychange', watch, listening)
  })
  return Promise.race([answer, silence]).finally(() => {
    clearTimeout(timer)
    listening.abort()
  })
}

async function call<T>(run: (wechat: CapacitorWechatPlugin) => Promise<T>): Promise<T> {
  const { CapacitorWechat } = await import('@capgo/capacitor-wechat')
  const { WECHAT_APP_ID: appId, WECHAT_UNIVERSAL_LINK: universalLink } = buildSettings
  try {
    // This call tells WeChat about the app, so it must not happen before the member uses WeChat. It
    // fails in a browser, and if the settings are empty.
    await CapacitorWechat.initialize({ appId, universalLink }).catch(() =>
      Promise.reject(new Error('not configured')),
    )
    return await untilBack(run(CapacitorWechat))
  } catch (error) {
    const { message } = error as Error
    if (!message || /cancel|not installed/i.test(message))
      throw { errMsg: message } satisfies WechatFailure
    throw {
      errMsg: message.includes('not configured') ? 'service not found' : 'fail',
    } satisfies WechatFailure
  }
}

/**
 * WeChat accepts pictures of up to 32 KB. The limit is lower, because the plug-in compresses them
 * again, which may make them slightly larger.
 */
const pictureLimit = 24 * 1024
/**
 * Scales a picture down for a share. Undefined if the picture cannot be loaded: the share then goes
 * without it.
 */
async function smallPicture(url: string): Promise<string | undefined> {
  if (!url) return
  const picture = new Image()
  try {
    picture.src = URL.createObjectURL(
      await (await fetch(url, { signal: AbortSignal.timeout(5000) })).blob(),
    )
    await picture.decode()
    const canvas = document.createElement('canvas')
    const brush = canvas.getContext('2d')!
    for (let size = 512; size > 32; size *= 0.75) {
      const scale = Math.min(1, size / Math.max(picture.naturalWidth, picture.naturalHeight))
      canvas.width = picture.naturalWidth * scale
      canvas.height = picture.naturalHeight * scale
      brush.fillStyle = '#fff'
      brush.fillRect(0, 0, canvas.width, canvas.height)
      brush.drawImage(picture, 0, 0, canvas.width, canvas.height)
      const packed = canvas.toDataURL('image/jpeg', 0.9)
      if (packed.length * 0.75 < pictureLimit) return packed
    }
  } catch {
  } finally {
    URL.revokeObjectURL(picture.src)
  }
}

/** Returns a one-time authorisation code, but no profile. */
export const wechatAuthorize = () =>
  call(async wechat => (await wechat.auth({ scope: 'snsapi_userinfo' })).code)

export const wechatShare = ({ scene, title, summary, imageUrl, href, miniProgram }: WechatShare) =>
  call(async wechat =>
    wechat.share({
      scene: scene === 'chat' ? 0 : 1,
      // WeChat refuses titles over 512 bytes and descriptions over 1024. A Chinese character takes
      // 3.
      title: beginningOf(title, 170),
      description: beginningOf(summary, 340),
      thumbUrl: await smallPicture(imageUrl),
      ...(miniProgram
        ? {
            type: 'miniprogram',
            miniProgramUsername: miniProgram.id,
            miniProgramPath: miniProgram.path,
            miniProgramWebPageUrl: href,
          }
        : { type: 'link', link: href }),
    }),
  )

/** Starts a payment with the parameters that the API server has signed. */
export const wechatPay = (signed: Record<string, unknown>) =>
  call(wechat =>
    wechat.sendPaymentRequest({
      partnerId: String(signed.partnerid),
      prepayId: String(signed.prepayid),
      nonceStr: String(signed.noncestr),
      timeStamp: String(signed.timestamp),
      package: String(signed.package),
      sign: String(signed.sign),
    }),
  )

/**
 * Returns the message for a failed share, sign-in or payment. Empty if the member has cancelled it,
 * or if it is unknown what they did.
 */
export function wechatErrorText(
  { errMsg = '' }: Partial<WechatFailure>,
  what: '分享' | '登录' | '支付',
): string {
  if (!errMsg || errMsg.includes('cancel')) return ''
  if (errMsg.includes('service not found'))
    return `未检测到微信或${what}服务不可用，请确认已安装微信`
  if (errMsg.includes('not installed') || errMsg.includes('未安装')) return '请先安装微信'
  return errMsg.includes('fail') ? `${what}失败，请稍后再试` : errMsg
}

/** Whether the app runs in WeChat's own browser. */
export const isInWechat = () => /MicroMessenger/i.test(navigator.userAgent)

interface PageBridge {
  invoke(name: 'getBrandWCPayRequest', parameters: object, done: () => void): void
}
const pageBridge = () => (window as { WeixinJSBridge?: PageBridge }).WeixinJSBridge
/**
 * Pays in WeChat's own browser, as soon as its bridge is ready. WeChat shows the outcome itself.
 */
export function payOnWechatPage(parameters: object) {
  const pay = () => pageBridge()!.invoke('getBrandWCPayRequest', parameters, () => {})
  if (pageBridge()) pay()
  else document.addEventListener('WeixinJSBridgeReady', pay, { once: true })
}
/** Returns the link that opens a mini program in WeChat. */
export const miniProgramLink = (appid: string, path: string, query: string) =>
  `weixin://dl/business/?${toQuery({ appid, path, query, env_version: 'release' })}`
