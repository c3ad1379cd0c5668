import { nextTick, watch } from 'vue'
import { pageTransition, topPage, type Page } from './pages'

/** Open overlays (sheets, dialogs), the frontmost last. */
let layers: HTMLElement[] = []
const heightOf = (layer: HTMLElement) => Number(getComputedStyle(layer).zIndex) || 0
let covered: Element[] = []
/**
 * Whether a keyboard is in use. Only then are covered elements also made `inert`: on a long page
 * this takes a slow phone 250 ms, and `aria-hidden` is enough for a screen reader.
 */
let hasKeys = false
/** Also covers elements that are added while an overlay is open. */
const rows = new MutationObserver(cover)

/**
 * Hides everything behind the open overlays from keyboard and screen reader. An overlay is rendered
 * inside its page, so the elements to hide are its siblings and those of its ancestors.
 */
function cover() {
  rows.disconnect()
  for (const part of covered)
    for (const mark of ['aria-hidden', 'inert']) part.removeAttribute(mark)
  const found = new Set<Element>()
  // Sort by z-index: a page that is shown again reopens its sheets in another order than the member
  // did.
  for (const layer of layers.sort((one, other) => heightOf(one) - heightOf(other))) {
    const ground = layer.previousElementSibling
    // A popup without a backdrop covers nothing. A dialog has its backdrop built in and covers
    // everything.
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
// Hide the focus outline until the Tab key is used. After typing, browsers would also show it on
// the element that gets the focus back when a sheet closes.
const { classList } = document.documentElement
classList.add('by-touch')
addEventListener(
  'keydown',
  ({ key }) => key === 'Tab' && (classList.remove('by-touch'), holdKeys()),
  true,
)
// The arrows above a phone's on-screen keyboard also reach covered fields: make these inert. The
// delay is for a sheet that is just opening: its field may get the focus before `cover` has run.
addEventListener('focusin', () =>
  setTimeout(() => covered.some(part => part.contains(document.activeElement)) && holdKeys()),
)

/**
 * Returns the focused element, unless it is the page itself or belongs to a page that was just
 * left.
 */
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

/**
 * Whether an element can get the focus back. Its own sheet may have closed before the overlay in
 * front, or together with it.
 */
function isThere(part: HTMLElement) {
  const sheet = part.closest<HTMLElement>('[role=dialog], [role=menu]')
  return part.isConnected && (!sheet || layers.includes(sheet))
}

/**
 * Keeps keyboard and screen reader inside an open overlay. The overlay takes the focus, unless one
 * of its fields has it, and returns it when it closes. A text field does not get it back, because
 * that would open the on-screen keyboard. If nothing had the focus before, it goes to the next
 * overlay or to the page below.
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
        // Delayed, because the button that opened a dialog is disabled until the dialog's result is
        // handled.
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

// ---- focus after a page change ----

/**
 * The element last pressed on each page, which gets the focus when the member returns. Recorded on
 * click, because an iPhone does not focus a tapped button.
 */
const pressedOn = new WeakMap<Page, HTMLElement>()
let pressedLast: HTMLElement | null = null
function remember({ target }: Event) {
  pressedLast = (target as Element).closest('a, button, [tabindex="0"]')
  const page = topPage()
  // Ignore presses inside a sheet. If the sheet is still open on the return, it takes the focus
  // itself; otherwise the element that opened it gets the focus.
  if (page && pressedLast?.closest('[data-page], [role=dialog]')?.matches('[data-page]'))
    pressedOn.set(page, pressedLast)
}
document.body.addEventListener('click', remember, true)

function giveFocus(target?: HTMLElement | null) {
  if (!target) return false
  // Make a heading focusable for the moment only: neither a tap nor the Tab key should focus it.
  if (target.tabIndex < 0 && !target.hasAttribute('tabindex')) {
    target.tabIndex = -1
    target.addEventListener('blur', () => target.removeAttribute('tabindex'), { once: true })
  }
  target.focus({ preventScroll: true })
  return target === document.activeElement
}

/** Returns the page on top, once its code has loaded and no page transition is running. */
const standingPage = () => (!pageTransition.value && topPage()?.component ? topPage() : undefined)
let last: Page | undefined
/**
 * Focuses `start`, or the element last pressed on the page, or its heading, so that a screen reader
 * continues there.
 */
function goOn(page?: Page, start?: HTMLElement | null) {
  const view = page?.scroller?.parentElement
  if (!view) return
  const heading = () => view.querySelector<HTMLElement>('h1') ?? view.querySelector('h2')
  ;[start, pressedOn.get(page), heading(), view].some(giveFocus)
  if (document.activeElement !== view) return
  // The page has no heading yet: some, such as a product's name, are only rendered with the data.
  const late = new MutationObserver(() => giveFocus(heading()))
  late.observe(view, { childList: true, subtree: true })
  view.addEventListener('blur', () => late.disconnect(), { once: true })
}
/** Sets the focus after a page change, which always loses it, and on the app's first page. */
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
// Wait for the DOM update: a page that is still hidden cannot take the focus.
watch(standingPage, page => nextTick(() => enter(page)), { immediate: true })

/**
 * Returns the element that the mouse wheel scrolls above `part`. The search ends at a fixed
 * element, because a sheet or a bar must not scroll the page below it.
 */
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
/** Returns the element that scrolls in the middle of the app: the page or a part of it. */
export const scrollerInFront = () =>
  scrollerOf(document.elementFromPoint(innerWidth / 2, innerHeight / 2))
// Arrow, page and space keys scroll the container around the focused element. The page itself and
// its bars are not inside one, so focus the container first.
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

/**
 * Vant's buttons, checkboxes and tabs that are not native controls. They react to taps only, so the
 * handler below clicks them on Enter and Space.
 */
const pressed =
  '[tabindex="0"]:is([role=button], [role=link], [role=checkbox], [role=radio], [role=switch], [role=tab])'
addEventListener('keydown', event => {
  const target = event.target as HTMLElement
  if (!['Enter', ' '].includes(event.key) || event.repeat || !target.matches(pressed)) return
  event.preventDefault()
  target.click()
})
