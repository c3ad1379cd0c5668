import { useIntervalFn } from '@vueuse/core'
import { ref } from 'vue'

/** Seconds left until an end time, so that a phone that slept shows the right number. Ends with its page. */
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
