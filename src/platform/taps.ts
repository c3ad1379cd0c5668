import { ref } from 'vue'

/** In ms: the second tap of a double tap may come that late, that of a slow hand too. */
const pause = 650

// Times are those of the events: a busy phone hands a tap over long after it was made.
let heldUntil = 0
/** How many pauses still run by the phone's timers; a shorter one never ends a longer one. */
const running = ref(0)
export const areTapsHeld = () => running.value > 0

/** For what comes late or by itself: for a moment the app takes no tap, wherever the finger is. Swipes pass. */
export function holdTaps(time = pause) {
  heldUntil = Math.max(heldUntil, performance.now() + time)
  running.value++
  setTimeout(() => running.value--, heldUntil - performance.now())
}
const isHeld = (event: Event) => event.timeStamp < heldUntil

/**
 * What is meant to be tapped again and again says `data-repeats`: a button, or what holds several (a keypad). Buttons that
 * are the same to the member, though another page has another one, share a word (`data-repeats="back"`).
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
/** Whether a finger has just tapped here: it has not seen yet what its last tap did, and means nothing new. */
function isAgain(event: MouseEvent) {
  const since = event.timeStamp - last.time
  // A label and its box are clicked by one tap.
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
/** For a layer that comes or goes. Whoever has just closed one may mean to go on elsewhere as soon as it has left the screen. */
export const holdTapsAround = (isThere: unknown) =>
  holdTaps(!isThere && performance.now() - touchedAt < pause ? 350 : pause)

/** The button whose tap is being answered right now. */
let answered: Element | null = null
/** It stays pressed until the end of what it has begun. */
export function keepPressed(): () => void {
  const button = answered
  if (!button || button.ariaBusy) return () => {}
  button.ariaBusy = 'true'
  return () => (button.ariaBusy = null)
}

let isByMouse = false
let isDropped = false
/** Whether the last tap counts for nothing: for what answers to touches alone. */
export const wasTapDropped = () => isDropped

addEventListener(
  'pointerdown',
  event => {
    touchedAt = event.timeStamp
    const repeats = isAgain(event)
    isDropped = repeats || isHeld(event)
    // One that repeats another counts as the last one, too, whether it clicks or not.
    if (repeats) note(event)
    isByMouse = event.pointerType === 'mouse'
  },
  true,
)
// It was a swipe.
addEventListener('pointercancel', () => (last.time = -Infinity), true)

/**
 * A tap clicks when the finger is lifted, but belongs to the moment in which it came down, too. Only what clicks is one: a
 * finger that stops or moves a list may tap there at once.
 */
function drop(event: MouseEvent) {
  answered =
    event.type === 'click' ? (event.target as Element).closest?.('button, [role=button]') : null
  setTimeout(() => (answered = null))
  // Keys click without a press, and a mouse's second press marks a word.
  const isTap = event.type === 'click' ? event.detail > 0 : !isByMouse
  if (!isTap) return
  const repeats = isAgain(event)
  const isForNothing = repeats || isDropped || isHeld(event)
  // The first that comes too early for a new page or sheet does not hold back the next one.
  if (event.type === 'click' && (repeats || !isForNothing)) note(event)
  if (!isForNothing) return
  event.stopPropagation()
  // A field keeps its cursor and its keyboard, too.
  event.preventDefault()
}
// The last one is all that Android tells of a long press.
for (const type of ['mousedown', 'click', 'contextmenu'] as const)
  addEventListener(type, drop, true)
