import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { site } from '../sandbox/state/site'
import {
  waitForPage,
  waitUntilGone,
  openApp,
  see,
  tap,
  returnToApp,
  sleep,
  setLocalItem,
  getLocalItem,
  recordRequests,
} from './app'

afterEach(() => void vi.useRealTimers())

const homePage = '/addon/shop/pages/goods/cart'
const oneDay = 24 * 60 * 60_000
/** Opens a link with the app's own scheme while the app is running. */
async function openDeepLink(query: string) {
  const { handleDeepLink } = await import('@/launch')
  handleDeepLink(`vexa://open?${query}`)
}

const ownPlanetId = '3'

it("opens a deep link that contains another account's planet ID, and passes its parameters", async () => {
  setLocalItem('auth_planet_id', ownPlanetId)
  await openApp('/')
  await openDeepLink('path=/app/pages/index/develop&planet_id=7&x=1%202')
  await waitForPage('/app/pages/index/develop?planet_id=7&x=1 2')
})

it.each([
  { content: 'the same planet ID', parameter: `&planet_id=${ownPlanetId}` },
  { content: 'no planet ID', parameter: '' },
])('does not open a deep link that contains $content', async ({ parameter }) => {
  setLocalItem('auth_planet_id', ownPlanetId)
  await openApp('/')
  await openDeepLink(`path=/app/pages/index/develop${parameter}`)
  // Wait until the link would have opened.
  await sleep(100)
  await waitForPage(homePage)
})

const pagesBeforeEnd = [
  '/addon/shop/pages/member/index',
  '/app/pages/about_us/index',
  '/app/pages/setting/index?isReturn=1',
]
/** Opens the app after the phone has ended it in the background. */
function reopenApp({ minutesLater }: { minutesLater: number }) {
  setLocalItem('openPages', { urls: pagesBeforeEnd, time: Date.now() - minutesLater * 60_000 })
  return openApp('/')
}
/** Goes back through the pages that were open before the phone ended the app. */
async function expectRestoredPages() {
  for (const page of pagesBeforeEnd.toReversed()) {
    await waitForPage(page)
    history.back()
  }
}

it('restores the open pages once if the phone has ended the app less than half an hour ago', async () => {
  await reopenApp({ minutesLater: 29 })
  await see('退出登录')
  await expectRestoredPages()

  // The pages are restored only once: the next start opens the home page.
  await openApp('/')
  await waitForPage(homePage)

  // After more than half an hour, no pages are restored.
  await reopenApp({ minutesLater: 31 })
  await waitForPage(homePage)
})

it('opens a link above the restored pages', async () => {
  await reopenApp({ minutesLater: 1 })
  await see('退出登录')
  await openDeepLink('path=/app/pages/index/develop&planet_id=7')
  await waitForPage('/app/pages/index/develop')
  history.back()
  await expectRestoredPages()
})

/** Opens the app in nested frames of these sites, listed from the innermost to the outermost. */
async function openInFrame(ancestorOrigins: string[]) {
  vi.stubEnv('VITE_HOST_ORIGINS', 'https://console.test, https://host.test')
  Object.assign(location, { ancestorOrigins })
  onTestFinished(() => void Object.assign(location, { ancestorOrigins: undefined }))
  await openApp('/')
}

it('runs in frames of known sites', async () => {
  await openInFrame(['http://localhost:3000', 'https://host.test'])
  await see('我的')
})

it('shows only a link that opens it outside the frame if one of the outer sites is unknown', async () => {
  await openInFrame(['https://host.test', 'https://stranger.test'])
  expect(document.querySelector('#app')!.innerHTML).toMatch(
    /^<a href="[^"]+" target="_top"[^>]*>打开岚栖优选<\/a>$/,
  )
})

/** Returns the link that the member would share from the current page. */
async function sharedLink() {
  const { useSystemStore } = await import('@/stores/system')
  return useSystemStore().shareOptions.wechatOptions.link
}

