import { afterEach, beforeEach, vi } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'

// A busy machine takes its time: a second, as the library has it, would fail a sound test.
const { waitFor, waitUntil } = vi
vi.waitFor = (run, options = 12000) => waitFor(run, options)
vi.waitUntil = (run, options = 12000) => waitUntil(run, options)

// The member's phone speaks Chinese.
if (globalThis.navigator)
  Object.defineProperty(navigator, 'language', { value: 'zh-CN', configurable: true })
/** Uploads take the older kind of request, for their progress; here they go the way of all others. */
class UploadRequest {
  upload: { onprogress?(event: object): void } = {}
  responseText = ''
  onload = () => {}
  onerror = () => {}
  private url = ''
  private headers: Record<string, string> = {}
  open = (_: string, url: string) => (this.url = url)
  setRequestHeader = (name: string, value: string) => (this.headers[name] = value)
  abort() {}
  async send(body: FormData) {
    this.upload.onprogress?.({ loaded: 1, total: 2 })
    try {
      this.responseText = await (
        await fetch(this.url, { method: 'POST', headers: this.headers, body })
      ).text()
      this.onload()
    } catch {
      this.onerror()
    }
  }
}

// The API server's stand-in answers inside the test process, late requests of an ended test too.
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
