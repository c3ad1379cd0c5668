import { expect, it, vi } from 'vitest'
import { setLocalItem, openApp, see, waitUntilGone, tap, getLocalItem } from './app'

// Pages in frames come from other servers: answer their requests with an empty page.
const { settings } = (window as any).happyDOM
settings.enableIframePageLoading = settings.handleDisabledFileLoadingAsSuccess = true
settings.fetch.interceptor = {
  beforeAsyncRequest: async ({ window }: any) => new window.Response(''),
}

const frame = () =>
  vi.waitFor(() => document.querySelector('iframe') ?? Promise.reject('no chat'), 12000)
/** The query parameters passed to the chat service. */
const told = async () => Object.fromEntries(new URL((await frame()).src).searchParams)

it.each([
  [
    'returns to the agent of the last chat',
    'xiaolan',
    { result: [{ name: 'xiaoqi' }, { name: 'xiaolan' }] },
    'xiaolan',
    'xiaolan',
  ],
  ['chooses another agent if the last one has left', 'gone', [{ id: 7 }], '7', '7'],
  ['uses the default agent if nobody is online', 'gone', { result: [] }, 'admin', 'gone'],
  [
    'uses the default agent if the agent list fails to load',
    'gone',
    'Internal Server Error',
    'admin',
    'gone',
  ],
])('%s', async (_, last, list, agent, remembered) => {
  setLocalItem('auth_planet_id', '91001')
  setLocalItem('gofly_last_agent_91001', last)
  const server = fetch
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) =>
    url.includes('online_kefu_list') ? Response.json(list) : server(url, init),
  )
  await openApp('/addon/shop/pages/gofly/chat')
  expect(await told()).toEqual({ user_id: agent, visitor_id: '91001' })
  expect(getLocalItem('gofly_last_agent_91001')).toBe(remembered)
})

it("passes the member's details to the chat, but prefers those in the page's query", async () => {
  setLocalItem('wap_member_mobile', '13800138000')
  await openApp(
    '/addon/shop/pages/clink/chat?visitorName=%E5%B2%9A%E5%B0%8F%E6%A0%96&order=5005&empty=',
  )
  expect(await told()).toEqual({
    language: 'zh_CN',
    webView: '1',
    visitorId: '91001',
    visitorName: '岚小栖',
    order: '5005',
  })
})

it.each([
  ['', 'https://chat.example/pages/chatlink.html'],
  ['1', 'https://chat.example/pages/meiqia-chat.html'],
])(
  'opens the chat page on its own host, with access to the camera (VITE_MEIQIA_BRIDGE: "%s")',
  async (bridge, address) => {
    vi.stubEnv('VITE_CHAT_PAGES_URL', 'https://chat.example/pages/')
    vi.stubEnv('VITE_DEVICE_HOSTS', 'chat.example')
    vi.stubEnv('VITE_MEIQIA_BRIDGE', bridge)
    await openApp('/addon/shop/pages/meiqia/chat')
    vi.unstubAllEnvs()
    const { src, allow } = await frame()
    expect(src.split('?')[0]).toBe(address)
    expect(allow).toContain('camera')
  },
)

it('reconnects when the network is back', async () => {
  await openApp('/addon/shop/pages/clink/chat')
  await frame()
  dispatchEvent(new Event('offline'))
  await tap('重新检测网络')
  await see('请检查网络连接后重试')
  dispatchEvent(new Event('online'))
  await frame()
  await waitUntilGone('请检查网络连接后重试')
})

it('reports that a chat on another host is down, and retries on demand', async () => {
  vi.stubEnv('VITE_CLINK_CHAT_URL', 'https://chat.example/chat.html')
  const server = fetch
  let isDown = true
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) =>
    isDown && url.includes('chat.example') ? Promise.reject() : server(url, init),
  )
  await openApp('/addon/shop/pages/clink/chat')
  vi.unstubAllEnvs()
  await see('客服链接暂时无法打开')
  isDown = false
  await tap('重试')
  await frame()
  await waitUntilGone('正在连接客服')
  await frame()
})

it.each([
  ['eid=&fallback=x&clientid=12345', { entId: '0'.repeat(32), fallback: 3 }],
  [
    'entId=e&fallback=0&clientId=123456&agent=a',
    { entId: 'e', fallback: 0, clientId: '123456', assign: { agentToken: 'a' } },
  ],
  [
    `eid=e&clientid=${'1'.repeat(33)}&metadata=${encodeURIComponent('{"name":"100%"}')}`,
    { entId: 'e', fallback: 3, metadata: { name: '100%' } },
  ],
])('starts the chat page with the settings of %s', async (query, commands) => {
  history.replaceState(null, '', `/static/chatlink.html?${query}`)
  document.body.innerHTML = '<link rel="preload" href="about:blank">'
  vi.resetModules()
  // @ts-expect-error The page's own script has no types.
  const { startChat } = await import('../public/static/chat.js')
  startChat(() => {})
  const given = [...(window as any)._MEIQIA.a].map(([name, value]) => [name, value])
  expect(given.at(-1)).toEqual(['init', undefined])
  expect(
    Object.fromEntries(
      given.filter(([, value]) => value !== undefined && typeof value !== 'function'),
    ),
  ).toEqual(commands)
})

it('shows the phone number of the customer service', async () => {
  await openApp('/app/pages/member/contact', { signedIn: false })
  await tap('联系客服')
  await see('400-800-1234')
  const { useSystemStore } = await import('@/stores/system')
  useSystemStore().site!.phone = ''
  await see('抱歉，商家暂无客服，请线下联系')
  await tap('我知道了')
  await waitUntilGone('抱歉，商家暂无客服，请线下联系')
})
