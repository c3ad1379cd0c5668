import { getOwnInvite } from '@/api/invite'
import { buildSettings } from '@/config/settings'
import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { getCurrentRoute, topPage, type Page } from '@/platform/pages'
import { pageUrl, withoutCredentials } from '@/platform/urls'
import {
  wechatErrorText,
  wechatShare,
  type WechatFailure,
  type WechatShare,
} from '@/platform/wechat'
import { requestClient } from '@/request/client'
import { useMemberStore } from '@/stores/member'
import { useSystemStore } from '@/stores/system'
import { resolveImageUrl } from '@/utils/address'
import { isLoggedIn } from '@/utils/session'
import { readJson } from '@/utils/text'

interface ShareText {
  title?: string
  desc?: string
  /** A picture: a path on the image host or a whole address. */
  url?: string
}
export interface ShareOptions {
  /** `link` is a whole address or a path on the wap site. */
  wechat?: ShareText & { link?: string }
  weapp?: ShareText & { path?: string; callback?: () => void }
  /** These options stand as they are; the server's settings are not asked. */
  isStop?: boolean
}

/** The share settings of a design, which come as JSON text; nothing when there are none. */
export const readShare = (text: string) => readJson<ShareOptions | null>(text) ?? undefined

/** Pages that set their own share. */
const ownSharePages = [
  'addon/cms/pages/detail',
  'addon/seckill/pages/goods/detail',
  'addon/shop/pages/goods/detail',
  'addon/shop/pages/point/detail',
  'app/pages/index/diy',
  'app/pages/index/diy_form',
  'app/pages/friendspay/share',
  'app/pages/friendspay/money',
]

export const wapAddress = () => useSystemStore().site?.wap_url || buildSettings.APP_H5_BASE
const picture = (url?: string) => (url ? resolveImageUrl(url) : '')

/** The page that spoke last: the default, which comes after the first drawing, must not take its words away. */
let speaker: Page | undefined
/** What each page has said: it counts again when the member comes back to it. */
const said = new WeakMap<Page, ShareOptions>()
/** Counts the calls: only the newest decides, whichever reply comes last. */
let newest = 0
/** Asks once for the server's words for the page that spoke last. */
let askWords = async () => {}
/** Decides what the page on top shares. */
async function setShare(options: ShareOptions = {}) {
  const turn = ++newest
  const page = (speaker = topPage())
  if (!page || /app\/pages\/index\/(close|nosite)/.test(page.route)) return
  said.set(page, options)
  const system = useSystemStore()
  if (!system.site?.wap_url) await system.getSiteInfoFn()

  const path = `/${page.route}`
  const query = withoutCredentials(page.query)
  const mid = isLoggedIn() && Math.max(0, useMemberStore().ownerId)
  const target = pageUrl(path, mid ? { ...query, mid } : query)
  const { wechat, weapp } = options
  const chat = {
    link: wechat?.link || wapAddress() + target,
    ...(wechat && {
      title: wechat.title ?? '',
      desc: wechat.desc ?? '',
      imgUrl: picture(wechat.url),
    }),
  }
  const card = {
    path: weapp?.path || target,
    query: target.split('?')[1] ?? '',
    ...(weapp && { title: weapp.title ?? '', imageUrl: picture(weapp.url) }),
  }
  // Whatever arrives late belongs to the page that asked, not to the one on top by then.
  if (turn !== newest || topPage() !== page) return
  if (weapp) system.shareCallback = weapp.callback ?? null
  system.shareOptions = { wechatOptions: chat, weappOptions: card }

  async function ask() {
    const { data } = await requestClient.get<{ wechat?: ShareText; weapp?: ShareText } | undefined>(
      'diy/share',
      { route: path, params: JSON.stringify(query) },
      { silent: true },
    )
    if (turn !== newest || topPage() !== page) return
    system.shareOptions = {
      wechatOptions: data?.wechat
        ? {
            ...chat,
            title: data.wechat.title || wechat?.title,
            desc: data.wechat.desc || wechat?.desc,
            imgUrl: picture(data.wechat.url),
          }
        : { ...chat, title: '', desc: '' },
      weappOptions: data?.weapp
        ? { ...card, title: data.weapp.title, imageUrl: picture(data.weapp.url) }
        : card,
    }
  }
  let asked: Promise<void> | undefined
  askWords = async () => {
    if (!options.isStop) await (asked ??= ask().catch(() => (asked = undefined)))
  }
}

/** The member may be back on a page that has not spoken since. */
function askForPage() {
  applyDefaultShare()
  return askWords()
}

/** Done when the server's words are there. One that takes long holds no share back: the page's own go out. */
async function awaitWords() {
  showLoading()
  await Promise.race([askForPage(), new Promise(resolve => setTimeout(resolve, 3000))])
  hideLoading()
}

/** What to tell the member of a failed share; nothing when they gave it up themselves. */
export const shareErrorText = (failure: Partial<WechatFailure> = {}) =>
  wechatErrorText(failure, '分享')

async function share(message: WechatShare) {
  if (!message.href) return showToast('分享链接未就绪，请稍后再试')
  try {
    await wechatShare(message)
    useSystemStore().shareCallback?.()
  } catch (error) {
    showToast(shareErrorText(error as WechatFailure))
  }
}

async function onShareAppMessage() {
  const page = topPage()
  await awaitWords()
  if (topPage() !== page) return
  const { shareOptions, appConfig } = useSystemStore()
  const { wechatOptions: chat, weappOptions: card } = shareOptions
  const title = chat.title || card.title || '分享'
  const imageUrl = chat.imgUrl || card.imageUrl || ''
  const asCard = (card.title || chat.title) && appConfig.weapp_original
  await share({
    scene: 'chat',
    title: (asCard && card.title) || title,
    summary: chat.desc ?? '',
    imageUrl: (asCard && card.imageUrl) || imageUrl,
    href: chat.link || wapAddress() + `/${getCurrentRoute()}`,
    miniProgram: asCard
      ? { id: appConfig.weapp_original, path: card.path || `/${getCurrentRoute()}` }
      : undefined,
  })
}

async function onShareTimeline() {
  const page = topPage()
  const [reply] = await Promise.all([getOwnInvite().catch(() => undefined), awaitWords()])
  if (topPage() !== page) return
  const { wechatOptions: chat, weappOptions: card } = useSystemStore().shareOptions
  // The code is the member's own, whoever's link they came by.
  const invitation = { inviteCode: reply?.data?.invite_code ?? '' }
  // A post is shared as its own page, from whichever feed or player.
  const invited =
    wapAddress() +
    (chat.link?.startsWith('/addon/sow_community/')
      ? pageUrl(chat.link, invitation)
      : pageUrl(`/${page?.route ?? ''}`, {
          ...withoutCredentials(page?.query ?? {}),
          ...invitation,
        }))
  await share({
    scene: 'timeline',
    title: chat.title || card.title || '分享',
    summary: chat.desc ?? '',
    imageUrl: chat.imgUrl || page?.query.content_cover || '',
    // A site number in the path is no part of the page.
    href: invited.replace(/\/\d+\/addon\//, '/addon/'),
  })
}

export const useShare = () => ({
  setShare,
  /** A share sheet calls it as it opens: the server's words are then there before the member's tap. */
  prepareShare: askForPage,
  onShareAppMessage,
  onShareTimeline,
})

/** What a page shares that says nothing itself. */
export function applyDefaultShare() {
  const page = topPage()
  if (page && page !== speaker && (said.has(page) || !ownSharePages.includes(page.route)))
    setShare(said.get(page))
}
