import { computed, reactive, ref, shallowRef, watch, type Ref, type WatchSource } from 'vue'
import type { KeyFor } from '@/config/storage-keys'
import { onOutdated, onPullDownRefresh, onRetry, onShow, whenPageReady } from '@/platform/page'
import { logBug, phaseOf, problemOf, type Loaded } from './loaded'
import { useKept } from './useKept'
import { useLatest } from './useLatest'

export * from './loaded'

export interface Load<Data> extends Loaded {
  data: Data | undefined
  loading: boolean
  /** The first answer is on its way: what nearly always comes has its room already. */
  awaited: boolean
  /** Loads anew; the data stay until the new ones are there. Answers whether that worked. */
  reload(): Promise<boolean>
}

interface LoadOptions<Data> {
  /**
   * Loads anew each time the page shows, is pulled down, a `useSubmit` on it was refused or got no answer, or a day ends in China,
   * so that the screen follows what happened elsewhere. Never for what a form starts from, or what chooses, counts or leads on as it loads.
   */
  onShow?: boolean
  /** A change loads anew. */
  reloadOn?: WatchSource | WatchSource[]
  /** False: nothing is loaded until `reload` is called, for a popup that is seldom opened. */
  immediate?: boolean
  /** The next visit begins with what this one has loaded: for what the server shows everybody. */
  kept?: KeyFor<Data>
}

/** One record, or whatever a screen needs before it can show itself: `useLoad(() => getOrder(id))`. */
export function useLoad<Data>(
  load: () => Promise<{ data: Data; refused?: boolean }>,
  options: LoadOptions<NoInfer<Data>> = {},
): Load<Data> {
  load = whenPageReady(load)
  const data = (options.kept ? useKept(options.kept, undefined) : shallowRef()) as Ref<
    Data | undefined
  >
  const loading = ref(true)
  const failure = shallowRef<unknown>()
  const latest = useLatest()

  /** What the page shows by now: a heart or a favourite changes it in place. */
  const written = () => options.onShow && JSON.stringify(data.value)
  async function reload() {
    loading.value = true
    try {
      for (let asks = 0; asks < 2; asks++) {
        const before = written()
        const reply = await latest(load())
        if (!reply) return false
        // It would undo what the member has done since it was asked for: the server is asked once more, when it has heard of that.
        if (data.value !== undefined && written() !== before) {
          await new Promise(resolve => setTimeout(resolve, 1000))
          continue
        }
        // What the server refuses to tell once more stays as it was.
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
    // What failed is asked for again: the member may have signed in meanwhile, or be online again.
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
