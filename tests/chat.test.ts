import { expect, it, vi } from 'vitest'
import { answerRequests, setLocalItem, openApp, see, waitUntilGone, tap, getLocalItem } from './app'

// The test environment loads no scripts: treat them as loaded instead of logging errors.
const { settings } = (window as any).happyDOM
settings.handleDisabledFileLoadingAsSuccess = true

/** A page with the chat in a frame. It reconnects the chat when the phone is online again. */
const chatPage = '/addon/shop/pages/clink/chat'
/** ID of the demo member's cloud account, by which the chat services know the member. */
const planetId = '91001'
/** Waits for the frame that contains the chat. */
const waitForChat = () =>
  vi.waitFor(() => document.querySelector('iframe') ?? Promise.reject('no chat'), 12000)
/** Returns the query parameters that the chat service has received. */
const chatParameters = async () =>
  Object.fromEntries(new URL((await waitForChat()).src).searchParams)

it.each([
  {
    rule: 'the agent of the last chat',
    lastAgent: 'xiaolan',
    agentsOnline: { result: [{ name: 'xiaoqi' }, { name: 'xiaolan' }] },
    openedAgent: 'xiaolan',
    storedAgent: 'xiaolan',
  },
  {
    rule: 'another agent if the last one has left',
    lastAgent: 'gone',
    agentsOnline: [{ id: 7 }],
    openedAgent: '7',
    storedAgent: '7',
  },
  {
    rule: 'the default agent if nobody is online',
    lastAgent: 'gone',
    agentsOnline: { result: [] },
    openedAgent: 'admin',
    storedAgent: 'gone',
  },
  {
    rule: 'the default agent if the list fails',
    lastAgent: 'gone',
    agentsOnline: 'Internal Server Error',
    openedAgent: 'admin',
    storedAgent: 'gone',
  },
])(
  'opens the chat with $rule, and stores the agent for the next chat unless it is the default one',
  async ({ lastAgent, agentsOnline, openedAgent, storedAgent }) => {
    const lastAgentKey = `gofly_last_agent_${planetId}`
    setLocalItem('auth_planet_id', planetId)
    setLocalItem(lastAgentKey, lastAgent)
    answerRequests('online_kefu_list', async () => Response.json(agentsOnline))
    await openApp('/addon/shop/pages/gofly/chat')
    expect(await chatParameters()).toEqual({ user_id: openedAgent, visitor_id: planetId })
    expect(getLocalItem(lastAgentKey)).toBe(storedAgent)
  },
)

const phoneNumber = '13800138000'
const defaultParameters = {
  language: 'zh_CN',
  webView: '1',
  visitorId: planetId,
  visitorName: phoneNumber,
}

it("passes the member's details to the chat", async () => {
  setLocalItem('wap_member_mobile', phoneNumber)
  await openApp(chatPage)
  expect(await chatParameters()).toEqual(defaultParameters)
})

it("passes the parameters in the page's query to the chat, except for empty ones", async () => {
  setLocalItem('wap_member_mobile', phoneNumber)
  const ownParameters = { visitorName: '岚小栖', order: '5005' }
  const query = new URLSearchParams({ ...ownParameters, language: '' })
  await openApp(`${chatPage}?${query}`)
  expect(await chatParameters()).toEqual({ ...defaultParameters, ...ownParameters })
})

it.each([
  { settings: 'the default settings', bridge: '', page: 'chatlink.html' },
  { settings: 'VITE_MEIQIA_BRIDGE', bridge: '1', page: 'meiqia-chat.html' },
])(
  'opens $page on the configured host, with access to the camera ($settings)',
  async ({ bridge, page }) => {
    vi.stubEnv('VITE_CHAT_PAGES_URL', 'https://chat.example/pages/')
    vi.stubEnv('VITE_DEVICE_HOSTS', 'chat.example')
    vi.stubEnv('VITE_MEIQIA_BRIDGE', bridge)
    await openApp('/addon/shop/pages/meiqia/chat')
    const { src, allow } = await waitForChat()
    vi.unstubAllEnvs()
    expect(src.split('?')[0]).toBe(`https://chat.example/pages/${page}`)
    expect(allow).toContain('camera')
  },
)

it('reconnects the chat when the network is back, but not before', async () => {
  await openApp(chatPage)
  await waitForChat()
  dispatchEvent(new Event('offline'))
  await tap('重新检测网络')
  await see('请检查网络连接后重试')
  expect(document.querySelector('iframe')).toBeNull()

  dispatchEvent(new Event('online'))
  await waitForChat()
  await waitUntilGone('请检查网络连接后重试')
})

it('reports that a chat on another host is down, and retries on demand', async () => {
  vi.stubEnv('VITE_CLINK_CHAT_URL', 'https://chat.example/chat.html')
  const endOutage = answerRequests('chat.example', () => Promise.reject(new TypeError()))
  await openApp(chatPage)
  await see('客服链接暂时无法打开')
  vi.unstubAllEnvs()

  endOutage()
  await tap('重试')
  await waitUntilGone('正在连接客服')
  await waitForChat()
})

/**
 * Starts the chat like the page chatlink.html with this query. Returns the settings that the page
 * passes to the chat.
 */
async function startChatWith(query: string) {
  history.replaceState(null, '', `/static/chatlink.html?${query}`)
  const linkToChatScript = '<link rel="preload" href="about:blank">'
  document.body.innerHTML = linkToChatScript
  vi.resetModules()
  // @ts-expect-error The page's own script has no types.
  const { startChat } = await import('../public/static/chat.js')
  startChat(() => {})

  // Commands for the chat's script, which has not loaded yet: pairs of a setting and its value.
  const commands = [...(window as any)._MEIQIA.a].map(([name, value]) => [name, value])
  const startCommand = ['init', undefined]
  expect(commands.at(-1)).toEqual(startCommand)
  const isSetting = ([, value]: unknown[]) => value !== undefined && typeof value !== 'function'
  return Object.fromEntries(commands.filter(isSetting))
}

it.each([
  {
    rule: 'replaces invalid settings by the default ones',
    query: 'eid=&fallback=x',
    settings: { entId: '0'.repeat(32), fallback: 3 },
  },
  {
    rule: 'ignores a client ID that is too short',
    query: 'eid=e&clientid=12345',
    settings: { entId: 'e', fallback: 3 },
  },
  {
    rule: 'ignores a client ID that is too long',
    query: `eid=e&clientid=${'1'.repeat(33)}`,
    settings: { entId: 'e', fallback: 3 },
  },
  {
    rule: 'passes all valid settings of the query',
    query: 'entId=e&fallback=0&clientId=123456&agent=a',
    settings: { entId: 'e', fallback: 0, clientId: '123456', assign: { agentToken: 'a' } },
  },
  {
    rule: "passes the member's details",
    query: `eid=e&metadata=${encodeURIComponent('{"name":"100%"}')}`,
    settings: { entId: 'e', fallback: 3, metadata: { name: '100%' } },
  },
])('chatlink.html: $rule', async ({ query, settings }) => {
  expect(await startChatWith(query)).toEqual(settings)
})

it('shows the phone number of the customer service, or a notice once there is none', async () => {
  await openApp('/app/pages/member/contact', { signedIn: false })
  await tap('联系客服')
  await see('400-800-1234')

  const { useSystemStore } = await import('@/stores/system')
  useSystemStore().site!.phone = ''
  const notice = '抱歉，商家暂无客服，请线下联系'
  await see(notice)
  await tap('我知道了')
  await waitUntilGone(notice)
})
