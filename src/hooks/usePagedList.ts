import { computed, reactive, ref, shallowRef, toRefs, watch, type Ref, type WatchSource } from 'vue'
import { onPullDownRefresh, whenPageReady } from '@/platform/page'
import { logBug, phaseOf, problemOf, type Loaded } from './useLoad'

/** The rows of a reply as most lists have them: `data.data`, or `data` itself. */
type RowOf<Reply> = Reply extends { data: { data: (infer Row)[] } } ? Row : Reply extends { data: (infer Row)[] } ? Row : never

export interface PagedListOptions<Reply, Row> {
  /** What tells one row from another: a field, or a function. */
  key: (keyof NoInfer<Row> & string) | ((row: NoInfer<Row>) => string | number)
  /** A change starts the list anew. */
  restartOn?: WatchSource | WatchSource[]
  /** Names of the page parameters; `page` and `limit` unless told. */
  names?: { page?: string; size?: string }
  size?: number
  /** Where the rows and their total stand in a reply that has them elsewhere. */
  rows?: (reply: Reply) => Row[] | null | undefined
  total?: (reply: Reply) => number | undefined
  /** Leaves the old rows on the screen until a restart's first page is there. */
  keep?: boolean
  /** False: the page calls `restart` itself. */
  immediate?: boolean
}

export interface PagedList<Row> extends Loaded {
  rows: Row[]
  total: number
  loading: boolean
  failed: boolean
  finished: boolean
  keyOf(row: Row): string | number
  /** Begins anew with the first page. */
  restart(): Promise<void>
  /** Brings the shown rows up to date in place. */
  refresh(): Promise<void>
  more(): Promise<void>
  remove(row: Row): void
}

/** A list that comes page by page. A restart always wins; a page that failed is asked for again. */
export function usePagedList<Reply, Row = RowOf<Reply>>(
  load: (page: any) => Promise<Reply>,
  options: PagedListOptions<Reply, Row>,
): PagedList<Row> {
  load = whenPageReady(load)
  const { size = 10, names, key } = options
  const rowsOf = (reply: any): Row[] => (options.rows ? options.rows(reply) : (reply.data?.data ?? reply.data)) ?? []
  const totalOf = (reply: any) => (options.total ? options.total(reply) : reply.data?.total)
  const keyOf = (row: Row) => (typeof key === 'function' ? key(row) : (row[key] as string | number))

  const rows = ref([]) as Ref<Row[]>
  const failure = shallowRef<unknown>()
  const state = reactive({ total: 0, loading: options.immediate === false, finished: false })
  /** The page that comes next. */
  let page = 1
  let run = 0

  const ask = (number: number) => load({ [names?.page ?? 'page']: number, [names?.size ?? 'limit']: size })

  /** Rows move from page to page while the member scrolls: none is shown twice. */
  function join(shown: Row[], got: Row[]) {
    const known = new Set(shown.map(keyOf))
    return [...shown, ...got.filter(row => !known.has(keyOf(row)))]
  }

  async function next() {
    const mine = run
    state.loading = true
    failure.value = undefined
    try {
      const reply = await ask(page)
      if (mine !== run) return
      const got = rowsOf(reply)
      const total = totalOf(reply)
      rows.value = page === 1 ? join([], got) : join(rows.value, got)
      state.total = Number(total ?? rows.value.length)
      state.finished = total === undefined ? got.length < size : !got.length || (page - 1) * size + got.length >= Number(total)
      page++
    } catch (problem) {
      logBug(problem)
      if (mine === run) failure.value = problem ?? true
    }
    if (mine === run) state.loading = false
  }

  function restart() {
    run++
    page = 1
    state.finished = false
    if (!options.keep) rows.value = []
    return next()
  }
  async function more() {
    if (!state.loading && !state.finished) await next()
  }
  async function refresh() {
    if (page === 1) return restart()
    const mine = run
    const replies = await Promise.all(Array.from({ length: page - 1 }, (_, index) => ask(index + 1))).catch(logBug)
    if (mine !== run || !replies) return
    rows.value = replies.map(rowsOf).reduce(join, [] as Row[])
    state.total = Number(totalOf(replies[0]) ?? rows.value.length)
  }
  function remove(row: Row) {
    rows.value = rows.value.filter(one => keyOf(one) !== keyOf(row))
    state.total--
    // The rows behind it have moved up, one of them over the edge of the last page.
    if (page > 1) page--
  }

  if (options.restartOn) watch(options.restartOn, restart)
  onPullDownRefresh(restart)
  if (options.immediate !== false) restart()

  const failed = computed(() => !!failure.value)
  const phase = computed(() => phaseOf(rows.value, state.loading, failure.value))
  const problem = computed(() => problemOf(failure.value))
  return reactive({ ...toRefs(state), rows, failed, phase, problem, keyOf, restart, refresh, more, remove, retry: more }) as PagedList<Row>
}
