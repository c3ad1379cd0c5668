import { computed, ref, watch, type WatchSource } from 'vue'

/** Milliseconds in which the second tap of a double tap may still come, that of a slow hand too. */
const doubleTapTime = 650

/** Is on for a while; a shorter while never ends a longer one. */
function pause() {
  const running = ref(0)
  function start(time = doubleTapTime) {
    running.value++
    setTimeout(() => running.value--, time)
  }
  return { isOn: computed(() => running.value > 0), start }
}

/**
 * For whatever comes or goes under the finger: for a moment the app takes no tap, so that the second tap of a double tap
 * presses neither what has come nor what lay below. Swipes pass.
 */
export const { isOn: areTapsHeld, start: holdTaps } = pause()

/** A tap clicks when the finger is lifted, but belongs to the moment in which it came down, too. */
let hasBegunHeld = false
addEventListener('pointerdown', () => (hasBegunHeld = areTapsHeld.value), true)
function hold(event: MouseEvent) {
  const isByFinger = event.type !== 'click' || event.detail > 0
  if (!isByFinger || !(hasBegunHeld || areTapsHeld.value)) return
  event.stopPropagation()
  // A field keeps its cursor and its keyboard, too.
  event.preventDefault()
}
// The last one is all that Android tells of a long press.
for (const type of ['mousedown', 'click', 'contextmenu'] as const) addEventListener(type, hold, true)

/** The class for a button that changes its meaning ("发送" to "停止"): it alone takes no tap for a moment after each change. */
export function useTapPause(meaning: WatchSource) {
  const { isOn, start } = pause()
  watch(meaning, () => start())
  return computed(() => (isOn.value ? 'pointer-events-none' : ''))
}
