import { buildSettings } from '@/config/settings'
import { setRouteSource } from '@/locale'
import { showToast } from '@/platform/messages'
import { onNetworkChange } from '@/platform/network'
import { firstScreenShown, nextPaint } from '@/platform/page'
import {
  emit,
  getCurrentRoute,
  canReload,
  navigateTo,
  pageStack,
  pageTransition,
  forceRelaunch,
  switchTab,
  topPage,
  setPageWatcher,
  type Page,
} from '@/platform/pages'
import { getStorage, setStorage } from '@/platform/storage'
import { isPhone, reloadApp } from '@/platform/system'
import { pageUrl, parseQuery, withoutCredentials, type Query } from '@/platform/urls'
import { pruneLocalCache } from '@/request/cache'
import { connectSession } from '@/request/client'
import { useDiyStore } from '@/stores/diy'
import { useMemberStore } from '@/stores/member'
import { useSystemStore } from '@/stores/system'
import { selectAddonByPath } from '@/utils/addon'
import { forgetLoginBack, isBarred, setLoginBack } from '@/utils/navigation'
import { isLoggedIn } from '@/utils/session'

/**
 * Connects the API clients to the session: provides the tokens, and handles an expired session and
 * a closed or missing site.
 */
function connectRoads() {
  const member = useMemberStore()
  connectSession({
    token: () => member.token,
    partnerToken: () => member.partnerToken,
    olderToken: () => member.access_token,
    onEnd(token) {
      // Open the sign-in if this page requires it. Elsewhere, the next action that requires a
      // member opens it.
      if (member.expire(token) && isBarred(`/${getCurrentRoute()}`)) setLoginBack()
    },
    onSiteGone(code) {
      const page = code === 402 ? 'app/pages/index/close' : 'app/pages/index/nosite'
      if (getCurrentRoute() !== page) forceRelaunch(`/${page}`)
    },
  })
}

/**
 * Opens a deep link (vexa://open?path=/…&planet_id=…). Its other parameters are passed to the page.
 */
export function handleDeepLink(link = '', launchQuery: Query = {}) {
  const query = link.includes('?') ? parseQuery(link.slice(link.lastIndexOf('?') + 1)) : {}
  const { path, ...param } = query.path ? query : launchQuery
  if (!path) return
  // The link is only for members of another cloud account than the one signed in here.
  if (!param.planet_id || String(getStorage('auth_planet_id')) === param.planet_id) return
  const url = pageUrl(path, param)
  navigateTo(url).then(done => done || switchTab(path))
}

/** Path and query for which `globalPageMixin` last ran its effects. */
let last = ''

/**
 * Runs when any page is loaded or shown. Once per path and query, selects the business area, sets
 * the default share content and reports the visit.
 */
export function globalPageMixin(page: Page, event: 'load' | 'show') {
  const system = useSystemStore()
  const diy = useDiyStore()
  const path = `/${page.route}`
  system.currRoute = page.route
  if (event === 'load') return
  forgetLoginBack()
  if (diy.mode === 'decorate' && diy.previewPage !== page.key) diy.endPreview()
  const params = JSON.stringify(withoutCredentials(page.query))
  if (last === path + params) return
  last = path + params
  selectAddonByPath(path)
  const visit = isLoggedIn() && { route: path, params, pre_route: pageStack.value[0].route }
  firstScreenShown.then(nextPaint).then(async () => {
    const [{ applyDefaultShare }, { reportVisit }] = await Promise.all([
      import('@/hooks/useShare'),
      import('@/api/visit'),
    ])
    applyDefaultShare()
    if (visit) reportVisit(visit)
  })
}

/** Sets up the app once, before the first page is rendered. */
export function launch() {
  const started = Date.now()
  const system = useSystemStore()
  const member = useMemberStore()
  connectRoads()
  setRouteSource(() => [system.currRoute, pageTransition.value?.page.route ?? ''])
  setPageWatcher(globalPageMixin)
  system.readSystemInfo()
  if (member.token) setStorage('saas_token', member.token)
  member.getMemberInfo()

  const query = parseQuery(location.search.slice(1))
  if (query.mid) setStorage('pid', query.mid)
  setTimeout(() => handleDeepLink('', query))
  if (isPhone)
    import('@/platform/launch').then(({ keepOpenPages, onLaunchLink }) => {
      keepOpenPages()
      onLaunchLink(link => handleDeepLink(link))
    })

  const tryAgain = () => system.initStatus === 'wait' && init()
  async function init() {
    await system.getInitFn(() => {
      if (buildSettings.PERF_LOG === '1')
        console.log('[Perf] launchToInitFinish', `${Date.now() - started}ms`)
    })
    if (system.initStatus === 'wait') setTimeout(tryAgain, 30000)
  }
  init()
  onNetworkChange(online => {
    if (!online) return showToast('当前无网络连接', { icon: 'error' })
    tryAgain()
    const page = topPage()
    if (page?.hasFailed) return canReload() && reloadApp()
    if (page) emit(page, 'retry')
    member.getMemberInfo()
  })
  // The browser's back button may restore this page from its cache. Reload it if the signed-in
  // member has changed since.
  addEventListener('pageshow', ({ persisted }) => persisted && member.isOutdated() && reloadApp())
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) pruneLocalCache()
    else tryAgain()
  })
}
