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
export const leavePage = () => (pageStack.value = [...pageStack.value, makePage()])

/** Runs a hook inside a component on the top page. `draw` may render what the hook returns. */
export function onScreen<Result extends object>(
  hook: () => Result,
  draw?: (result: Result) => VNode,
): Result & { close(): void } {
  const page = makePage()
  pageStack.value = [page]
  let result!: Result
  const app = createApp({
    setup() {
      result = hook()
      return () => draw?.(result)
    },
  })
  document.body.innerHTML = '<div id="app"></div>'
  app.use(createPinia()).provide(pageKey, page).mount('#app')
  const close = () => app.unmount()
  onTestFinished(close)
  return Object.assign(result, { close })
}

/** Waits until pending promises and the updates that follow from them are done. */
export const settle = () => new Promise(resolve => setTimeout(resolve))

/** A request function whose calls the test answers or rejects by hand, in any order. */
export function answeredByHand<Reply = any>() {
  const asked: {
    with: any[]
    answer(reply: Reply): Promise<unknown>
    refuse(failure?: unknown): Promise<unknown>
  }[] = []
  const ask = (...given: any[]) =>
    new Promise<Reply>((resolve, reject) =>
      asked.push({
        with: given,
        answer: reply => (resolve(reply), settle()),
        refuse: failure => (reject(failure), settle()),
      }),
    )
  return { asked, ask }
}
