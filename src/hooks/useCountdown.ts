import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'

/**
 * Countdown in seconds. Calculated from the end time, so that it is still correct after the phone
 * has slept. Stops when the component is unmounted.
 */
export function useCountdown(onEnd?: () => void) {
  const seconds = ref(0)
  let endTime = 0
  const { pause, resume } = useIntervalFn(updateSeconds, 1000, { immediate: false })
  function updateSeconds() {
    const remaining = Math.ceil((endTime - Date.now()) / 1000)
    seconds.value = Math.max(0, remaining)
    if (seconds.value > 0) return
    pause()
    onEnd?.()
  }
  return {
    seconds,
    start(duration: number) {
      endTime = Date.now() + duration * 1000
      resume()
      updateSeconds()
    },
    stop() {
      pause()
      seconds.value = 0
    },
  }
}
