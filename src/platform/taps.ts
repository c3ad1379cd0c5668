import { ref, watch, type WatchSource } from 'vue'

/**
 * When a pause that begins now is over, on the clock of events: a busy phone hands a tap over long after it was made.
 * The second tap of a double tap may take that long, that of a slow hand too.
 */
const pauseEnd = (time = 650) => performance.now() + time

let heldUntil = 0
/** How many pauses still run by the phone's timers; a shorter one never ends a longer one. */
const running = ref(0)
export const areTapsHeld = () => running.value > 0

/**
 * For whatever comes or goes under the finger: for a moment the app takes no tap, so that the second tap of a double tap
 * presses neither what has come nor what lay below. Swipes pass.
 */
export function holdTaps(time?: number) {
  heldUntil = Math.max(heldUntil, pauseEnd(time))
  running.value++
  setTimeout(() => running.value--, heldUntil - performance.now())
}

/** A tap clicks when the finger is lifted, but belongs to the moment in which it came down, too. */
let hasBegunHeld = false
/** Whether the last tap was made during a pause: for what answers to touches alone. */
export const wasTapHeld = () => hasBegunHeld

/** The button that changed its meaning, if one does, takes no tap until then. */
function restOf({ target }: Event) {
  const resting = target instanceof Element && target.closest<HTMLElement>('[data-rests-until]')
  return resting ? Number(resting.dataset.restsUntil) : 0
}
const isHeld = (event: MouseEvent) => event.timeStamp < Math.max(heldUntil, restOf(event))
addEventListener('pointerdown', event => (hasBegunHeld = isHeld(event)), true)
function hold(event: MouseEvent) {
  const isByFinger = event.type !== 'click' || event.detail > 0
  if (!isByFinger || !(hasBegunHeld || isHeld(event))) return
  event.stopPropagation()
  // A field keeps its cursor and its keyboard, too.
  event.preventDefault()
}
// The last one is all that Android tells of a long press.
for (const type of ['mousedown', 'click', 'contextmenu'] as const) addEventListener(type, hold, true)

/** `:data-rests-until` of a button that changes its meaning ("发送" to "停止"): it alone takes no tap for a moment after each change. */
export function useTapPause(meaning: WatchSource) {
  const end = ref<number>()
  watch(meaning, () => (end.value = pauseEnd()))
  return end
}
