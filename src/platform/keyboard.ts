import { nextTick, watch } from 'vue'
import { sliding, topPage, type Page } from './pages'

/** What lies over a page, or over all of them: the one in front last. */
let layers: HTMLElement[] = []
const heightOf = (layer: HTMLElement) => Number(getComputedStyle(layer).zIndex) || 0
let covered: Element[] = []
/** `inert` would do alone, but on a long page it takes a slow phone a quarter of a second: only a keyboard needs it. */
let hasKeys = false
/** Rows may come while a sheet is open. */
const rows = new MutationObserver(cover)

/** A sheet stands inside its page: it covers all that lies beside the way from there up to the page. */
function cover() {
  rows.disconnect()
  for (const part of covered)
    for (const mark of ['aria-hidden', 'inert']) part.removeAttribute(mark)
  const found = new Set<Element>()
  // A page that comes back opens its sheets in another order than the member did.
  for (const layer of layers.sort((one, other) => heightOf(one) - heightOf(other))) {
    const ground = layer.previousElementSibling
    // A popup without a ground covers nothing; a question is its own.
    const otherwise = layer.matches('.van-popup') ? Infinity : 0
    const start = ground?.matches('.van-overlay') ? ground.getBoundingClientRect().top : otherwise
    const isFree = (part: Element) => start > 0 && part.getBoundingClientRect().bottom < start + 1
    for (let part = layer; part.parentElement && !part.dataset.page; part = part.parentElement) {
      found.delete(part)
      rows.observe(part.parentElement, { childList: true })
      for (const other of part.parentElement.children) {
        if (
          other !== part &&
          other.matches('[data-page], [data-page] :not(.van-overlay, [aria-hidden])') &&
          !isFree(other)
        )
          found.add(other)
      }
    }
  }
  covered = [...found]
  for (const part of covered) {
    part.setAttribute('aria-hidden', 'true')
    part.toggleAttribute('inert', hasKeys)
  }
}

function holdKeys() {
  if (hasKeys) return
  hasKeys = true
  cover()
}
// After typing, a browser would frame what a sheet gives the focus back to.
const { classList } = document.documentElement
classList.add('by-touch')
addEventListener(
  'keydown',
  ({ key }) => key === 'Tab' && (classList.remove('by-touch'), holdKeys()),
  true,
)
// The arrows above a phone's keyboard lead from field to field, also to covered ones. A sheet that opens may be quicker than `cover`.
addEventListener('focusin', () =>
  setTimeout(() => covered.some(part => part.contains(document.activeElement)) && holdKeys()),
)

/** What has the focus: not the page as a whole, nor what lies on one that has just been left. */
function focused() {
  const now = document.activeElement as HTMLElement | null
  const view = now?.closest('[data-page]')
  if (
    now &&
    now !== document.body &&
    now !== view &&
    (!view || view === topPage()?.scroller?.parentElement)
  )
    return now
}

/** The sheet that it stands in may have closed first, or together with the one in front. */
function isThere(part: HTMLElement) {
  const sheet = part.closest<HTMLElement>('[role=dialog], [role=menu]')
  return part.isConnected && (!sheet || layers.includes(sheet))
}

/**
 * Keeps a keyboard and a screen reader in what lies in front. It takes the focus, unless a field of its own has it, and gives
 * it back: not to a text field, which would open the phone's keyboard. Where nobody had it, they go on with what lies below.
 */
export function useInFront(isOpen: () => unknown, find: () => HTMLElement | undefined) {
  watch(
    isOpen,
    (now, _, onCleanup) => {
      if (!now) return
      let layer: HTMLElement | undefined
      let isOver = false
      const before = focused()
      nextTick(() => {
        layer = isOver ? undefined : find()
        if (!layer) return
        layers.push(layer)
        cover()
        if (!layer.contains(document.activeElement)) layer.focus({ preventScroll: true })
      })
      onCleanup(() => {
        isOver = true
        if (!layer) return
        layers = layers.filter(other => !layer!.contains(other))
        cover()
        // The button that asked is busy until its question is answered.
        setTimeout(() => {
          const now = document.activeElement ?? document.body
          if (now !== document.body && !layer!.contains(now)) return
          if (before && isThere(before) && (before.matches(':read-write') || giveFocus(before)))
            return
          if (!giveFocus(layers.at(-1))) goOn(standingPage())
        })
      })
    },
    { immediate: true },
  )
}

