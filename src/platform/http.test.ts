import { afterEach, expect, it, vi } from 'vitest'
import { serverClockOffset, send } from './http'

afterEach(() => void vi.useRealTimers())

it.each([
  ['new request', undefined, 1],
  ['early request, still pending', () => new Promise<string>(() => {}), 0],
  ['early request that failed', () => new Promise<string>((_, fail) => setTimeout(fail, 2000)), 1],
])(
  'rejects after the timeout, even if the phone cannot abort requests: %s',
  async (_, early, times) => {
    vi.useFakeTimers()
    if (early) window.earlyReplies = { '/x?': early() }
    // Web views of older phones lack both methods.
    Object.assign(AbortSignal, { timeout: undefined, any: undefined })
    const request = vi.fn<typeof fetch>(() => new Promise(() => {}))
    vi.stubGlobal('fetch', request)
    const onEnd = vi.fn()
    send('/x', { method: 'GET', timeout: 3000 }).catch(onEnd)
    await vi.advanceTimersByTimeAsync(2999)
    expect(onEnd).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(onEnd).toHaveBeenCalledWith({ errMsg: 'request:fail timeout' })
    expect(request.mock.calls.map(([, call]) => call!.signal!.aborted)).toEqual(
      Array(times).fill(true),
    )
  },
)

it.each([
  ['a GET that was lost while the app was away', { method: 'GET' }, true, false, 2],
  ['one that was lost otherwise', { method: 'GET' }, false, false, 1],
  ['one that was lost before the app was there', { method: 'GET' }, false, true, 1],
  ['a POST', { method: 'POST' }, true, false, 1],
  ['a POST that only reads', { method: 'POST', isRead: true }, true, false, 2],
] as const)(
  'repeats only reads that were lost while the app was in the background: %s',
  async (_, call, isAway, isEarly, times) => {
    if (isEarly) window.earlyReplies = { '/x?': Promise.reject() }
    const request = vi.fn<typeof fetch>(async () => {
      if (isAway) document.dispatchEvent(new Event('visibilitychange'))
      throw new TypeError('lost')
    })
    vi.stubGlobal('fetch', request)
    await send('/x', call).catch(() => {})
    expect(request).toHaveBeenCalledTimes(times)
  },
)

it.each([
  ['JSON', '{"code":0}', { code: 0 }],
  ['text', '<h1>Bad Gateway</h1>', '<h1>Bad Gateway</h1>'],
])('returns the body as %s, whatever the status', async (_, body, result) => {
  vi.stubGlobal('fetch', async () => new Response(body, { status: 502 }))
  expect(await send('/x', { method: 'GET' })).toEqual(result)
})

it("derives the offset of the server's clock from responses, ignoring differences that latency explains", async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-05T08:00Z') })
  const learnt = []
  for (const [written, took] of [
    ['08:00:02', 0],
    ['08:00:00', 9],
    ['08:10:09', 5],
    ['08:10:16', 1],
    ['08:00:16', 0],
  ] as const) {
    vi.stubGlobal('fetch', async () => {
      vi.setSystemTime(Date.now() + took * 1000)
      return new Response('1', { headers: { Date: `Thu, 05 Mar 2026 ${written} GMT` } })
    })
    await send('/x', { method: 'GET' })
    learnt.push(serverClockOffset.value / 1000)
  }
  expect(learnt).toEqual([0, 0, 595, 601, 1])
})

const megabyte = 1024 * 1024
it.each<[string, { size: number; isAdmitted?: boolean; isOffline?: boolean }, unknown]>([
  [
    'through the web view if the server allows its origin',
    { size: 30 * megabyte, isAdmitted: true },
    'own',
  ],
  ['as text through the shell if the server does not', { size: megabyte }, 'shell'],
  [
    'not at all if it is too large to be sent as text',
    { size: 30 * megabyte },
    { code: 0, msg: '文件不能超过20M，请压缩后重试' },
  ],
  [
    'not at all while offline',
    { size: 30 * megabyte, isOffline: true },
    { errMsg: 'request:fail' },
  ],
])(
  'uploads a file from a phone %s',
  async (_, { size, isAdmitted = false, isOffline = false }, outcome) => {
    vi.resetModules()
    vi.doMock('./system', () => ({ isPhone: true }))
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(!isOffline)
    vi.stubGlobal('CapacitorWebFetch', async () =>
      isAdmitted ? new Response() : Promise.reject(new TypeError()),
    )
    vi.stubGlobal('fetch', async () => new Response('"shell"'))
    class OwnRequest {
      upload = {}
      responseText = '"own"'
      onload = () => {}
      open() {}
      send() {
        this.onload()
      }
    }
    vi.stubGlobal('CapacitorWebXMLHttpRequest', { fullObject: OwnRequest })
    const form = new FormData()
    form.append('file', new File([new Uint8Array(size)], 'a.mp4'))
    const { send: sendAnew } = await import('./http')
    expect(
      await sendAnew('/file/video', { method: 'POST', form }).catch(failure => failure),
    ).toEqual(outcome)
  },
)

const form = new FormData()
it.each([
  [{ method: 'GET', data: { a: 1 } }, '/x?y=1&a=1', undefined, undefined],
  [{ method: 'DELETE', data: { ids: [7] } }, '/x?y=1&ids[0]=7', undefined, undefined],
  [{ method: 'PUT', data: { a: 1 } }, '/x?y=1', '{"a":1}', 'application/json'],
  // The browser sets the content type itself, because it includes the boundary between the parts.
  [{ method: 'POST', form }, '/x?y=1', form, undefined],
] as const)(
  'sends the data of %o in the query or in the body, depending on the method',
  async (request, url, body, type) => {
    const sent = vi.fn<typeof fetch>(async () => new Response('1'))
    vi.stubGlobal('fetch', sent)
    await send('/x?y=1', { ...request, header: { token: 'T' } })
    const [address, { body: sentBody, headers, cache } = {}] = sent.mock.lastCall!
    expect([address, sentBody, headers]).toEqual([
      url,
      body,
      { token: 'T', ...(type && { 'Content-Type': type }) },
    ])
    // Uploads need no `no-store`: browsers do not cache the response to a form.
    expect(cache).toBe(body === form ? undefined : 'no-store')
  },
)
