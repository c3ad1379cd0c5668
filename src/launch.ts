import { watch } from 'vue'
import { reportVisit } from '@/api/site'
import { loginRequiredPages } from '@/config/routes'
import { buildSettings } from '@/config/settings'
import { messageStore, setRouteSource } from '@/locale'
import { onLaunchLink } from '@/platform/launch'
import { showToast } from '@/platform/messages'
import { onNetworkChange } from '@/platform/network'
import { painted } from '@/platform/page'
import { navigateTo, pageStack, pageUrl, parseQuery, switchTab, topPage, watchPages, type Page, type Query } from '@/platform/pages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { pruneLocalCache } from '@/request/cache'
import { connectSession } from '@/request/client'
import { useDiyStore } from '@/stores/diy'
import { useMemberStore } from '@/stores/member'
import { useSystemStore } from '@/stores/system'
import { selectAddonByPath } from '@/utils/area'
import { openPage, setLoginBack } from '@/utils/navigation'
import { isLoggedIn, withoutCredentials } from '@/utils/session'

/** What the main request road needs to know, and what its reserved codes do to the app. */
function connectRoads() {
  const member = useMemberStore()
  const leaveFor = (page: string) => {
    if (useSystemStore().currRoute !== page) openPage({ url: `/${page}`, mode: 'reLaunch' })
  }
  connectSession({
    token: () => member.token,
    onAuthError(code, token) {
      // An answer to an earlier sign-in says nothing about the present one.
      if (code === 401 && token && token === member.token) member.logout()
      if (code === 402) leaveFor('app/pages/index/close')
      if (code === 403) leaveFor('app/pages/index/nosite')
    },
  })
}

/** A link from outside: vexa://open?path=/…&planet_id=…, with further keys for the page. */
export function handleDeepLink(link = '', launchQuery: Query = {}) {
  const query = link.includes('?') ? parseQuery(link.slice(link.lastIndexOf('?') + 1)) : {}
  const { path, ...param } = query.path ? query : launchQuery
  if (!path) return
  // The link is meant for members of another cloud account than the one signed in here.
  if (!param.planet_id || String(getStorage('auth_planet_id')) === param.planet_id) return
  const url = pageUrl(path, param)
  navigateTo(url).then(done => done || switchTab(path))
}

/** A protected page that shows while nobody is signed in makes way for the sign-in. */
function applyLoginGate(page: Page) {
  if (!loginRequiredPages.includes(`/${page.route}`) || isLoggedIn()) return
  setTimeout(() => {
    if (topPage() === page && !isLoggedIn()) setLoginBack({ url: `/${page.route}`, param: page.query }, 'redirectTo')
  }, 100)
}

/** The last page and query that the route effects ran for. */
let last = ''

/** Runs on every page: the area, the gate, the default share and the visit report follow the page on screen. */
export function globalPageMixin(page: Page, event: 'load' | 'show') {
  const system = useSystemStore()
  const diy = useDiyStore()
  const path = `/${page.route}`
  system.currRoute = page.route
  if (event === 'load') {
    const back = getStorage<{ url: string; param?: Query } | ''>('loginBack')
    if (back && back.url === path) {
      removeStorage('loginBack')
      if (!Object.keys(page.query).length) Object.assign(page.query, back.param)
    }
    return
  }
  if (diy.mode === 'decorate' && diy.previewPage !== page.key) diy.endPreview()
  const params = JSON.stringify(withoutCredentials(page.query))
  if (last === path + params) return
  last = path + params
  selectAddonByPath(path)
  applyLoginGate(page)
  painted().then(async () => (await import('@/hooks/useShare')).applyDefaultShare())
  if (isLoggedIn()) reportVisit({ route: path, params, pre_route: pageStack.value[0].route })
}

/** Everything that happens once, before the first page is drawn. */
export function launch() {
  const started = Date.now()
  const system = useSystemStore()
  const member = useMemberStore()
  connectRoads()
  setRouteSource(() => system.currRoute)
  watch(() => messageStore.language, language => (document.documentElement.lang = language), { immediate: true })
  watchPages(globalPageMixin)
  system.readSystemInfo()
  // A page may adopt a partner's token later on; from then until the next start it stays.
  if (member.token) setStorage('saas_token', member.token)

  const query = parseQuery(location.search.slice(1))
  if (query.mid) setStorage('pid', query.mid)
  setTimeout(() => handleDeepLink('', query))
  onLaunchLink(link => handleDeepLink(link))

  const init = () => system.getInitFn(() => {
    if (buildSettings.PERF_LOG === '1') console.log('[Perf] launchToInitFinish', `${Date.now() - started}ms`)
    member.getMemberInfo()
  })
  init()
  onNetworkChange(online => {
    if (!online) showToast('当前无网络连接', { icon: 'error' })
    else if (system.initStatus === 'wait') init()
  })
  document.addEventListener('visibilitychange', () => document.hidden && pruneLocalCache())
}
