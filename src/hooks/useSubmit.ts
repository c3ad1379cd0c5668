import { ref } from 'vue'
import { setLoginBack } from '@/utils/navigation'

/**
 * One run at a time, from the tap to the end of what follows it. `busy` is for the button. A refused request has told
 * the member why already and ends here; one that needs a member leads to the sign-in, and back to this page as it was left.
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
      if (Number((failure as { code?: number } | undefined)?.code) === 401) setLoginBack()
    } finally {
      busy.value = false
    }
  }
  return { submit, busy }
}
