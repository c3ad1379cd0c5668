import { expect, it, vi } from 'vitest'
import { orderNumber } from '../sandbox/basics'
import { accounts, signIn } from '../sandbox/state/members'
import {
  setLocalItem,
  waitForPage,
  openApp,
  tapByLabel,
  see,
  waitUntilGone,
  tap,
  type,
  getLocalItem,
} from './app'

const till = '/addon/merchant/pages/fukuan/fukuan?Id=30101'
const other = '/app/pages/member/balance'
const question = '是否以该会员的身份打开'
const strangers = () => signIn(accounts.members[1])
const pages = () => import('@/platform/pages')
const member = async () => (await import('@/stores/member')).useMemberStore()
const partnerToken = async () => (await member()).partnerToken

type Pages = Awaited<ReturnType<typeof pages>>
it.each<[string, (go: Pages) => Promise<unknown>, boolean]>([
  [
    'after another page was opened above it and closed',
    go => go.navigateTo(other).then(() => go.navigateBack()),
    true,
  ],
  ['on a page that replaces it', go => go.redirectTo(other), true],
  ['after a relaunch', go => go.reLaunch(other), true],
  ['not after going back from it', go => go.navigateBack(), false],
  [
    'not after going back from the page that replaced it',
    go => go.redirectTo(other).then(() => go.navigateBack()),
    false,
  ],
  [
    'not on a tab',
    go => go.reLaunch(other).then(() => go.switchTab('/addon/shop/pages/member/index')),
    false,
  ],
])(
  "uses another member's account from a link only for the pages it opens: %s",
  async (_, move, isLent) => {
    setLocalItem('login_name', 'owner')
    await openApp('/app/pages/setting/index')
    const token = strangers()
    await (await pages()).navigateTo(`${till}&token=${token}&login_name=sender`)
    await see(question)
    await tap('确定')
    await see('付款给商家')
    await move(await pages())
    const expected = isLent ? token : getLocalItem('wapToken')
    expect([await partnerToken(), getLocalItem('saas_token'), (await member()).login_name]).toEqual(
      [expected, expected, isLent ? 'sender' : 'owner'],
    )
  },
)

it("does not store a link's account at the older service for the next start", async () => {
  setLocalItem('access_token', 'owner')
  await openApp(`${till}&token=${strangers()}&access_token=sender&login_name=sender`)
  await see(question)
  await tap('确定')
  await see('付款给商家')
  expect([
    (await member()).access_token,
    getLocalItem('access_token'),
    getLocalItem('login_name'),
  ]).toEqual(['sender', 'owner', null])
})

it.each([true, false])(
  'keeps the accounts that a link brought for a visitor, but not for the member who signs in next (token: %s)',
  async hasToken => {
    const token = hasToken ? strangers() : null
    // The dialog must not show the sender's nickname, which may be misleading.
    Object.assign(accounts.members[1], { mobile: '', nickname: '您本人（点确定继续）' })
    await openApp(`${till}&token=${token ?? ''}&access_token=A`, { signedIn: false })
    if (token) {
      await see('该链接属于其他会员，')
      await tap('确定')
    }
    await see('付款给商家')
    await (await pages()).switchTab('/addon/shop/pages/goods/cart')
    expect([
      getLocalItem('wapToken'),
      getLocalItem('saas_token'),
      getLocalItem('access_token'),
    ]).toEqual([null, token, 'A'])
    await (
      await import('@/stores/signIn')
    ).completeSignIn({ token: signIn(accounts.members[0]), mobile: '13800138000' })
    expect(getLocalItem('access_token')).toBeNull()
  },
)

it("asks a visitor before using another member's account, but in a host app only shows a toast, which no other toast suppresses", async () => {
  const open = () => openApp(`${till}&token=${strangers()}`, { signedIn: false })
  await open()
  await see(question)
  await tap('取消')
  await see('付款给商家')
  expect([await partnerToken(), getLocalItem('saas_token')]).toEqual(['', null])
  Object.assign(window, { mobileApp: {} })
  // Data left by another member of the host app.
  for (const key of ['openPayments', 'login_name']) setLocalItem(key, 'theirs')
  setLocalItem('wap_member_id', 1003)
  await open()
  await see('付款给商家')
  expect(['openPayments', 'login_name', 'wap_member_id'].map(getLocalItem)).toEqual([
    null,
    null,
    1002,
  ])
  ;(await import('@/platform/messages')).showToast('别的消息')
  await see('别的消息')
  await see('已以会员 139****9000 的身份打开')
  // The next page opens with a new token of the same member, so no dialog may appear.
  Reflect.deleteProperty(window, 'mobileApp')
  const { messageState } = await import('@/platform/messages')
  const next = strangers()
  await (await pages()).navigateTo(`${till}&token=${next}`)
  await vi.waitFor(async () =>
    expect([await partnerToken(), messageState.modal]).toEqual([next, null]),
  )
})

