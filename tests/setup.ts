import { afterEach, beforeEach, vi } from 'vitest'
import sandbox, { resetSandbox } from '../sandbox'

// The API server's stand-in answers inside the test process, late requests of an ended test too.
beforeEach(() => {
  resetSandbox()
  vi.stubGlobal('fetch', (input: string | Request, init?: RequestInit) => sandbox.request(input as string, init))
})
afterEach(() => globalThis.localStorage?.clear())
