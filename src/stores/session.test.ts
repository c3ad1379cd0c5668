import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../../sandbox'
import { accounts, signIn } from '../../sandbox/state/members'
import { getPersonalInfo } from '@/api/member'
import { messageState } from '@/platform/messages'
import { pageStack, type Page } from '@/platform/pages'
import { getStorage, setStorage, type StorageKey } from '@/platform/storage'
import { connectSession, session } from '@/request/client'
import { legacyPayClient } from '@/request/partner'
import { adoptPageToken } from '@/utils/session'
import { ownMobile, ownPlanetId, useAuthStore } from './auth'
import { useMemberStore } from './member'
import { storeLegacyPayAccount, completeSignIn } from './signIn'
import { useSystemStore } from './system'

beforeEach(() => {
  setActivePinia(createPinia())
  messageState.toast = null
  connectSession({
    ...session,
    token: () => useMemberStore().token,
    partnerToken: () => useMemberStore().partnerToken,
    legacyPayToken: () => useMemberStore().access_token,
    onTokenRejected: token => useMemberStore().handleRejectedToken(token),
  })
})

it('signs in for the main API and the partner services, and clears all data before the server ends the session', async () => {
  const member = useMemberStore()
  const token = signIn(accounts.members[0])
  await member.setToken(token)
  expect([member.info?.mobile, useAuthStore().planet_id]).toEqual(['13800138000', '91001'])
  expect([getStorage('wapToken'), getStorage('saas_token'), getStorage('mobile')]).toEqual([
    token,
    token,
    '13800138000',
  ])

  const ended = member.logout()
  expect([
    member.token,
    member.info,
    useAuthStore().planet_id,
    getStorage('wapToken'),
    getStorage('saas_token'),
    getStorage('auth_planet_id'),
  ]).toEqual(['', null, null, '', '', ''])
  // Another member signs in while the old session is still being ended.
  const next = signIn(accounts.members[1])
  await Promise.all([ended, member.setToken(next)])
  expect(accounts.sessions).toEqual({ [next]: 1002 })
  expect([member.info?.member_id, getStorage('wapToken')]).toEqual([1002, next])
})

it("removes the member's searches and place on signing out, but keeps the data of the phone", async () => {
  const members = [
    'login_name',
    'mobile',
    'nearby_location_params',
    'goodsSearchHistory',
    'history',
    'addressInfo1',
    'diyFormStorageByOrderPayment',
    'diyFormStorageByGoodsDetail_7',
  ] as const
  const phones = [
    'openid',
    'source',
    'pid',
    'latlng',
    'performanceCity',
    'gofly_last_agent_1',
  ] as const
  await useMemberStore().setToken(signIn(accounts.members[0]))
  for (const key of [...members, ...phones]) setStorage(key, 'x')
  await useMemberStore().logout()
  expect([...members, ...phones].filter(key => getStorage(key))).toEqual(phones)
  // @ts-expect-error A key that is missing in the table would not be removed on signing out.
  getStorage('unlisted')
})

it('ends all tokens of the member that the browser knows, and none of other members', async () => {
  const member = useMemberStore()
  const [earlier, own, newer, links, lent, strangers] = [0, 0, 0, 0, 1, 1].map(at =>
    signIn(accounts.members[at]),
  )
  sessionStorage.setItem(
    'credentials',
    JSON.stringify({ a: { saas_token: links }, b: { token: strangers, login_name: 'x' } }),
  )
  // Another window still has the token of an earlier sign-in of the same member.
  await member.setToken(earlier)
  await completeSignIn({ token: own, mobile: '' })
  member.partnerToken = lent
  setStorage('wapToken', newer)
  await member.logout()
  expect(accounts.sessions).toEqual({ [lent]: 1002, [strangers]: 1002 })
})

const other = 'another account of the same number'
it.each([
  { who: 'the same member', next: 0, expected: ['笔记本', 'note'] },
  {
    who: 'the same member, though an answer is lost',
    next: 0,
    lost: 1,
    expected: ['笔记本', 'note'],
  },
  // If the lookup of the member fails, the payment notes stay, so that nothing is paid twice.
  { who: 'whom the server never names', next: 0, lost: 9, expected: ['', 'note'] },
  { who: `${other} whom the server names late`, next: 2, lost: 2, expected: ['', ''] },
  {
    who: 'the same member after the session has ended',
    next: 0,
    isOver: true,
    expected: ['', 'note'],
  },
  {
    who: 'the same member on the next day',
    next: 0,
    isOver: true,
    restarts: true,
    expected: ['', 'note'],
  },
  { who: other, next: 2, expected: ['', ''] },
  { who: `${other} after the session has ended`, next: 2, isOver: true, expected: ['', ''] },
  { who: `${other} on the next day`, next: 2, isOver: true, restarts: true, expected: ['', ''] },
  {
    who: 'the same member after another one in another window',
    next: 0,
    isOver: true,
    stored: 1002,
    expected: ['', ''],
  },
])(
  'keeps only the data that belong to the next member who signs in: $who',
  async ({ next, lost = 0, isOver, restarts, stored, expected }) => {
    let member = useMemberStore()
    const first = signIn(accounts.members[0])
    await member.setToken(first)
    storeLegacyPayAccount({ access_token: 'older', login_name: 'older' })
    setStorage('goodsSearchHistory', ['笔记本'])
    const waiting = [
      'unansweredSends',
      'openPayments',
      'merchantPayments',
      'storyboard_video',
    ] as const
    for (const key of waiting) setStorage(key, {})
    if (stored) {
      setStorage('wapToken', 'newer')
      setStorage('wap_member_id', stored)
    }
    if (isOver) member.handleRejectedToken(first)
    if (restarts) {
      setActivePinia(createPinia())
      member = useMemberStore()
    }
    vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
      lost-- > 0 ? Promise.reject(new TypeError('lost')) : sandbox.request(url, init),
    )
    await completeSignIn(
      { token: signIn(accounts.members[next]), mobile: '13800138000' },
      { mobile: '13800138000' },
    )
    await member.getMemberInfo()
    expect([
      String(getStorage('goodsSearchHistory')),
      ...new Set(waiting.map(key => getStorage(key) && 'note')),
    ]).toEqual(expected)
    expect([member.access_token, getStorage('access_token'), getStorage('login_name')]).toEqual([
      '',
      '',
      '',
    ])
  },
)

