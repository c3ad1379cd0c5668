import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import sandbox from '../../sandbox'
import { accounts, signIn } from '../../sandbox/state/members'
import { getPersonalInfo } from '@/api/member'
import { messageState } from '@/platform/messages'
import { pageStack, type Page } from '@/platform/pages'
import { getStorage, setStorage } from '@/platform/storage'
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

/** Creates a session for a member on the server. Returns its token. */
const createToken = {
  demoMember: () => signIn(accounts.members[0]),
  otherMember: () => signIn(accounts.members[1]),
  /** Another member with the demo member's mobile number. */
  sameNumber: () => signIn(accounts.members[2]),
}
const demoMember = { id: 1001, mobile: '13800138000', planetId: '91001' }
const otherMember = { id: 1002, mobile: '13900139000', planetId: '91002' }
const expireOnServer = (token: string) => {
  accounts.sessions[token] = undefined
}

it('signs in for the main API and the partner services, and clears all data before the server ends the session', async () => {
  const member = useMemberStore()
  const token = createToken.demoMember()
  await member.setToken(token)
  expect(member.info?.mobile).toBe(demoMember.mobile)
  expect(useAuthStore().planet_id).toBe(demoMember.planetId)
  expect(getStorage('wapToken')).toBe(token)
  expect(getStorage('saas_token')).toBe(token)
  expect(getStorage('mobile')).toBe(demoMember.mobile)

  const signedOut = member.logout()
  expect(accounts.sessions).toEqual({ [token]: demoMember.id })
  expect(member).toMatchObject({ token: '', info: null })
  expect(useAuthStore().planet_id).toBeNull()
  expect(getStorage('wapToken')).toBe('')
  expect(getStorage('saas_token')).toBe('')
  expect(getStorage('auth_planet_id')).toBe('')

  // Another member can sign in while the server is still ending the old session.
  const nextToken = createToken.otherMember()
  await Promise.all([signedOut, member.setToken(nextToken)])
  expect(accounts.sessions).toEqual({ [nextToken]: otherMember.id })
  expect(member.info?.member_id).toBe(otherMember.id)
  expect(getStorage('wapToken')).toBe(nextToken)
})

it("removes the member's searches and place on signing out, but keeps the data of the phone", async () => {
  const memberKeys = [
    'login_name',
    'mobile',
    'nearby_location_params',
    'goodsSearchHistory',
    'history',
    'addressInfo1',
    'diyFormStorageByOrderPayment',
    'diyFormStorageByGoodsDetail_7',
  ] as const
  const phoneKeys = [
    'openid',
    'source',
    'pid',
    'latlng',
    'performanceCity',
    'gofly_last_agent_1',
  ] as const
  const keys = [...memberKeys, ...phoneKeys]
  await useMemberStore().setToken(createToken.demoMember())
  for (const key of keys) setStorage(key, 'x')
  await useMemberStore().logout()
  expect(keys.filter(key => getStorage(key))).toEqual(phoneKeys)
  // @ts-expect-error A key that is missing in the table would not be removed on signing out.
  getStorage('unlisted')
})

it('ends all tokens of the member that the browser knows on signing out, and none of other members', async () => {
  const member = useMemberStore()
  const earlierToken = createToken.demoMember()
  const currentToken = createToken.demoMember()
  const otherWindowToken = createToken.demoMember()
  const linkToken = createToken.demoMember()
  const partnerTokenOfOther = createToken.otherMember()
  const linkTokenOfOther = createToken.otherMember()
  sessionStorage.setItem(
    'credentials',
    JSON.stringify({
      page1: { saas_token: linkToken },
      page2: { token: linkTokenOfOther, login_name: 'x' },
    }),
  )
  await member.setToken(earlierToken)
  await completeSignIn({ token: currentToken, mobile: '' })
  member.partnerToken = partnerTokenOfOther
  setStorage('wapToken', otherWindowToken)

  await member.logout()
  expect(accounts.sessions).toEqual({
    [partnerTokenOfOther]: otherMember.id,
    [linkTokenOfOther]: otherMember.id,
  })
})

