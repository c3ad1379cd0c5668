import { nextTick, watch } from 'vue'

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
  for (const part of covered) for (const mark of ['aria-hidden', 'inert']) part.removeAttribute(mark)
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
        if (other !== part && other.matches('[data-page], [data-page] :not(.van-overlay, [aria-hidden])') && !isFree(other))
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
addEventListener('keydown', ({ key }) => key === 'Tab' && (classList.remove('by-touch'), holdKeys()), true)
// The arrows above a phone's keyboard lead from field to field, also to covered ones. A sheet that opens may be quicker than `cover`.
addEventListener('focusin', () => setTimeout(() => covered.some(part => part.contains(document.activeElement)) && holdKeys()))

/**
 * Keeps a keyboard and a screen reader in what lies in front. It takes the focus, unless a field of its own has it, and gives
 * it back: not to a text field, which would open the phone's keyboard.
 */
export function useInFront(isOpen: () => unknown, find: () => HTMLElement | undefined) {
  let before: HTMLElement | undefined
  watch(
    isOpen,
    (now, _, onCleanup) => {
      if (!now) return
      let layer: HTMLElement | undefined
      let isOver = false
      // A page that comes back with its sheet has no focus yet.
      if (document.activeElement !== document.body) before = document.activeElement as HTMLElement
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
          const isFree = now === document.body || layer!.contains(now)
          if (isFree && !before?.matches(':read-write')) before?.focus({ preventScroll: true })
        })
      })
    },
    { immediate: true },
  )
}

/** What Vant draws as a button or a box to tick answers to a tap alone. */
const pressed = '[tabindex="0"]:is([role=button], [role=link], [role=checkbox], [role=radio], [role=switch], [role=tab])'
addEventListener('keydown', event => {
  const target = event.target as HTMLElement
  if (!['Enter', ' '].includes(event.key) || event.repeat || !target.matches(pressed)) return
  event.preventDefault()
  target.click()
})
