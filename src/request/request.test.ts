import { beforeEach, expect, it, vi } from 'vitest'
import { toQuery } from '@/platform/http'
import { messageState } from '@/platform/messages'
import { setStorage } from '@/platform/storage'
import { cacheGet, cacheKey, cacheSet, pruneLocalCache } from './cache'
import { connectSession, hasNoResponse, requestClient } from './client'
import { cpsGet, legacyPayClient, partnerClient } from './partner'

const calls: { url: string; init: RequestInit }[] = []
function answer(body: string | (() => never), status = 500) {
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    calls.push({ url, init })
    return new Response(typeof body === 'string' ? body : body(), { status })
  })
}
const onEnd = vi.fn()

beforeEach(() => {
  calls.length = 0
  messageState.toast = null
  onEnd.mockClear()
  connectSession({
    token: () => 'T1',
    partnerToken: () => 'P1',
    legacyPayToken: () => 'A1',
    onTokenRejected: onEnd,
    onSiteUnavailable: () => {},
  })
})

it.each([
  ['success', '{"code":1,"msg":"好"}', {}, true, undefined],
  ['success with its message', '{"code":"1","msg":"好"}', { showSuccessMessage: true }, true, '好'],
  ['refusal', '{"code":400,"msg":"不行"}', {}, false, '不行'],
  ['refusal without a message', '{"code":0,"msg":""}', {}, false, '请求失败'],
  [
    'refusal with a message of the call',
    '{"code":0}',
    { refusalMessage: '删除失败' },
    false,
    '删除失败',
  ],
  [
    'refusal without a toast',
    '{"code":0,"msg":"不行"}',
    { showErrorMessage: false },
    false,
    undefined,
  ],
  ['success by code 0', '{"code":"0","msg":"好"}', { successCode: 0 as const }, true, undefined],
  ['refusal by code 1', '{"code":1,"msg":"不行"}', { successCode: 0 as const }, false, '不行'],
  [
    'null as the code, which does not count as 0',
    '{"code":null,"msg":"不行"}',
    { successCode: 0 as const },
    false,
    '不行',
  ],
  ['no JSON', '<html>', {}, false, '接口请求错误'],
  [
    'no response',
    () => {
      throw new TypeError('offline')
    },
    {},
    false,
    '请求失败',
  ],
  [
    'no response to a silent request',
    () => {
      throw new TypeError('offline')
    },
    { silent: true },
    false,
    undefined,
  ],
])(
  'resolves or rejects, and shows the matching toast: %s',
  async (_, body, options, succeeds, toast) => {
    answer(body)
    const done = await requestClient.get('x', {}, options).then(
      () => true,
      () => false,
    )
    expect(done).toBe(succeeds)
    expect(messageState.toast?.title).toEqual(toast && expect.stringContaining(toast))
    expect(onEnd).not.toHaveBeenCalled()
  },
)

it.each([
  ['an empty body', '', true],
  ["a gateway's page", '<h1>502 Bad Gateway</h1>', true],
  ["a gateway's JSON", '{"status":504,"message":"Gateway Timeout"}', true],
  ["a gateway's JSON in the format of the server", '{"code":504,"msg":"服务繁忙"}', true],
  [
    'a success according to the body, but not to the HTTP status',
    '{"code":1,"msg":"服务繁忙"}',
    true,
    504,
  ],
  ['a refusal', '{"code":0,"msg":"不行"}', false],
  ['a refusal with the code of a crash', '{"code":500,"msg":"不行"}', false],
])(
  'knows whether the outcome is unconfirmed after %s',
  async (_, body, isOpen, status?: number) => {
    answer(body, status)
    for (const success of [undefined, 0])
      expect(
        await requestClient.post('x', {}, { successStatus: success }).catch(hasNoResponse),
      ).toBe(isOpen)
  },
)

it.each([
  ['no response', (url: string) => Promise.reject(new TypeError(`Failed to fetch ${url}`))],
  [
    "a gateway's page that contains the URL",
    async (url: string) => new Response(`<p>${url} not found</p>`),
  ],
])('shows the server but not the query after %s', async (_, fetch) => {
  vi.stubGlobal('fetch', fetch)
  await requestClient.get('login', { password: 'secret' }).catch(() => {})
  expect(messageState.toast?.title).toContain('/api')
  expect(messageState.toast?.title).not.toContain('secret')
})

it('treats a timeout as no response', async () => {
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  expect(await requestClient.post('x', {}, { timeout: 1 }).catch(hasNoResponse)).toBe(true)
  expect(messageState.toast?.title).toBe('请求超时，请稍后重试')
})