it('ignores a member record that was requested for an earlier sign-in', async () => {
  const member = useMemberStore()
  let release = () => {}
  const held = new Promise<void>(resolve => (release = resolve))
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const reply = await sandbox.request(url, init)
    if ((init.headers as Record<string, string>).token === first) await held
    return reply
  })
  const first = signIn(accounts.members[0])
  const slow = member.setToken(first)
  await member.setToken(signIn(accounts.members[1]))
  release()
  await slow
  expect(member.info?.member_id).toBe(1002)
})

it('uses the token of a link for partner services or as a full sign-in, and ignores an invalid one', async () => {
  const member = useMemberStore()
  const token = signIn(accounts.members[0])
  function open(token: string, signIn = false) {
    pageStack.value = [{ url: '/', query: { token }, meta: {} } as unknown as Page]
    return adoptPageToken(pageStack.value[0].query, { signIn })
  }
  expect(await open('worthless', true)).toBe(false)
  const opened = open(token)
  await vi.waitFor(() => messageState.modal!.answer('confirm'))
  await opened
  expect([member.token, member.partnerToken, getStorage('saas_token')]).toEqual(['', token, token])
  // The link of the next day arrives when the token of the first one has expired.
  accounts.sessions[token] = undefined
  const next = signIn(accounts.members[0])
  const again = open(next, true)
  await vi.waitFor(() => messageState.modal!.answer('confirm'))
  await again
  expect([
    member.token,
    getStorage('wapToken'),
    getStorage('saas_token'),
    messageState.toast,
  ]).toEqual([next, next, next, null])
})

it('ends the session whose token the server rejects, but not a later session', async () => {
  const member = useMemberStore()
  const token = signIn(accounts.members[0])
  await member.setToken(token)
  member.handleRejectedToken('earlier')
  expect(member.token).toBe(token)
  accounts.sessions[token] = undefined
  await getPersonalInfo().catch(() => {})
  expect([
    member.token,
    member.partnerToken,
    getStorage('wapToken'),
    messageState.toast?.title,
  ]).toEqual(['', '', '', '登录已过期，请重新登录'])
})

it('keeps the session that another tab has started, and removes the data of the previous member from this tab', async () => {
  const member = useMemberStore()
  const token = signIn(accounts.members[0])
  await member.setToken(token)
  setStorage('addressInfo1', 'own')
  localStorage['app:wapToken'] = '"newer"'
  member.handleRejectedToken(token)
  expect([member.token, getStorage('wapToken'), getStorage('mobile')]).toEqual([
    '',
    'newer',
    '13800138000',
  ])
  expect(getStorage('addressInfo1')).toBe('')
})

it("returns the mobile number and planet id of this tab's member, even if those of another member are stored", async () => {
  const member = useMemberStore()
  await member.setToken(signIn(accounts.members[0]))
  for (const [key, value] of Object.entries({
    wap_member_id: 1002,
    wap_member_mobile: '13900139000',
    mobile: '13900139000',
    auth_planet_id: '91002',
  }))
    setStorage(key as StorageKey, value)
  useAuthStore().$reset()
  expect([ownMobile(), ownPlanetId(), useAuthStore().planet_id]).toEqual([
    '13800138000',
    '91001',
    '91001',
  ])
  member.info = null
  useAuthStore().$reset()
  expect([ownMobile(), ownPlanetId()]).toEqual(['', ''])
})

it("keeps this tab's account at the older payment service, even if another tab signs in another member", async () => {
  const member = useMemberStore()
  await member.setToken(signIn(accounts.members[0]))
  storeLegacyPayAccount({ access_token: 'own', login_name: 'own' })
  for (const key of ['wapToken', 'access_token', 'login_name'] as const) setStorage(key, 'newer')
  const sent = vi.fn(async (_: string, init: RequestInit) =>
    Response.json({ status: 0, headers: init.headers }),
  )
  vi.stubGlobal('fetch', sent)
  await legacyPayClient.get('x')
  expect(sent.mock.calls[0][1].headers).toMatchObject({ 'access-token': 'own' })
  storeLegacyPayAccount({ access_token: 'again' })
  expect([member.access_token, getStorage('access_token')]).toEqual(['again', 'newer'])
})

it('applies the site settings, and stores a selected place for the period that they define', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 1, 10, 34, 56) })
  setStorage('isBindMobile', true)
  const system = useSystemStore()
  const done = vi.fn()
  await system.getInitFn(done)
  expect([
    system.initStatus,
    system.siteAddons.includes('shop'),
    getStorage('isBindMobile'),
  ]).toEqual(['finish', true, ''])
  expect(done).toHaveBeenCalledOnce()
  system.setAddressInfo({ latitude: 1 })
  expect(getStorage('location_address')).toEqual({
    latitude: 1,
    valid_time: new Date(2026, 0, 1, 11, 4).getTime() / 1000,
  })
  vi.useRealTimers()
})