const { demoMember: sameMember, sameNumber: otherAccount } = createToken
interface NextSignIn {
  next: string
  signInNext: () => string
  lostResponses?: number
  hasExpired?: boolean
  hasRestarted?: boolean
  memberOfOtherWindow?: number
  keeps: ('searches' | 'records')[]
}
it.each<NextSignIn>([
  { next: 'the same member', signInNext: sameMember, keeps: ['searches', 'records'] },
  {
    next: 'the same member, though a response is lost',
    signInNext: sameMember,
    lostResponses: 1,
    keeps: ['searches', 'records'],
  },
  {
    next: 'a member whom the server never identifies: payments stay, so that nothing is paid twice',
    signInNext: sameMember,
    lostResponses: 9,
    keeps: ['records'],
  },
  {
    next: 'the same member after the session has expired',
    signInNext: sameMember,
    hasExpired: true,
    keeps: ['records'],
  },
  {
    next: 'the same member after the session has expired and the app has restarted',
    signInNext: sameMember,
    hasExpired: true,
    hasRestarted: true,
    keeps: ['records'],
  },
  {
    next: 'the same member after another one in another window',
    signInNext: sameMember,
    hasExpired: true,
    memberOfOtherWindow: otherMember.id,
    keeps: [],
  },
  { next: 'another account of the same number', signInNext: otherAccount, keeps: [] },
  {
    next: 'another account of the same number, which the server identifies late',
    signInNext: otherAccount,
    lostResponses: 2,
    keeps: [],
  },
  {
    next: 'another account of the same number after the session has expired',
    signInNext: otherAccount,
    hasExpired: true,
    keeps: [],
  },
  {
    next: 'another account of the same number after the session has expired and the app has restarted',
    signInNext: otherAccount,
    hasExpired: true,
    hasRestarted: true,
    keeps: [],
  },
])(
  'keeps only the data that belong to the next member who signs in, and never the older payment account: $next',
  async ({
    signInNext,
    lostResponses = 0,
    hasExpired,
    hasRestarted,
    memberOfOtherWindow,
    keeps,
  }) => {
    let member = useMemberStore()
    const firstToken = createToken.demoMember()
    await member.setToken(firstToken)
    storeLegacyPayAccount({ access_token: 'first', login_name: 'first' })
    setStorage('goodsSearchHistory', ['笔记本'])
    const recordKeys = [
      'unansweredSends',
      'openPayments',
      'merchantPayments',
      'storyboard_video',
    ] as const
    for (const key of recordKeys) setStorage(key, {})

    if (memberOfOtherWindow) {
      setStorage('wapToken', 'token of the other window')
      setStorage('wap_member_id', memberOfOtherWindow)
    }
    if (hasExpired) member.handleRejectedToken(firstToken)
    if (hasRestarted) {
      setActivePinia(createPinia())
      member = useMemberStore()
    }
    vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
      if (lostResponses === 0) return sandbox.request(url, init)
      lostResponses--
      return Promise.reject(new TypeError('lost'))
    })
    const { mobile } = demoMember
    await completeSignIn({ token: signInNext(), mobile }, { mobile })
    await member.getMemberInfo()

    expect(getStorage('goodsSearchHistory')).toEqual(keeps.includes('searches') ? ['笔记本'] : '')
    const storedRecords = recordKeys.filter(key => getStorage(key))
    expect(storedRecords).toEqual(keeps.includes('records') ? recordKeys : [])
    expect(member.access_token).toBe('')
    expect(getStorage('access_token')).toBe('')
    expect(getStorage('login_name')).toBe('')
  },
)

it('ignores a member record that was requested for an earlier sign-in', async () => {
  const member = useMemberStore()
  const earlierToken = createToken.demoMember()
  let releaseEarlierRecord = () => {}
  const isReleased = new Promise<void>(resolve => {
    releaseEarlierRecord = resolve
  })
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const response = await sandbox.request(url, init)
    const { token } = init.headers as Record<string, string>
    if (token === earlierToken) await isReleased
    return response
  })
  const earlierSignIn = member.setToken(earlierToken)
  await member.setToken(createToken.otherMember())
  releaseEarlierRecord()
  await earlierSignIn
  expect(member.info?.member_id).toBe(otherMember.id)
})

/** Opens a page with a token in its query. Returns whether the token is in use. */
function openLink(token: string, options: { signIn?: boolean } = {}) {
  pageStack.value = [{ url: '/', query: { token }, meta: {} } as unknown as Page]
  return adoptPageToken(pageStack.value[0].query, options)
}
const confirmAccount = () => vi.waitFor(() => messageState.modal!.answer('confirm'))

