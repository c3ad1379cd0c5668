import { afterEach, beforeEach, vi } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'

// On a busy machine, correct tests would exceed Vitest's default timeout of one second.
const { waitFor, waitUntil } = vi
const defaultTimeout = 12000
vi.waitFor = (callback, options = defaultTimeout) => waitFor(callback, options)
vi.waitUntil = (callback, options = defaultTimeout) => waitUntil(callback, options)

// Simulate a phone set to Chinese.
if (globalThis.navigator)
  Object.defineProperty(navigator, 'language', { value: 'zh-CN', configurable: true })

/**
 * Replaces XMLHttpRequest, which the app uses for uploads because it reports their progress. Sends
 * the uploads through `fetch` instead, so that they reach the sandbox like all other requests.
 */
class UploadRequest {
  upload: { onprogress?(event: object): void } = {}
  status = 0
  responseText = ''
  onload = () => {}
  onerror = () => {}
  onabort = () => {}
  private url = ''
  private headers: Record<string, string> = {}
  open(_method: string, url: string) {
    this.url = url
  }
  setRequestHeader(name: string, value: string) {
    this.headers[name] = value
  }
  abort() {
    this.onabort()
  }
  async send(body: FormData) {
    this.upload.onprogress?.({ loaded: 1, total: 2 })
    try {
      const response = await fetch(this.url, { method: 'POST', headers: this.headers, body })
      this.status = response.status
      this.responseText = await response.text()
      this.onload()
    } catch {
      this.onerror()
    }
  }
}

// Send all requests to the sandbox, which runs in the test process. `fetch` is not restored after a
// test, because the app may still send requests then.
beforeEach(() => {
  resetSandbox()
  vi.stubGlobal('XMLHttpRequest', UploadRequest)
  vi.stubGlobal('fetch', (input: string | Request, init?: RequestInit) =>
    sandbox.request(input as string, init),
  )
})
afterEach(() => {
  globalThis.localStorage?.clear()
  globalThis.sessionStorage?.clear()
})
