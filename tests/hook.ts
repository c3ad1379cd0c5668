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

/** Opens another page on top, as if the member had left the current one. */
export function leavePage() {
  pageStack.value = [...pageStack.value, makePage()]
}

/** Runs a hook inside a component on the top page. `render` may show what the hook returns. */
export function runOnPage<Result extends object>(
  hook: () => Result,
  render?: (result: Result) => VNode,
): Result & { close(): void } {
  const page = makePage()
  pageStack.value = [page]
  let result!: Result
  const app = createApp({
    setup() {
      result = hook()
      return () => render?.(result)
    },
  })
  document.body.innerHTML = '<div id="app"></div>'
  app.use(createPinia()).provide(pageKey, page).mount('#app')
  const close = () => app.unmount()
  onTestFinished(close)
  return Object.assign(result, { close })
}

/** Waits until pending promises and the updates that follow from them are done. */
export const flushPromises = () => new Promise(resolve => setTimeout(resolve))

/**
 * Creates a request function whose calls stay pending until the test resolves or rejects them, in
 * any order.
 */
export function createManualRequest<Reply = any>() {
  const calls: {
    parameters: any[]
    resolve(reply: Reply): Promise<unknown>
    reject(failure?: unknown): Promise<unknown>
  }[] = []
  const request = (...parameters: any[]) =>
    new Promise<Reply>((resolveCall, rejectCall) => {
      calls.push({
        parameters,
        resolve(reply) {
          resolveCall(reply)
          return flushPromises()
        },
        reject(failure) {
          rejectCall(failure)
          return flushPromises()
        },
      })
    })
  return { calls, request }
}
