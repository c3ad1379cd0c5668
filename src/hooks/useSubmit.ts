import { ref } from 'vue'

/**
 * One run at a time, from the tap to the end of what follows it. `busy` is for the button. A refused request has told
 * the member why already and ends here.
 */
export function useSubmit<Arguments extends unknown[]>(run: (...given: Arguments) => unknown) {
  const busy = ref(false)
  async function submit(...given: Arguments) {
    if (busy.value) return
    busy.value = true
    try {
      await run(...given)
    } catch (failure) {
      if (failure instanceof Error) throw failure
    } finally {
      busy.value = false
    }
  }
  return { submit, busy }
}