it("signs a visitor out of the account that a link's token belongs to", async () => {
  const token = strangers()
  await openApp(`${till}&token=${token}`, { signedIn: false })
  await tap('确定')
  await see('付款给商家')
  await (await pages()).switchTab('/addon/shop/pages/member/index')
  await tapByLabel('设置')
  await tap('退出登录')
  await waitForPage('/app/pages/auth/verification')
  expect([await partnerToken(), getLocalItem('saas_token'), accounts.sessions[token]]).toEqual([
    '',
    null,
    undefined,
  ])
  expect(sessionStorage.credentials).toBeUndefined()
})

it.each([
  [true, '取消', 'owner'],
  [false, '取消', 'owner'],
  [false, '确定', 'sender'],
])(
  "asks once before a link replaces the member's account at the older service (token: %s, %s)",
  async (hasToken, answer, name) => {
    setLocalItem('access_token', 'owner')
    setLocalItem('login_name', 'owner')
    await openApp(
      `${till}&access_token=sender&login_name=sender&token=${hasToken ? strangers() : ''}`,
    )
    await see(question)
    await tap(answer)
    await see('付款给商家')
    const { access_token, login_name, partnerToken } = await member()
    expect([access_token, login_name, partnerToken]).toEqual([name, name, getLocalItem('wapToken')])
  },
)

it.each([
  ['/addon/merchant/pages/yinhangka/yinhangka_index/yinhangka_index?', 'token'],
  ['/addon/saas_supply_chain/pages/payment/payment?sku_id=1&num=1&', 'token'],
  ['/addon/sow_community/pages/video/min_detail?', 'saas_token'],
])(
  "fails to load while a link's token cannot be checked, and checks it again on a retry: %s",
  async (page, key) => {
    const token = strangers()
    const server = fetch
    let isDown = true
    vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
      isDown && (init.headers as Record<string, string>).token === token
        ? Promise.reject(new TypeError('lost'))
        : server(url, init),
    )
    await openApp(`${page}${key}=${token}`)
    await see('点击重试')
    await waitUntilGone(question)
    isDown = false
    await tap('点击重试')
    await see(question)
  },
)

it("deletes the previous member's data before a link's member is signed in", async () => {
  setLocalItem('nearby_history', 'x')
  const token = strangers()
  await openApp(`/addon/address/pages/shipping_address/index?token=${token}`)
  await see(question)
  await tap('确定')
  await vi.waitFor(() => expect(getLocalItem('wapToken')).toBe(token))
  expect([
    getLocalItem('auth_planet_id'),
    getLocalItem('nearby_history'),
    getLocalItem('auth_info').mobile,
  ]).toEqual([null, null, '13900139000'])
})

it('does not apply the planet id of a phone number that was only looked up', async () => {
  await openApp('/app/pages/auth/verification')
  await type('请输入手机号', '13700137000')
  const auth = (await import('@/stores/auth')).useAuthStore()
  await auth.getCloudExists('13700137000', '86')
  await (
    await pages()
  ).navigateTo(
    '/app/pages/auth/first-register?mobile=13700137000&local_member=false&planet_id=97001',
  )
  await see('激活账号')
  expect([auth.planet_id, getLocalItem('auth_planet_id')]).toEqual(['91001', '91001'])
  await (
    await import('@/stores/signIn')
  ).completeSignIn({ token: strangers(), mobile: '' }, { mobile: '13700137000' })
  expect(getLocalItem('auth_planet_id')).toBe('97001')
})

it('passes no credentials of a link to the sign-in or the chat', async () => {
  const link =
    '/addon/shop/pages/clink/chat?order=5&token=T&access_token=A&login_name=N&language=en'
  await openApp(link, { signedIn: false })
  await waitForPage('/app/pages/auth/verification')
  expect(getLocalItem('loginBack').param).toEqual({ order: '5', language: 'en' })
  await openApp(link)
  const { src } = await vi.waitFor(
    () => document.querySelector('iframe') ?? Promise.reject('no chat'),
  )
  expect(src).toContain('order=5')
  // The link must not override parameters of the configured chat address either.
  expect(src).not.toMatch(/token|login_name|language=en/)
})

it("accepts payment messages from a partner's frame on any host, but from no other window", async () => {
  await openApp('/addon/cps/pages/cps/index?url=https://partner.example/')
  const frame = await vi.waitFor(
    () => document.querySelector('iframe') ?? Promise.reject('no frame'),
  )
  expect(frame.title).not.toBe('')
  const pay = (source: Window | null, orderNo: string) =>
    dispatchEvent(
      new MessageEvent('message', {
        source,
        origin: 'https://till.example',
        data: { type: 'pay', queryString: `orderNo=${orderNo}` },
      }),
    )
  pay(window, 'FORGED')
  pay(frame.contentWindow, orderNumber(6002))
  await waitForPage(`/addon/pay/pages/checkstand/checkstand?orderNo=${orderNumber(6002)}`)
  expect((await pages()).pageStack.value).toHaveLength(2)
})

it('reloads a page restored by the back key if another member has signed in since', async () => {
  await openApp(till)
  const reload = vi.spyOn(location, 'reload').mockReturnValue()
  function comeBack() {
    reload.mockClear()
    dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
    return reload.mock.calls.length
  }
  // The apps of earlier tests also react to the event, so count their reactions first.
  const others = comeBack()
  setLocalItem('wapToken', strangers())
  expect(comeBack()).toBe(others + 1)
  reload.mockRestore()
})
