import type { DiyLink } from '@/api/diy'
import type { PageLink } from '@/api/site'
import { pageTable } from '@/config/pages'
import { showToast } from '@/platform/messages'
import { makePhoneCall, openBrowser } from '@/platform/outside'
import { getCurrentRoute, navigateTo, pageUrl, redirectTo, reLaunch, switchTab } from '@/platform/pages'
import { setStorage } from '@/platform/storage'
import { useConfigStore } from '@/stores/config'
import { useDiyStore } from '@/stores/diy'
import { useSystemStore } from '@/stores/system'
import { isLoggedIn } from './session'

export interface OpenPage {
  /** With a leading slash. */
  url: string
  mode?: 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab'
  /** The page's query; a tab page takes none. */
  param?: Record<string, unknown>
}

const tabUrls = pageTable.tabBar.list.map(({ pagePath }) => `/${pagePath}`)
const signInPage = '/app/pages/auth/verification'

/** Opens a page, the five tabs always by switching tab. Answers whether it worked. */
export async function openPage({ url, mode = 'navigateTo', param }: OpenPage): Promise<boolean> {
  if (useDiyStore().mode === 'decorate') return false
  if (tabUrls.includes(url) || mode === 'switchTab') return switchTab(url)
  return { navigateTo, redirectTo, reLaunch }[mode](pageUrl(url, param))
}

/** The page that asked for a sign-in. */
export interface LoginBack {
  url: string
  param?: Record<string, string>
}

/**
 * Remembers the page that asks and opens the sign-in entry: on top of it, or in its place where that page must not be
 * seen signed out.
 */
export function setLoginBack(back: LoginBack, mode: 'navigateTo' | 'redirectTo' = 'navigateTo') {
  setStorage('loginBack', back)
  const { is_username, is_mobile } = useConfigStore().login
  const isOn = (value: unknown) => Number(value) > 0
  if (useSystemStore().initStatus === 'finish' && !isOn(is_username) && !isOn(is_mobile)) return showToast('商家未开启登录注册')
  if (getCurrentRoute().startsWith('app/pages/auth/')) return
  openPage({ url: signInPage, mode, param: isOn(is_username) && !isOn(is_mobile) ? { type: 'username' } : undefined })
}

export const navigateWithLogin = (request: OpenPage) =>
  isLoggedIn() ? openPage(request) : openPage({ url: signInPage, param: { redirect: request.url } })

export const openServiceChat = () => navigateWithLogin({ url: '/addon/shop/pages/clink/chat' })

/** Follows a link that the server put on a page. */
export function openDiyLink(link?: DiyLink) {
  if (useDiyStore().mode === 'decorate' || !link || Object.keys(link).length < 2) return
  if (link.url?.includes('http') || link.appid) return
  if (link.name === 'DIY_MAKE_PHONE_CALL' && link.mobile) makePhoneCall(link.mobile)
  else if (link.url) openPage({ url: link.url })
}

/** A tap on a decorated block. On the member page a visitor is asked to sign in first. */
export function toRedirect(link?: DiyLink) {
  if (!link?.name) return
  if (getCurrentRoute() === 'app/pages/member/index' && !isLoggedIn()) setLoginBack({ url: link.url ?? '' })
  else openDiyLink(link)
}

/** Follows a link of the operator's page settings, which no tab page can be. */
export function openPageLink({ link_type, link_path }: PageLink) {
  const type = Number(link_type)
  if (type === 1) navigateTo(link_path)
  else if (type === 3) openBrowser(link_path)
  else if (type !== 2) showToast('链接类型错误')
}