it('stores the member who shared the opened link', async () => {
  const invitingMember = '15'
  await openApp(`/app/pages/index/develop?mid=${invitingMember}`)
  expect(getLocalItem('pid')).toBe(invitingMember)
})

it("replaces the ID of the inviting member by the member's own in a shared link", async () => {
  const [invitingId, ownId] = [15, 1001]
  const linkOf = (mid: number) => `/app/pages/index/develop?mid=${mid}&name=a%26b`
  setLocalItem('wap_member_id', ownId)
  await openApp(linkOf(invitingId))
  await vi.waitFor(async () => {
    const { origin } = location
    expect(await sharedLink()).toBe(`${origin}/wap${linkOf(ownId)}`)
  })
})

it('passes the token of a link neither to shared links nor to the record of the visit', async () => {
  const requests = recordRequests()
  await openApp('/app/pages/index/develop?token=SECRET')
  await vi.waitFor(async () => expect(await sharedLink()).toContain('/app/pages/index/develop'))
  expect(await sharedLink()).not.toContain('SECRET')
  await vi.waitFor(() => expect(JSON.stringify(requests)).toContain('site/visit'))
  expect(JSON.stringify(requests)).not.toContain('SECRET')
})

const professionalTab = 'AI助手'
const [professionalMode, normalMode] = ['1', '0']

it('shows the professional tabs if the member has turned them on', async () => {
  setLocalItem('pro_type', professionalMode)
  await openApp('/')
  await see(professionalTab)
})

it.each([
  { reason: 'the member has turned them off', memberSetting: normalMode, siteSettings: {} },
  {
    reason: 'the shop has turned them off',
    memberSetting: professionalMode,
    siteSettings: { is_pro_global: 0 },
  },
  {
    reason: 'this version of the app is still being reviewed',
    memberSetting: professionalMode,
    siteSettings: { is_reviewing: 1 },
  },
])('hides the professional tabs if $reason', async ({ memberSetting, siteSettings }) => {
  Object.assign(site, siteSettings)
  setLocalItem('pro_type', memberSetting)
  await openApp('/')
  await see('我的')
  const timeToLoadSettings = 100
  await sleep(timeToLoadSettings)
  await waitUntilGone(professionalTab)
})

/** Stops the clock one minute before midnight in China. */
function stopBeforeMidnight() {
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: Date.parse(`${dateInDays(0)}T23:59+08:00`),
  })
}
const oneMinute = 60_000
/** Time between two checks whether a new day has begun. */
const dateCheckInterval = 10_000

it('refreshes the top page after midnight in China', async () => {
  stopBeforeMidnight()
  await openApp('/app/pages/member/sign_in')
  await tap('立即签到')
  await see('今日已签到')
  vi.advanceTimersByTime(oneMinute + dateCheckInterval)
  await see('立即签到')
})

it('refreshes the top page only once if the app returns from the background after midnight', async () => {
  stopBeforeMidnight()
  await openApp('/app/pages/member/sign_in')
  await see('立即签到')
  const checkInRequests = recordRequests('/member/sign?')
  vi.setSystemTime(Date.now() + oneMinute + dateCheckInterval)
  // The return refreshes the page, so the next check of the date must not do it again.
  returnToApp()
  vi.advanceTimersByTime(dateCheckInterval)
  expect(checkInRequests).toHaveLength(1)
})

it.each([
  {
    content: 'the days of appointments',
    page: '/addon/teethClean/pages/details/index?stationCode=330106-1',
    getText() {
      const [_year, month, day] = dateInDays(1).split('-')
      return `今天${month}/${day}`
    },
  },
  {
    content: 'the remaining time of an offer, which is 3 days by the clock of the phone',
    page: '/addon/shop/pages/newcomer/list',
    getText: () => '距结束还有：2天',
  },
])("uses the server's clock if the phone's is a day slow: $content", async ({ page, getText }) => {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const response = await server(url, init)
    response.headers.set('Date', new Date(Date.now() + oneDay).toUTCString())
    return response
  })
  await openApp(page)
  await see(getText())
})