it.each([
  [200, 0, []],
  [200, 1002, []],
  [200, 500, undefined],
  [500, 0, undefined],
  [429, 429, undefined],
])(
  'resolves with `fallback` after a refusal, but not after a server crash: status %i, code %i',
  async (status, code, data) => {
    vi.stubGlobal('fetch', async () => Response.json({ code }, { status }))
    const reply = await requestClient.get('x', {}, { fallback: [] }).catch(() => undefined)
    expect(reply?.data).toEqual(data)
  },
)

it('reports the rejected token of an ended session, unless the request was sent with an explicit token', async () => {
  answer('{"code":401}')
  await requestClient.put('auth/logout', {}, { token: 'T0' }).catch(() => {})
  expect(calls[0].init.headers).toMatchObject({ token: 'T0', 'site-id': '100000', channel: 'app' })
  expect(onEnd).not.toHaveBeenCalledWith('T0')
  await requestClient.get('x').catch(() => {})
  expect(onEnd).toHaveBeenCalledWith('T1')
})

it('sends the partner token, and returns the reply whatever its code', async () => {
  answer('{"code":0,"msg":"余额不足"}')
  expect(await cpsGet('/pay', { a: 1 }, { header: { channel: 'supply' } })).toMatchObject({
    code: 0,
  })
  expect(calls[0].url).toMatch(/\/api\/pay\?a=1$/)
  expect(calls[0].init.headers).toMatchObject({
    Authorization: 'P1',
    Token: 'P1',
    'access-token': 'P1',
    channel: 'supply',
  })
})

it('recognises success and refusal of older services, which reply with a status', async () => {
  answer('{"status":0,"message":"好","data":1}')
  expect(await partnerClient.get('x', {}, { successStatus: 0 })).toMatchObject({
    code: 1,
    msg: '好',
    data: 1,
  })
  answer('{"status":1,"message":"不行"}')
  await expect(partnerClient.get('x', {}, { successStatus: 0 })).rejects.toMatchObject({
    status: 1,
  })
  expect(messageState.toast?.title).toBe('不行')
  answer(() => {
    throw new TypeError('offline')
  })
  await legacyPayClient.get('x').catch(() => {})
  expect(messageState.toast?.title).toBe('请求失败,请重试')
})

it('converts flags and quantities to numbers, and no other text', async () => {
  answer(
    '{"code":1,"data":[{"is_used":"0","stock":"12","limit_count":"-1","order_no":"007","is_name":"x"}]}',
  )
  expect((await requestClient.get('x')).data).toEqual([
    { is_used: 0, stock: 12, limit_count: -1, order_no: '007', is_name: 'x' },
  ])
})

it('converts an unset time to an empty text, but not a birthday', async () => {
  answer(
    '{"code":1,"data":["0000-00-00 00:00:00","0000-00-00","1970-01-01 08:00:00","1970-01-01","1970-01-01 08:00:01"]}',
  )
  expect((await requestClient.get('x')).data).toEqual([
    '',
    '',
    '',
    '1970-01-01',
    '1970-01-01 08:00:01',
  ])
})

it.each([
  [{ num: '12' }, 12],
  [{ num: '20000', sku_id: 1 }, 20000],
  [{ num: '00458812' }, '00458812'],
  [{ num: '458812' }, '458812'],
  [{ num: '510104199001011237' }, '510104199001011237'],
])('distinguishes a quantity from a code in %o', async (data, num) => {
  answer(JSON.stringify({ code: 1, data }))
  expect((await requestClient.get('x')).data.num).toBe(num)
})

it('encodes arrays and objects in a query with brackets', () => {
  expect(toQuery({ data: { page: 1 }, sku_ids: [{ num: 2 }], q: '茶&', none: undefined })).toBe(
    'data[page]=1&sku_ids[0][num]=2&q=%E8%8C%B6%26',
  )
})

it('keeps a cached value until it expires, and prunes those that expire soonest', () => {
  vi.useFakeTimers()
  cacheSet('a', { x: 1 }, 1000)
  cacheSet('b', 2, 5000)
  cacheSet('forever', 3, 0)
  setStorage('wapToken', 'T')
  vi.advanceTimersByTime(1000)
  expect(cacheGet('a')).toEqual({ x: 1 })
  vi.advanceTimersByTime(1)
  expect(cacheGet('a')).toBeNull()
  localStorage.setItem(cacheKey('broken'), '{')
  pruneLocalCache({ maxEntries: 1 })
  expect(Object.keys(localStorage).sort()).toEqual(['app:wapToken', cacheKey('b')])
  vi.useRealTimers()
})
