import { afterEach, expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { site } from '../sandbox/state/site'
import {
  waitForPage,
  openApp,
  see,
  waitUntilGone,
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

it.each([
  {
    account: 'another account',
    query: 'path=/app/pages/index/develop&planet_id=7&x=1%202',
    openedPage: '/app/pages/index/develop?planet_id=7&x=1 2',
  },
  {
    account: 'the same account',
    query: 'path=/app/pages/index/develop&planet_id=3',
    openedPage: homePage,
  },
  { account: 'no account', query: 'path=/app/pages/index/develop', openedPage: homePage },
])(
  'opens a deep link only if it contains the planet ID of another account: $account',
  async ({ query, openedPage }) => {
    setLocalItem('auth_planet_id', '3')
    await openApp('/')
    await openDeepLink(query)
    await sleep(100)
    await waitForPage(openedPage)
  },
)

it('restores the open pages after the phone has ended the app, once and within half an hour, and opens a link above them', async () => {
  const openPages = [
    '/addon/shop/pages/member/index',
    '/app/pages/about_us/index',
    '/app/pages/setting/index?isReturn=1',
  ]
  function reopenApp({ minutesLater }: { minutesLater: number }) {
    setLocalItem('openPages', { urls: openPages, time: Date.now() - minutesLater * 60_000 })
    return openApp('/')
  }
  await reopenApp({ minutesLater: 29 })
  await see('退出登录')
  await openDeepLink('path=/app/pages/index/develop&planet_id=7')
  await waitForPage('/app/pages/index/develop')
  for (const page of [...openPages].reverse()) {
    history.back()
    await waitForPage(page)
  }

  // The next start opens the home page.
  await openApp('/')
  await waitForPage(homePage)
  await reopenApp({ minutesLater: 31 })
  await waitForPage(homePage)
})

it.each([
  { isKnown: true, ancestorOrigins: ['http://localhost:3000', 'https://host.test'] },
  { isKnown: false, ancestorOrigins: ['https://host.test', 'https://stranger.test'] },
])(
  'runs only in frames of known sites, otherwise shows a link that opens it outside the frame: $ancestorOrigins',
  async ({ isKnown, ancestorOrigins }) => {
    vi.stubEnv('VITE_HOST_ORIGINS', 'https://console.test, https://host.test')
    Object.assign(location, { ancestorOrigins })
    await openApp('/')
    if (isKnown) await see('我的')
    else
      expect(document.querySelector('#app')!.innerHTML).toMatch(
        /^<a href="[^"]+" target="_top"[^>]*>打开岚栖优选<\/a>$/,
      )
    Object.assign(location, { ancestorOrigins: undefined })
  },
)

it('stores the inviting member, shares links with the own ID instead, and never passes on the token of a link', async () => {
  const [invitingMember, ownId] = ['15', 1001]
  const requests = recordRequests()
  setLocalItem('wap_member_id', ownId)
  await openApp(`/app/pages/index/develop?mid=${invitingMember}&token=SECRET&name=a%26b`)
  expect(getLocalItem('pid')).toBe(invitingMember)

  const { useSystemStore } = await import('@/stores/system')
  const sharedLink = () => useSystemStore().shareOptions.wechatOptions.link
  await vi.waitFor(() => expect(sharedLink()).toBeTruthy())
  expect(sharedLink()).toMatch(/\/wap\/app\/pages\/index\/develop\?mid=1001&name=a%26b$/)

  await vi.waitFor(() => expect(JSON.stringify(requests)).toContain('site/visit'))
  expect(JSON.stringify(requests)).not.toContain('SECRET')
})

it.each([
  { memberSetting: '0', siteSettings: {}, isShown: false },
  { memberSetting: '1', siteSettings: {}, isShown: true },
  { memberSetting: '1', siteSettings: { is_reviewing: 1 }, isShown: false },
  { memberSetting: '1', siteSettings: { is_pro_global: 0 }, isShown: false },
])(
  'shows the professional tabs only if the member and the server enable them: $memberSetting, $siteSettings',
  async ({ memberSetting, siteSettings, isShown }) => {
    Object.assign(site, siteSettings)
    setLocalItem('pro_type', memberSetting)
    await openApp('/')
    await see('我的')
    await (isShown ? see('AI助手') : waitUntilGone('AI助手'))
  },
)

it('refreshes the top page once after midnight in China, also if the app returns at the same time', async () => {
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: Date.parse(`${dateInDays(0)}T23:59+08:00`),
  })
  await openApp('/app/pages/member/sign_in')
  await tap('立即签到')
  await see('今日已签到')
  // Midnight is a minute away, and the app checks the date every 10 seconds.
  vi.advanceTimersByTime(73_000)
  await see('立即签到')

  const checkInRequests = recordRequests('/member/sign?')
  vi.setSystemTime(Date.now() + oneDay)
  returnToApp()
  vi.advanceTimersByTime(10_000)
  expect(checkInRequests).toHaveLength(1)
})

it.each([
  {
    content: 'the days of appointments',
    page: '/addon/teethClean/pages/details/index?stationCode=330106-1',
    getText() {
      const [, month, day] = dateInDays(1).split('-')
      return `今天${month}/${day}`
    },
  },
  {
    content: 'the end of an offer',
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
