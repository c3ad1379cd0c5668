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
  /** Given for a mini-program card. */
  miniProgram?: { id: string; path: string }
}

/** What a call that WeChat did not carry out is rejected with; empty words when nobody knows what the member did there. */
export interface WechatFailure {
  errMsg: string
}

/**
 * WeChat answers only whoever leaves it by its own buttons. For a member who comes back by hand, or whose phone did not let
 * the app open WeChat, nothing waits any longer: the error then says nothing.
 */
function untilBack<T>(answer: Promise<T>): Promise<T> {
  const listening = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<never>((_, reject) => {
    const wait = (time: number) => (timer = setTimeout(() => reject(new Error()), time))
    wait(30000)
    const watch = () => {
      clearTimeout(timer)
      // An answer comes together with the member.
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
    // WeChat learns of the app by this: not before the member wants it. A browser refuses, and so do empty settings.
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

/** WeChat takes 32 KB. The plug-in packs the picture once more, which may make it a little larger. */
const pictureLimit = 24 * 1024
/** A picture that cannot be had holds no share back. */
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

/** A one-time authorisation code; no profile. */
export const wechatAuthorize = () =>
  call(async wechat => (await wechat.auth({ scope: 'snsapi_userinfo' })).code)

export const wechatShare = ({ scene, title, summary, imageUrl, href, miniProgram }: WechatShare) =>
  call(async wechat =>
    wechat.share({
      scene: scene === 'chat' ? 0 : 1,
      // WeChat refuses more than 512 and 1024 bytes.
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

/** Takes the parameters as the API server signed them. */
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

/** What to tell the member of a call that failed, which was to share, sign in or pay; nothing when they gave it up themselves. */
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
