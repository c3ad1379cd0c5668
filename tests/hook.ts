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

/** Puts another page on top. */
export const leavePage = () => (pageStack.value = [...pageStack.value, makePage()])

/** Runs a hook as a screen does: on the page on top, which may draw what the hook gives. */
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

/** Lets everything happen that follows from what has just been done. */
export const settle = () => new Promise(resolve => setTimeout(resolve))

/** Requests whose answers the test gives, in any order. */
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
