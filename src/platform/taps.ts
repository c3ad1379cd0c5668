import { ref } from 'vue'

/** Longest time in ms between the two taps of a double tap, even by a slow hand. */
const pause = 650

// Compare the events' own timestamps: a busy phone delivers a tap long after it was made.
let heldUntil = 0
/**
 * Number of tap blocks that are still running. A counter, so that a short block does not end a
 * longer one.
 */
const running = ref(0)
export const areTapsHeld = () => running.value > 0

/**
 * Blocks all taps for a moment. For content that appears late or by itself, where the member may be
 * about to tap something else. Swipes still work.
 */
export function holdTaps(time = pause) {
  heldUntil = Math.max(heldUntil, performance.now() + time)
  running.value++
  setTimeout(() => running.value--, heldUntil - performance.now())
}
const isHeld = (event: Event) => event.timeStamp < heldUntil

/**
 * Finds the control that is meant to be tapped repeatedly. `data-repeats` marks such a button, or a
 * container of several (a keypad). Buttons that look the same to the member on different pages
 * share a value (`data-repeats="back"`).
 */
const repeatingAt = ({ target }: Event) =>
  target instanceof Element
    ? target.closest<HTMLElement>(
        '[data-repeats], .van-stepper, .van-picker-column, .van-index-bar__sidebar, :read-write',
      )
    : null

let last = { x: 0, y: 0, time: -Infinity, repeating: null as HTMLElement | null }
const note = (event: MouseEvent) =>
  (last = {
    x: event.clientX,
    y: event.clientY,
    time: event.timeStamp,
    repeating: repeatingAt(event),
  })
/**
 * Whether this tap repeats the last one at the same spot. The member has not yet seen what the
 * first tap did, so the second one should do nothing.
 */
function isAgain(event: MouseEvent) {
  const since = event.timeStamp - last.time
  // One tap clicks both a label and its checkbox, at the same time.
  if (
    since <= 0 ||
    since > pause ||
    Math.hypot(event.clientX - last.x, event.clientY - last.y) > 24
  )
    return false
  const repeating = repeatingAt(event)
  const word = repeating?.dataset.repeats
  return (
    !repeating ||
    (repeating !== last.repeating && !(word && word === last.repeating?.dataset.repeats))
  )
}

let touchedAt = -Infinity
/**
 * Blocks taps when an overlay opens or closes. If the member has just closed it, the block is
 * short, because they may want to tap something else as soon as it is gone.
 */
export const holdTapsAround = (isThere: unknown) =>
  holdTaps(!isThere && performance.now() - touchedAt < pause ? 350 : pause)

/** The button whose click is being handled right now. */
let answered: Element | null = null
/**
 * Shows the clicked button as pressed until the returned function is called, when its action has
 * ended.
 */
export function keepButtonPressed(): () => void {
  const button = answered
  if (!button || button.ariaBusy) return () => {}
  button.ariaBusy = 'true'
  return () => (button.ariaBusy = null)
}

let isByMouse = false
let isDropped = false
/**
 * Whether the last tap must be ignored. For components that react to touches, whose taps cannot be
 * blocked here.
 */
export const wasTapDropped = () => isDropped

addEventListener(
  'pointerdown',
  event => {
    touchedAt = event.timeStamp
    const repeats = isAgain(event)
    isDropped = repeats || isHeld(event)
    // A repeated tap also counts as the last tap, even if no click follows, so that a third one is
    // ignored as well.
    if (repeats) note(event)
    isByMouse = event.pointerType === 'mouse'
  },
  true,
)
// The touch has become a swipe, so the next tap repeats nothing.
addEventListener('pointercancel', () => (last.time = -Infinity), true)

/**
 * Stops the events of a tap that must be ignored. The click comes when the finger is lifted, but
 * the moment when it touched the screen counts, too. A touch without a click is no tap: after
 * stopping or moving a list, the member may tap there at once.
 */
function drop(event: MouseEvent) {
  answered =
    event.type === 'click' ? (event.target as Element).closest?.('button, [role=button]') : null
  setTimeout(() => (answered = null))
  // Do not stop clicks made with the keyboard, whose `detail` is 0, nor the other events of a
  // mouse, whose double click selects a word.
  const isTap = event.type === 'click' ? event.detail > 0 : !isByMouse
  if (!isTap) return
  const repeats = isAgain(event)
  const isForNothing = repeats || isDropped || isHeld(event)
  // A tap that only came too early for a new page or overlay is not noted, so that the next one
  // works.
  if (event.type === 'click' && (repeats || !isForNothing)) note(event)
  if (!isForNothing) return
  event.stopPropagation()
  // Also keeps the focus in a text field, with its cursor and the on-screen keyboard.
  event.preventDefault()
}
// `contextmenu` is the only one of these events that Android sends for a long press.
for (const type of ['mousedown', 'click', 'contextmenu'] as const)
  addEventListener(type, drop, true)
