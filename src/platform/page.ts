import {
  getCurrentInstance,
  inject,
  onActivated,
  onBeforeMount,
  onDeactivated,
  onUnmounted,
  ref,
  watch,
  type InjectionKey,
} from 'vue'
import { topPage, type Page, type PageEvent } from './pages'
import type { Query } from './urls'

export const pageKey: InjectionKey<Page> = Symbol('page')

/** Returns the page that this component belongs to, with its route, query and title. */
export function usePage(): Page {
  const page = inject(pageKey, undefined) ?? topPage()
  if (!page) throw new Error('no page')
  return page
}

/**
 * Wraps a load function so that it first waits until the page is ready, for example until the token
 * in its link has been checked. Rejects if that fails.
 */
export function whenPageReady<Given extends unknown[], Reply>(
  load: (...given: Given) => Promise<Reply>,
): typeof load {
  const page = usePage()
  async function wait(...given: Given) {
    // Wait for the rest of the setup: a later line of the page, or one of its components, may set
    // `page.ready` to check the token.
    await Promise.resolve()
    await page.ready?.()
    return load(...given)
  }
  return (...given) => (page.ready || page.query.token ? wait(...given) : load(...given))
}

const isOnTop = (page: Page) => topPage() === page

function listen(event: PageEvent, handler: (argument?: any) => unknown) {
  const page = usePage()
  if (!page.handlers.has(event)) page.handlers.set(event, new Set())
  page.handlers.get(event)!.add(handler)
  onUnmounted(() => page.handlers.get(event)!.delete(handler))
}

// The `onLoad` handlers of a component run before its `onShow` handlers, whatever their order in
// the code.
const starts = new WeakMap<object, { load: (() => void)[]; show: (() => void)[] }>()
function atStart(kind: 'load' | 'show', run: () => void) {
  const instance = getCurrentInstance()!
  if (!starts.has(instance)) {
    const start = { load: [], show: [] } as { load: (() => void)[]; show: (() => void)[] }
    starts.set(instance, start)
    onBeforeMount(() => [...start.load, ...start.show].forEach(step => step()))
  }
  starts.get(instance)![kind].push(run)
}

/** Runs once with the page's query, before the first render. */
export function onLoad(handler: (query: Query) => unknown) {
  const page = usePage()
  atStart('load', () => handler(page.query))
}

/**
 * Runs every time the page is shown: first when it opens, then when the member returns to it or to
 * the app.
 */
export function onShow(handler: () => unknown) {
  const page = usePage()
  atStart('show', () => isOnTop(page) && handler())
  listen('show', handler)
}

/** Resolves after the next paint. Work that can wait until then does not delay it. */
export const nextPaint = () =>
  new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)))
/**
 * Whether the app's first screen is complete with its pictures. Other downloads should wait for
 * this, because they would slow down the pictures.
 */
export const isFirstScreenShown = ref(false)
export const firstScreenShown = new Promise<unknown>(resolve =>
  watch(isFirstScreenShown, resolve, { once: true }),
)
/**
 * Sets `isFirstScreenShown` once the pictures on the screen are loaded, or after one second if some are
 * slow.
 */
export async function trackFirstScreen() {
  await nextPaint()
  const pictures = [...document.querySelectorAll('img')]
    .filter(picture => picture.loading !== 'lazy')
    .map(picture => picture.decode())
  await Promise.race([
    Promise.allSettled(pictures).then(nextPaint),
    new Promise(resolve => setTimeout(resolve, 1000)),
  ])
  isFirstScreenShown.value = true
}

export const onHide = (handler: () => unknown) => listen('hide', handler)
export const onUnload = (handler: () => unknown) => listen('unload', handler)
/**
 * Runs on pull to refresh. The spinner disappears when the returned promises have settled. The
 * handler is skipped while `keep-alive` has deactivated its component.
 */
export function onPullDownRefresh(handler: () => unknown) {
  let isDrawn = true
  onActivated(() => (isDrawn = true))
  onDeactivated(() => (isDrawn = false))
  listen('pullDownRefresh', () => isDrawn && handler())
}
/**
 * Runs when anything that failed on this page should be loaded again: the member has tapped a retry
 * button, or the network is back.
 */
export const onRetry = (handler: () => unknown) => listen('retry', handler)
/**
 * Runs when a failed download may succeed: on a retry, when the network is back, and when the page
 * is shown.
 */
export function onRetryOrShow(handler: () => unknown) {
  onRetry(handler)
  onShow(handler)
}
/**
 * Runs when the page may show stale data: after a request that was refused or got no response,
 * after one that succeeded when its page had been left, and when a new day begins in China.
 */
export const onOutdated = (handler: (hasNoResponse?: boolean) => unknown) =>
  listen('outdated', handler)
export const onReachBottom = (handler: () => unknown) => listen('reachBottom', handler)
export const onPageScroll = (handler: (event: { scrollTop: number }) => unknown) =>
  listen('pageScroll', handler)
/** Runs when the "×" in the page's header is tapped. Without a handler, the "×" goes back. */
export const onClosePress = (handler: () => unknown) => listen('closePress', handler)
/**
 * Runs before the page closes; return true to keep it open. `leave` is only passed if the page's
 * back arrow does not lead to the page below. It opens the page that the arrow leads to.
 */
export const onBackPress = (handler: (leave?: () => unknown) => boolean | void) =>
  listen('backPress', handler)
