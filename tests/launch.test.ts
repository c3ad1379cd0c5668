import { afterEach, expect, it, vi } from 'vitest'
import { dateInDays } from '../sandbox/basics'
import { site } from '../sandbox/state/site'
import { waitForPage, openApp, see, waitUntilGone, tap, returnToApp, sleep } from './app'

afterEach(() => void vi.useRealTimers())

const stored = (key: string, value: unknown) =>
  localStorage.setItem(`app:${key}`, JSON.stringify(value))
/** Returns the store of the running app: every `openApp` loads all modules again. */
const system = async () => (await import('@/stores/system')).useSystemStore()

it.each([
  [
    'another account',
    'vexa://open?path=/app/pages/index/develop&planet_id=7&x=1%202',
    '/app/pages/index/develop?planet_id=7&x=1 2',
  ],
  [
    'the same account',
    'vexa://open?path=/app/pages/index/develop&planet_id=3',
    '/addon/shop/pages/goods/cart',
  ],
  ['no account', 'vexa://open?path=/app/pages/index/develop', '/addon/shop/pages/goods/cart'],
])(
  'opens a deep link only if it contains the planet id of another account: %s',
  async (_, link, page) => {
    stored('auth_planet_id', '3')
    await openApp('/')
    const { handleDeepLink } = await import('@/launch')
    handleDeepLink(link)
    await sleep(100)
    await waitForPage(page)
  },
)

it('restores the open pages after the phone has ended the app, once and within half an hour, and opens a link above them', async () => {
  const open = (minutes: number) => {
    const urls = [
      '/addon/shop/pages/member/index',
      '/app/pages/about_us/index',
      '/app/pages/setting/index?isReturn=1',
    ]
    stored('openPages', { urls, time: Date.now() - minutes * 60000 })
    return openApp('/')
  }
  await open(29)
  await see('退出登录')
  const { handleDeepLink } = await import('@/launch')
  handleDeepLink('vexa://open?path=/app/pages/index/develop&planet_id=7')
  await waitForPage('/app/pages/index/develop')
  for (const page of [
    '/app/pages/setting/index?isReturn=1',
    '/app/pages/about_us/index',
    '/addon/shop/pages/member/index',
  ]) {
    history.back()
    await waitForPage(page)
  }
  await openApp('/')
  await waitForPage('/addon/shop/pages/goods/cart')
  await open(31)
  await waitForPage('/addon/shop/pages/goods/cart')
})

it.each([
  [['http://localhost:3000', 'https://host.test'], true],
  [['https://host.test', 'https://stranger.test'], false],
])('runs only in frames of known sites: %s', async (ancestorOrigins, isKnown) => {
  vi.stubEnv('VITE_HOST_ORIGINS', 'https://console.test, https://host.test')
  Object.assign(location, { ancestorOrigins })
  await openApp('/')
  if (isKnown) await see('我的')
  else
    expect(document.querySelector('#app')!.innerHTML).toMatch(
      /^<a href="[^"]+" target="_top"[^>]*>打开岚栖优选<\/a>$/,
    )
  Object.assign(location, { ancestorOrigins: undefined })
})

it('stores the referrer, and removes credentials from visit reports and share links', async () => {
  const sent: string[] = []
  const answer = fetch
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    sent.push(`${url} ${init.body ?? ''}`)
    return answer(url, init)
  })
  stored('wap_member_id', 1001)
  await openApp('/app/pages/index/develop?mid=15&token=SECRET&name=a%26b')
  const { shareOptions } = await system()
  await vi.waitFor(async () =>
    expect((await system()).shareOptions.wechatOptions.link).toBeTruthy(),
  )
  expect((await system()).shareOptions.wechatOptions.link).toMatch(
    /\/wap\/app\/pages\/index\/develop\?mid=1001&name=a%26b$/,
  )
  expect(shareOptions).toBeDefined()
  expect(localStorage.getItem('app:pid')).toBe('"15"')
  await vi.waitFor(() => expect(sent.join('\n')).toContain('site/visit'))
  expect(sent.join('\n')).not.toContain('SECRET')
})

it.each([
  ['0', {}, false],
  ['1', {}, true],
  ['1', { is_reviewing: 1 }, false],
  ['1', { is_pro_global: 0 }, false],
])(
  'shows the professional tabs if both the member and the server enable them (%s, %o)',
  async (pro, server, isShown) => {
    Object.assign(site, server)
    stored('pro_type', pro)
    await openApp('/')
    await see('我的')
    await (isShown ? see('AI助手') : waitUntilGone('AI助手'))
  },
)

it('refreshes the top page once after midnight in China', async () => {
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    now: Date.parse(`${dateInDays(0)}T23:59+08:00`),
  })
  await openApp('/app/pages/member/sign_in')
  await tap('立即签到')
  await see('今日已签到')
  vi.advanceTimersByTime(73_000)
  await see('立即签到')

  const server = vi.spyOn(globalThis, 'fetch')
  const asked = () =>
    server.mock.calls.filter(([url]) => String(url).endsWith('/member/sign?')).length
  vi.setSystemTime(Date.now() + 86400_000)
  returnToApp()
  vi.advanceTimersByTime(10_000)
  expect(asked()).toBe(1)
})

it.each([
  [
    '/addon/teethClean/pages/details/index?stationCode=330106-1',
    () => `今天${dateInDays(1).slice(5).replace('-', '/')}`,
  ],
  ['/addon/shop/pages/newcomer/list', () => '距结束还有：2天'],
])("uses the server's clock if the phone's is a day slow: %s", async (page, text) => {
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init?: RequestInit) => {
    const reply = await server(url, init)
    reply.headers.set('Date', new Date(Date.now() + 86400_000).toUTCString())
    return reply
  })
  await openApp(page)
  await see(text())
})
