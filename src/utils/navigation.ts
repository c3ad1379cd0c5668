import type { DiyLink } from '@/api/diy'
import type { PageLink } from '@/api/site'
import { pageTable, type PagePath } from '@/config/pages'
import { loginRequiredPages } from '@/config/routes'
import { showToast } from '@/platform/messages'
import {
  getCurrentRoute,
  navigateTo,
  pageStack,
  redirectTo,
  reLaunch,
  switchTab,
  topPage,
  type Page,
} from '@/platform/pages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { pageUrl, withoutCredentials } from '@/platform/urls'
import { useConfigStore } from '@/stores/config'
import { useDiyStore } from '@/stores/diy'
import { useMemberStore } from '@/stores/member'
import { useSystemStore } from '@/stores/system'
import { isLoggedIn } from './session'

export interface OpenPage {
  url: PagePath
  mode?: 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab'
  /** The page's query; a tab page takes none. */
  param?: Record<string, unknown>
}

/**
 * An address that the server, a link, the storage or the page stack gives: unchecked; one that is no page opens nothing.
 * A `url` in it that is not encoded and has a query of its own runs to the end.
 */
export const givenPath = (address: string) =>
  String(address).replace(
    /([?&]url=)(https?:[^?&]*\?.*)/,
    (_, key, url) => key + encodeURIComponent(url),
  ) as PagePath

const tabUrls = pageTable.tabBar.list.map(({ pagePath }) => `/${pagePath}`)
const signInPage = '/app/pages/auth/verification'

/** Opens a page, the five tabs always by switching tab. Answers whether it worked. */
export async function openPage({ url, mode = 'navigateTo', param }: OpenPage): Promise<boolean> {
  if (useDiyStore().mode === 'decorate') return false
  if (tabUrls.includes(url) || mode === 'switchTab') return switchTab(url)
  return { navigateTo, redirectTo, reLaunch }[mode](pageUrl(url, param))
}

/** Says why this page cannot stay, and opens another one. */
export function redirectWithMessage({ title, ...request }: OpenPage & { title?: string }) {
  showToast(title)
  return openPage(request)
}

/** The page that a sign-in returns to. */
export interface LoginBack {
  url: PagePath
  param?: Record<string, unknown>
  /** Whose page it is: the sign-in may be loaded anew. */
  ownerId?: number
}
/** This window's. The stored one is for a sign-in that is loaded anew: any window replaces it, or takes it away. */
let ownBack: LoginBack | undefined

/** The pages of a sign-in. Members set a pay password and bind a number, too: only whom WeChat has named binds one to get in. */
export const isSignIn = ({ route, query }: Page) =>
  route.startsWith('app/pages/auth/') &&
  route !== 'app/pages/auth/pay-resetpwd' &&
  (route !== 'app/pages/auth/bind' || !!query.register_type)

/** Who uses somebody's account by a link finds the way out of it in 设置. */
const isMemberFor = (path: string) =>
  isLoggedIn() || (path === '/app/pages/setting/index' && useMemberStore().partnerToken)

/** Whether a page is for members only while nobody is signed in. */
export const isBarred = (path: string) => loginRequiredPages.includes(path) && !isMemberFor(path)

/** Remembers where a sign-in returns to, and gives its address; empty where the shop lets nobody sign in. */
export function signInFor(back: LoginBack): string {
  const { is_username, is_mobile } = useConfigStore().login
  const isOn = (value: unknown) => Number(value) > 0
  if (useSystemStore().initStatus === 'finish' && !isOn(is_username) && !isOn(is_mobile)) {
    showToast('商家未开启登录注册')
    return ''
  }
  const { ownerId } = useMemberStore()
  setStorage(
    'loginBack',
    (ownBack = { url: back.url, param: back.param && withoutCredentials(back.param), ownerId }),
  )
  return pageUrl(
    signInPage,
    isOn(is_username) && !isOn(is_mobile) ? { type: 'username' } : undefined,
  )
}

/** Opens the sign-in; afterwards the member is back on the page that asked, or on another one that is named. */
export function setLoginBack(
  back: LoginBack = { url: givenPath(`/${getCurrentRoute()}`), param: topPage()?.query },
) {
  if (useDiyStore().mode === 'decorate' || pageStack.value.some(isSignIn)) return
  const url = signInFor(back)
  if (url) navigateTo(url)
}

function emptyLoginBack() {
  ownBack = undefined
  removeStorage('loginBack')
}
/** A sign-in that was given up returns nowhere. */
export function forgetLoginBack() {
  if (!pageStack.value.some(isSignIn)) emptyLoginBack()
}
/** Where whoever has signed in goes on: never on another member's page. */
export function takeLoginBack(): LoginBack | undefined {
  const back = ownBack ?? getStorage('loginBack')
  emptyLoginBack()
  const { ownerId } = useMemberStore()
  return back && (!back.ownerId || (back.ownerId > 0 && back.ownerId === ownerId))
    ? back
    : undefined
}

export const navigateWithLogin = (request: OpenPage) =>
  isMemberFor(request.url) ? openPage(request) : setLoginBack(request)

export const openServiceChat = () => navigateWithLogin({ url: '/addon/shop/pages/clink/chat' })

/** Follows a link that the server put on a page. */
export function openDiyLink(link?: DiyLink) {
  if (useDiyStore().mode === 'decorate' || !link || Object.keys(link).length < 2) return
  if (link.url?.includes('http') || link.appid) return
  if (link.name === 'DIY_MAKE_PHONE_CALL' && link.mobile)
    import('@/platform/outside').then(({ makePhoneCall }) => makePhoneCall(link.mobile!))
  else if (link.url) openPage({ url: givenPath(link.url) })
}

/** A tap on a decorated block. On the member page a visitor is asked to sign in first. */
export function toRedirect(link?: DiyLink) {
  if (!link?.name) return
  if (getCurrentRoute() === 'app/pages/member/index' && !isLoggedIn())
    setLoginBack({ url: givenPath(link.url ?? '') })
  else openDiyLink(link)
}

/** Follows a link of the operator's page settings, which no tab page can be. */
export function openPageLink({ link_type, link_path }: PageLink) {
  const type = Number(link_type)
  if (type === 1) navigateTo(givenPath(link_path))
  else if (type === 3)
    import('@/platform/outside').then(({ openBrowser }) => openBrowser(link_path))
  else if (type !== 2) showToast('链接类型错误')
}