it('uses the token of a link for partner services or as a full sign-in, and ignores an invalid one', async () => {
  const member = useMemberStore()
  expect(await openLink('invalid', { signIn: true })).toBe(false)
  expect(member).toMatchObject({ token: '', partnerToken: '' })

  const partnerToken = createToken.demoMember()
  const adopted = openLink(partnerToken)
  await confirmAccount()
  expect(await adopted).toBe(true)
  expect(member).toMatchObject({ token: '', partnerToken })
  expect(getStorage('saas_token')).toBe(partnerToken)

  // The link of the next day arrives when the token of the first one has expired.
  expireOnServer(partnerToken)
  const nextToken = createToken.demoMember()
  const signedIn = openLink(nextToken, { signIn: true })
  await confirmAccount()
  expect(await signedIn).toBe(true)
  expect(member).toMatchObject({ token: nextToken, partnerToken: nextToken })
  expect(getStorage('wapToken')).toBe(nextToken)
  expect(getStorage('saas_token')).toBe(nextToken)
  expect(messageState.toast).toBeNull()
})

it('ends the session whose token the server rejects, but not a later session', async () => {
  const member = useMemberStore()
  const token = createToken.demoMember()
  await member.setToken(token)
  member.handleRejectedToken('token of an earlier session')
  expect(member.token).toBe(token)

  expireOnServer(token)
  await getPersonalInfo().catch(() => {})
  expect(member).toMatchObject({ token: '', partnerToken: '' })
  expect(getStorage('wapToken')).toBe('')
  expect(messageState.toast?.title).toBe('登录已过期，请重新登录')
})

it('keeps the session that another tab has started, and removes the data of the previous member from this tab', async () => {
  const member = useMemberStore()
  const token = createToken.demoMember()
  await member.setToken(token)
  setStorage('addressInfo1', 'address of this tab')
  localStorage['app:wapToken'] = JSON.stringify('token of the other tab')
  member.handleRejectedToken(token)
  expect(member.token).toBe('')
  expect(getStorage('addressInfo1')).toBe('')
  expect(getStorage('wapToken')).toBe('token of the other tab')
  expect(getStorage('mobile')).toBe(demoMember.mobile)
})

it("returns the mobile number and planet ID of this tab's member, even if those of another member are stored", async () => {
  const member = useMemberStore()
  await member.setToken(createToken.demoMember())
  setStorage('wap_member_id', otherMember.id)
  setStorage('wap_member_mobile', otherMember.mobile)
  setStorage('mobile', otherMember.mobile)
  setStorage('auth_planet_id', otherMember.planetId)
  useAuthStore().$reset()
  expect(ownMobile()).toBe(demoMember.mobile)
  expect(ownPlanetId()).toBe(demoMember.planetId)
  expect(useAuthStore().planet_id).toBe(demoMember.planetId)

  // Without the member's record, they are unknown.
  member.info = null
  useAuthStore().$reset()
  expect(ownMobile()).toBe('')
  expect(ownPlanetId()).toBe('')
})

it("keeps this tab's account at the older payment service, even if another tab signs in another member", async () => {
  const member = useMemberStore()
  await member.setToken(createToken.demoMember())
  storeLegacyPayAccount({ access_token: 'own', login_name: 'own' })
  for (const key of ['wapToken', 'access_token', 'login_name'] as const)
    setStorage(key, 'of the other tab')

  const request = vi.fn(async (_url: string, _init: RequestInit) => Response.json({ status: 0 }))
  vi.stubGlobal('fetch', request)
  await legacyPayClient.get('x')
  expect(request.mock.calls[0][1].headers).toMatchObject({ 'access-token': 'own' })

  // A new account of this tab does not replace the stored one of the other tab either.
  storeLegacyPayAccount({ access_token: 'new' })
  expect(member.access_token).toBe('new')
  expect(getStorage('access_token')).toBe('of the other tab')
})

it('applies the site settings, and stores a selected place for the period that they define', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 1, 10, 34, 56) })
  setStorage('isBindMobile', true)
  const system = useSystemStore()
  const onApplied = vi.fn()
  await system.getInitFn(onApplied)
  expect(onApplied).toHaveBeenCalledOnce()
  expect(system.initStatus).toBe('finish')
  expect(system.siteAddons).toContain('shop')
  expect(getStorage('isBindMobile')).toBe('')

  expect(system.mapConfig.valid_time).toBe(30)
  const expiry = new Date(2026, 0, 1, 10, 34 + 30)
  system.setAddressInfo({ latitude: 1 })
  expect(getStorage('location_address')).toEqual({
    latitude: 1,
    valid_time: expiry.getTime() / 1000,
  })
  vi.useRealTimers()
})
