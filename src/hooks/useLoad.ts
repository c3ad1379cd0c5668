import { computed, reactive, ref, shallowRef, watch, type Ref, type WatchSource } from 'vue'
import type { KeyFor } from '@/config/storage-keys'
import { onOutdated, onPullDownRefresh, onRetry, onShow, whenPageReady } from '@/platform/page'
import { logBug, phaseOf, problemOf, type Loaded } from './loaded'
import { useStoredRef } from './useStoredRef'
import { useLatest } from './useLatest'

export * from './loaded'

export interface Load<Data> extends Loaded {
  data: Data | undefined
  loading: boolean
  /**
   * Whether the first response is pending. The page can then reserve space for content that almost
   * always exists.
   */
  awaited: boolean
  /**
   * Loads the data again; the old data stay until the new ones arrive. Returns whether this
   * succeeded.
   */
  reload(): Promise<boolean>
}

interface LoadOptions<Data> {
  /**
   * Whether to reload each time the page shows or is pulled down, after a `useSubmit` on it was
   * refused or got no response, and at midnight in China. The page then shows changes that were
   * made elsewhere.
   *
   * Never use this for the initial data of a form, nor for a `load` that also selects something,
   * counts a visit or opens another page.
   */
  onShow?: boolean
  /** Reloads when one of these values changes. */
  reloadOn?: WatchSource | WatchSource[]
  /**
   * Whether to load immediately. If false, nothing is loaded until `reload` is called, e.g. for a
   * popup that is rarely opened.
   */
  immediate?: boolean
  /**
   * Storage key in which the data are kept, so that the next visit can show them immediately. Only
   * for data that are the same for everybody.
   */
  kept?: KeyFor<Data>
}

/**
 * Loads a record, or other data without which a screen cannot be shown.
 * Example: `useLoad(() => getOrder(id))`.
 */
export function useLoad<Data>(
  load: () => Promise<{ data: Data; refused?: boolean }>,
  options: LoadOptions<NoInfer<Data>> = {},
): Load<Data> {
  load = whenPageReady(load)
  const data = (options.kept ? useStoredRef(options.kept, undefined) : shallowRef()) as Ref<
    Data | undefined
  >
  const loading = ref(true)
  const failure = shallowRef<unknown>()
  const latest = useLatest()

  /**
   * Returns the displayed data as text, to detect changes that the member makes in place, e.g. a
   * like.
   */
  const written = () => options.onShow && JSON.stringify(data.value)
  async function reload() {
    loading.value = true
    try {
      for (let asks = 0; asks < 2; asks++) {
        const before = written()
        const reply = await latest(load())
        if (!reply) return false
        // The member has changed the data since the request, and the response would undo that.
        // Request them again after a second, when the server knows of the change.
        if (data.value !== undefined && written() !== before) {
          await new Promise(resolve => setTimeout(resolve, 1000))
          continue
        }
        // If the server refuses a reload, keep the data that are already displayed.
        if (!reply.refused || data.value === undefined) data.value = reply.data
        break
      }
      failure.value = undefined
    } catch (problem) {
      logBug(problem)
      failure.value = problem ?? true
    }
    loading.value = false
    return !failure.value
  }
  if (options.reloadOn) watch(options.reloadOn, reload)
  let isDue = options.immediate !== false
  onShow(() => {
    // Retry after a failure: the member may have signed in, or the phone may be online again.
    if (isDue || failure.value) reload()
    isDue = !!options.onShow
  })
  onPullDownRefresh(() => (isDue || failure.value) && reload())
  onOutdated(() => isDue && reload())
  onRetry(() => failure.value && !loading.value && reload())

  const phase = computed(() => phaseOf(data.value, loading.value, failure.value))
  const awaited = computed(() => data.value === undefined && loading.value && !failure.value)
  const problem = computed(() => problemOf(failure.value))
  return reactive({
    data,
    loading,
    awaited,
    phase,
    failure,
    problem,
    reload,
    retry: reload,
  }) as Load<Data>
}
