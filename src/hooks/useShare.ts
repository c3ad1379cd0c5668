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
  /** Picture: a path on the image host or a full URL. */
  url?: string
}
export interface ShareOptions {
  /** `link` is a full URL or a path on the website. */
  wechat?: ShareText & { link?: string }
  weapp?: ShareText & { path?: string; callback?: () => void }
  /** Whether to use these options unchanged, without loading the server's share texts. */
  isStop?: boolean
}

/**
 * Parses the share settings of a designed page, which are JSON text. Returns undefined if there are
 * none.
 */
export const readShare = (text: string) => readJson<ShareOptions | null>(text) ?? undefined

/** Pages that call `setShare` themselves. */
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

/**
 * Page for which `setShare` was called last. The default options, which are set after the first
 * rendering, must not replace those of the page itself.
 */
let speaker: Page | undefined
/** Share options of each page. They apply again when the member returns to the page. */
const said = new WeakMap<Page, ShareOptions>()
/**
 * Number of `setShare` calls. Only the latest one counts, even if an earlier response arrives
 * later.
 */
let newest = 0
/** Loads the server's share texts for the latest `setShare` call, but only once. */
let askWords = async () => {}
/** Sets the title, picture and link with which the current page is shared. */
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
  // Stop if another page is on top by now, or if `setShare` has been called again.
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

/**
 * Loads the server's share texts for the current page. Restores the page's own options first,
 * because the member may have just returned to it.
 */
function askForPage() {
  applyDefaultShare()
  return askWords()
}

/**
 * Waits for the server's share texts, but for three seconds at most: then the page's own texts are
 * shared.
 */
async function awaitWords() {
  showLoading()
  await Promise.race([askForPage(), new Promise(resolve => setTimeout(resolve, 3000))])
  hideLoading()
}

/** Returns the error message for a failed share; empty if the member cancelled it. */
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
  // Always share the member's own invitation code, even if they came through another member's link.
  const invitation = { inviteCode: reply?.data?.invite_code ?? '' }
  // Share a community post with the link to its own page, even from a feed or a player.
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
    // Remove a site number from the path ("/123/addon/"): the address of a page has none.
    href: invited.replace(/\/\d+\/addon\//, '/addon/'),
  })
}

export const useShare = () => ({
  setShare,
  /**
   * Call this when a share sheet opens, so that the server's texts are loaded before the member
   * taps.
   */
  prepareShare: askForPage,
  onShareAppMessage,
  onShareTimeline,
})

/**
 * Sets the share options of the current page: its earlier ones, or the default. Skips pages that
 * are about to set their own.
 */
export function applyDefaultShare() {
  const page = topPage()
  if (page && page !== speaker && (said.has(page) || !ownSharePages.includes(page.route)))
    setShare(said.get(page))
}
