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
 * For whatever comes or goes under the finger: for a moment `page-stack` lays a clear pane over the whole app, so that the
 * second tap of a double tap presses neither what has come nor what lay below.
 */
export const { isOn: areTapsHeld, start: holdTaps } = pause()

/** The class for a button that changes its meaning ("发送" to "停止"): it alone takes no tap for a moment after each change. */
export function useTapPause(meaning: WatchSource) {
  const { isOn, start } = pause()
  watch(meaning, () => start())
  return computed(() => (isOn.value ? 'pointer-events-none' : ''))
}
