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

/** The page that this component stands on: its route, its query, its title. */
export function usePage(): Page {
  const page = inject(pageKey, undefined) ?? topPage()
  if (!page) throw new Error('no page')
  return page
}

/** A load that waits until its page is ready, and fails where that fails. */
export function whenPageReady<Given extends unknown[], Reply>(
  load: (...given: Given) => Promise<Reply>,
): typeof load {
  const page = usePage()
  async function wait(...given: Given) {
    // A later line of the page, or one of its components, may be the one that adopts the token.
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

// Load comes before show, in whatever order a component asks for them.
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

/** Once, with the page's query, before the first drawing. */
export function onLoad(handler: (query: Query) => unknown) {
  const page = usePage()
  atStart('load', () => handler(page.query))
}

/** Every time the page comes to the front, the first one and the app's return included. */
export function onShow(handler: () => unknown) {
  const page = usePage()
  atStart('show', () => isOnTop(page) && handler())
  listen('show', handler)
}

/** Done once the screen shows what has just been drawn: what can wait until then does not slow it. */
export const painted = () =>
  new Promise<void>(resolve => requestAnimationFrame(() => setTimeout(resolve)))
/** Whether the app's first screen stands with its pictures: what comes earlier would take their place on the way. */
export const hasFirstScreen = ref(false)
export const firstScreen = new Promise<unknown>(resolve =>
  watch(hasFirstScreen, resolve, { once: true }),
)
/** Called as the app is first drawn. A slow picture holds nothing back for long. */
export async function awaitFirstScreen() {
  await painted()
  const pictures = [...document.querySelectorAll('img')]
    .filter(picture => picture.loading !== 'lazy')
    .map(picture => picture.decode())
  await Promise.race([
    Promise.allSettled(pictures).then(painted),
    new Promise(resolve => setTimeout(resolve, 1000)),
  ])
  hasFirstScreen.value = true
}

export const onHide = (handler: () => unknown) => listen('hide', handler)
export const onUnload = (handler: () => unknown) => listen('unload', handler)
/** The mark ends when the promises that the handlers return are done. What a `keep-alive` holds back is not asked. */
export function onPullDownRefresh(handler: () => unknown) {
  let isDrawn = true
  onActivated(() => (isDrawn = true))
  onDeactivated(() => (isDrawn = false))
  listen('pullDownRefresh', () => isDrawn && handler())
}
/** The member has asked again for something that failed on this page. */
export const onRetry = (handler: () => unknown) => listen('retry', handler)
/** What a weak line has lost may come now: there is a line again, or the page shows. */
export function onSecondTry(handler: () => unknown) {
  onRetry(handler)
  onShow(handler)
}
/**
 * What was tapped has been refused or got no answer, or has gone through after its page was left, or a day has ended in China: the
 * page may show what is no longer so.
 */
export const onOutdated = (handler: (isUnanswered?: boolean) => unknown) =>
  listen('outdated', handler)
export const onReachBottom = (handler: () => unknown) => listen('reachBottom', handler)
export const onPageScroll = (handler: (event: { scrollTop: number }) => unknown) =>
  listen('pageScroll', handler)
/** The "×" of a page's bar; it goes back unless a page has something else in mind. */
export const onClosePress = (handler: () => unknown) => listen('closePress', handler)
/** Return true to keep the page open. `leave` is where the page's own arrow leads, if not to the page below. */
export const onBackPress = (handler: (leave?: () => unknown) => boolean | void) =>
  listen('backPress', handler)
