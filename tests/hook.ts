import { createPinia } from 'pinia'
import { onTestFinished } from 'vitest'
import { createApp, type VNode } from 'vue'
import { pageKey } from '@/platform/page'
import { pageStack, type Page } from '@/platform/pages'

const makePage = () =>
  ({
    route: 'sample',
    url: '/sample',
    query: {},
    meta: { navigationBar: {} },
    handlers: new Map(),
  }) as unknown as Page

/** Opens another page on top of the current one, so that the hook's page is no longer active. */
export function leavePage() {
  pageStack.value = [...pageStack.value, makePage()]
}

/** Runs a hook in a component on a new page. Returns its result, which `render` can display. */
export function runOnPage<Result extends object>(
  hook: () => Result,
  render?: (result: Result) => VNode,
): Result & { close(): void } {
  const page = makePage()
  pageStack.value = [page]
  document.body.innerHTML = '<div id="app"></div>'

  let result!: Result
  const app = createApp({
    setup() {
      result = hook()
      return () => render?.(result)
    },
  })
  app.use(createPinia()).provide(pageKey, page).mount('#app')
  const close = () => app.unmount()
  onTestFinished(close)
  return Object.assign(result, { close })
}

/** Waits until the callbacks of settled promises have run, and the page is updated. */
export const flushPromises = () => new Promise(resolve => setTimeout(resolve))

/**
 * A call of a request function from `createManualRequest`. `resolve` and `reject` return when the
 * code under test has handled the outcome.
 */
interface ManualCall<Reply> {
  parameters: any[]
  resolve(reply: Reply): Promise<unknown>
  reject(failure?: unknown): Promise<unknown>
}
/**
 * Creates a request function, and the list of its calls. Each call stays pending until the test
 * resolves or rejects it, in any order.
 */
export function createManualRequest<Reply = any>() {
  const calls: ManualCall<Reply>[] = []
  const request = (...parameters: any[]) =>
    new Promise<Reply>((resolveRequest, rejectRequest) => {
      function resolve(reply: Reply) {
        resolveRequest(reply)
        return flushPromises()
      }
      function reject(failure?: unknown) {
        rejectRequest(failure)
        return flushPromises()
      }
      calls.push({ parameters, resolve, reject })
    })
  return { calls, request }
}