// ---- from page to page ----

/** What was pressed on each page. An iPhone gives a button that is tapped no focus. */
const pressedOn = new WeakMap<Page, HTMLElement>()
let pressedLast: HTMLElement | null = null
function remember({ target }: Event) {
  pressedLast = (target as Element).closest('a, button, [tabindex="0"]')
  const page = topPage()
  // A sheet that is still open on the return takes the focus by itself; otherwise what opened it counts.
  if (page && pressedLast?.closest('[data-page], [role=dialog]')?.matches('[data-page]'))
    pressedOn.set(page, pressedLast)
}
document.body.addEventListener('click', remember, true)

function giveFocus(target?: HTMLElement | null) {
  if (!target) return false
  // A heading can have the focus, but neither a tap nor the Tab key gives it any.
  if (target.tabIndex < 0 && !target.hasAttribute('tabindex')) {
    target.tabIndex = -1
    target.addEventListener('blur', () => target.removeAttribute('tabindex'), { once: true })
  }
  target.focus({ preventScroll: true })
  return target === document.activeElement
}

/** The page on top, once its code is there and nothing slides any more. */
const standingPage = () => (!sliding.value && topPage()?.component ? topPage() : undefined)
let last: Page | undefined
/** A screen reader goes on where the member left this page, or at its heading. */
function goOn(page?: Page, start?: HTMLElement | null) {
  const view = page?.scroller?.parentElement
  if (!view) return
  const heading = () => view.querySelector<HTMLElement>('h1') ?? view.querySelector('h2')
  ;[start, pressedOn.get(page), heading(), view].some(giveFocus)
  if (document.activeElement !== view) return
  // The name of goods is a heading that comes with them.
  const late = new MutationObserver(() => giveFocus(heading()))
  late.observe(view, { childList: true, subtree: true })
  view.addEventListener('blur', () => late.disconnect(), { once: true })
}
/** Each change of page loses the focus, and the app's first page begins without one. */
function enter(page?: Page) {
  const view = page?.scroller?.parentElement
  if (!page || !view) return
  const before = last
  const opener = pressedLast
  last = page
  pressedLast = null
  const find = (part: string) => view.querySelector<HTMLElement>(part)
  const tab =
    before !== page &&
    before?.meta.isTabBar &&
    page.meta.isTabBar &&
    find('nav [aria-current=page]')
  if (tab) pressedOn.set(page, tab)
  if (!focused())
    goOn(page, opener?.matches('[data-opens-search]') ? find('[enterkeyhint=search]') : undefined)
}
// A page that was hidden is shown only as the update ends.
watch(standingPage, page => nextTick(() => enter(page)), { immediate: true })

/** What a wheel above this part moves: nothing that lies below a sheet or a bar. */
export function scrollerOf(part: Element | null) {
  for (; part; part = part.parentElement) {
    const { overflowY, position } = getComputedStyle(part)
    if (
      overflowY === 'auto' &&
      part.scrollHeight > part.clientHeight &&
      !part.matches(':read-write')
    )
      return part as HTMLElement
    if (position === 'fixed') return
  }
}
/** What a wheel in the middle of the app moves: the page or a part of it. */
export const scrollerInFront = () =>
  scrollerOf(document.elementFromPoint(innerWidth / 2, innerHeight / 2))
// A key scrolls what lies around the focus: a page's bars, and the page as a whole, lie in nothing that scrolls.
addEventListener('keydown', ({ key }) => {
  const now = document.activeElement
  const isPress = key === ' ' && now?.matches('button')
  if (
    /^(Page|Arrow|Home|End| )/.test(key) &&
    !isPress &&
    now?.matches('body, [data-page], h1, button') &&
    !scrollerOf(now)
  )
    giveFocus(scrollerInFront())
})

/** What Vant draws as a button or a box to tick answers to a tap alone. */
const pressed =
  '[tabindex="0"]:is([role=button], [role=link], [role=checkbox], [role=radio], [role=switch], [role=tab])'
addEventListener('keydown', event => {
  const target = event.target as HTMLElement
  if (!['Enter', ' '].includes(event.key) || event.repeat || !target.matches(pressed)) return
  event.preventDefault()
  target.click()
})
