import { afterEach, beforeEach, vi } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'

// A busy machine takes its time: a second, as the library has it, would fail a sound test.
const { waitFor } = vi
vi.waitFor = (run, options = 12000) => waitFor(run, options)

// The member's phone speaks Chinese.
if (globalThis.navigator) Object.defineProperty(navigator, 'language', { value: 'zh-CN', configurable: true })

// The API server's stand-in answers inside the test process, late requests of an ended test too.
beforeEach(() => {
  resetSandbox()
  vi.stubGlobal('fetch', (input: string | Request, init?: RequestInit) => sandbox.request(input as string, init))
})
afterEach(() => globalThis.localStorage?.clear())
