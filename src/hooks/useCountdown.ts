import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'

/**
 * Countdown in seconds. Calculated from the end time, so that it is still correct after the phone
 * has slept. Stops when the component is unmounted.
 */
export function useCountdown(onEnd?: () => void) {
  const seconds = ref(0)
  let end = 0
  const { pause, resume } = useIntervalFn(tick, 1000, { immediate: false })
  function tick() {
    seconds.value = Math.max(0, Math.ceil((end - Date.now()) / 1000))
    if (seconds.value) return
    pause()
    onEnd?.()
  }
  return {
    seconds,
    start(length: number) {
      end = Date.now() + length * 1000
      resume()
      tick()
    },
    stop() {
      pause()
      seconds.value = 0
    },
  }
}
