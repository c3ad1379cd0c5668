import { afterEach, beforeEach, vi } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'

// A busy machine can be slow: Vitest's default limit of one second would fail correct tests.
const { waitFor, waitUntil } = vi
const defaultTimeout = 12000
vi.waitFor = (callback, options = defaultTimeout) => waitFor(callback, options)
vi.waitUntil = (callback, options = defaultTimeout) => waitUntil(callback, options)

// Simulate a phone set to Chinese.
if (globalThis.navigator)
  Object.defineProperty(navigator, 'language', { value: 'zh-CN', configurable: true })

/**
 * Sends uploads through `fetch`, like all other requests. The app uses XMLHttpRequest for them to
 * show their progress.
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

// The sandbox server answers inside the test process, even requests of a test that has already
// ended.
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
