import {
  computed,
  reactive,
  ref,
  shallowRef,
  toRaw,
  toRefs,
  watch,
  type Ref,
  type WatchSource,
} from 'vue'
import { onOutdated, onPullDownRefresh, onRetry, onShow, whenPageReady } from '@/platform/page'
import { session } from '@/request/client'
import { logBug, phaseOf, problemOf, type Loaded } from './loaded'

/** Row type of a reply that has its rows in `data.data` or in `data`, as most lists do. */
type RowOf<Reply> = Reply extends { data: { data: (infer Row)[] } }
  ? Row
  : Reply extends { data: (infer Row)[] }
    ? Row
    : never

export interface PagedListOptions<Reply, Row, PageName = 'page', SizeName = 'limit'> {
  /** Unique key of a row: the name of a field, or a function. */
  key: (keyof NoInfer<Row> & string) | ((row: NoInfer<Row>) => string | number)
  /**
   * Whether to refresh the loaded rows each time the page shows, and whenever else a `useLoad` with
   * `onShow` reloads. If omitted, they are only refreshed on the first return after a sign-in, and
   * after a `useSubmit` that got no response; if false, not even then.
   *
   * Pulling the page down always restarts the list.
   */
  onShow?: boolean
  /** Restarts the list when one of these values changes. */
  restartOn?: WatchSource | WatchSource[]
  /** Names of the paging parameters. Default: `page` and `limit`. */
  names?: { page?: PageName; size?: SizeName }
  /** Number of rows per page; 1 if the server decides it. Default: 10. */
  size?: number
  /** Return the rows and the total of a reply that does not have them in the usual place. */
  rows?: (reply: Reply) => Row[] | null | undefined
  total?: (reply: Reply) => number | undefined
  /** Whether the old rows stay visible during a restart, until the first page has loaded. */
  keep?: boolean
  /** Whether to load the first page immediately. If false, the page calls `restart` itself. */
  immediate?: boolean
}

export interface PagedList<Row> extends Loaded {
  rows: Row[]
  total: number
  loading: boolean
  failed: boolean
  finished: boolean
  keyOf(row: Row): string | number
  /** Loads the list again from the first page. */
  restart(): Promise<void>
  /** Reloads the rows that are already loaded, in place. */
  refresh(): Promise<void>
  more(): Promise<void>
  /** Removes rows that the server has deleted. */
  remove(...rows: Row[]): void
}

const written = (row: unknown) => JSON.stringify(toRaw(row))

/**
 * Paginated list. After a restart, responses to earlier requests are ignored. A page that failed
 * can be retried.
 */
export function usePagedList<
  Reply,
  Row = RowOf<Reply>,
  PageName extends string = 'page',
  SizeName extends string = 'limit',
>(
  load: (page: NoInfer<Record<PageName | SizeName, number>>) => Promise<Reply>,
  options: PagedListOptions<Reply, Row, PageName, SizeName>,
): PagedList<Row> {
  const { size = 10, names, key } = options
  function keyOf(row: Row) {
    try {
      return (typeof key === 'function' ? key(row) : (row[key] as string | number)) ?? written(row)
    } catch {
      // The key function fails if the row lacks the fields that it reads: use the whole row as the
      // key.
      return written(row)
    }
  }

  const rows = ref([]) as Ref<Row[]>
  const failure = shallowRef<unknown>()
  const state = reactive({ total: 0, loading: true, finished: false })
  /**
   * Number of rows that have been read from the server's list; undefined until the first page has
   * loaded.
   */
  let reach: number | undefined
  /** Token with which the displayed rows were requested. */
  let asker: string | undefined
  /**
   * Counters by which a response is recognised as stale: since its request, the list was restarted,
   * a row was removed or a newer refresh was shown.
   */
  const turns = { restart: 0, removal: 0, refresh: 0, shownRefresh: 0 }
  /**
   * Number of pages that a refresh reads with one request: 100 rows at most. Reduced to 1 if the
   * server sends fewer or more rows than requested.
   */
  let pagesAtOnce = size > 1 ? Math.max(1, Math.floor(100 / size)) : 1
  /** Whether the last refresh failed, so that the rows may be stale. */
  let isOld = false
  /** JSON of each row as the server sent it, to detect changes that the member makes. */
  const brought = new WeakMap<any, string>()

  const ask = whenPageReady(async (page: number, limit: number = size) => {
    const token = session.token()
    const query = { [names?.page ?? 'page']: page, [names?.size ?? 'limit']: limit }
    const reply: any = await load(query as Record<PageName | SizeName, number>)
    const found = options.rows ? options.rows(reply) : (reply.data?.data ?? reply.data)
    const got: Row[] = Array.isArray(found) ? found : []
    for (const row of got) if (row) brought.set(row, written(row))
    const total = (options.total ? options.total(reply) : reply.data?.total) ?? undefined
    const isLast =
      total === undefined
        ? got.length < limit
        : !got.length || (page - 1) * limit + got.length >= Number(total)
    const isCut =
      page === 1 && limit > size && got.length < limit && (total === undefined || !isLast)
    if (isCut || got.length > limit) pagesAtOnce = 1
    return { page, limit, got, total, isLast, token }
  })

  /**
   * Appends a page to the rows `before`. Rows may move to another page while the member scrolls, so
   * skip those that are already displayed.
   */
  function show(
    before: Row[],
    { page, limit, got, total, isLast, token }: Awaited<ReturnType<typeof ask>>,
  ) {
    if (page === 1) asker = token
    const known = new Set(before.map(keyOf))
    rows.value = [...before, ...got.filter(row => row && !known.has(keyOf(row)))]
    state.total = Number(total ?? rows.value.length)
    state.finished = isLast
    reach = page * limit
  }

  async function next(): Promise<void> {
    const mine = { ...turns }
    state.loading = true
    failure.value = undefined
    try {
      const answer = await ask(Math.floor((reach ?? 0) / size) + 1)
      if (mine.restart !== turns.restart) return
      if (mine.removal !== turns.removal) return next()
      show(reach === undefined ? [] : rows.value, answer)
    } catch (problem) {
      logBug(problem)
      if (mine.restart !== turns.restart) return
      failure.value = problem ?? true
    }
    state.loading = false
  }

  function restart() {
    turns.restart++
    reach = undefined
    state.finished = false
    if (!options.keep) rows.value = []
    return next()
  }
  async function more() {
    if (!state.loading && !state.finished) await next()
  }
  async function refresh(): Promise<void> {
    if (reach === undefined) return restart()
    turns.refresh++
    isOld = false
    const mine = { ...turns }
    const pagesRead = Math.max(1, Math.ceil(reach / size))
    const requests = Math.ceil(pagesRead / pagesAtOnce)
    const limit = Math.ceil(pagesRead / requests) * size
    const before = new Map(rows.value.map(row => [row, written(row)]))
    const answers = await Promise.all(
      Array.from({ length: requests }, (_, index) => ask(index + 1, limit)),
    ).catch(logBug)
    if (!answers) isOld = true
    if (!answers || mine.restart !== turns.restart || mine.refresh < turns.shownRefresh) return
    // The response is truncated or stale (a row was removed or a page loaded since the request):
    // refresh again.
    const isCut = limit > size && pagesAtOnce === 1
    if (isCut || mine.removal !== turns.removal || requests * limit < reach) return refresh()
    turns.shownRefresh = mine.refresh
    failure.value = undefined
    // Keep the rows that the member has changed since the request, e.g. by a like or by claiming a
    // coupon.
    const changed = rows.value.filter(
      row => written(row) !== (before.get(row) ?? brought.get(toRaw(row))),
    )
    for (const answer of answers) {
      answer.got = answer.got.map(row => changed.find(one => keyOf(one) === keyOf(row)) ?? row)
      show(answer.page === 1 ? [] : rows.value, answer)
      if (answer.isLast) break
    }
  }
  function remove(...gone: Row[]) {
    const keys = new Set(gone.map(keyOf))
    const left = rows.value.filter(row => !keys.has(keyOf(row)))
    const count = rows.value.length - left.length
    rows.value = left
    state.total -= count
    turns.removal++
    // The following rows have moved up on the server, some of them onto the last page that was
    // read: read this page again.
    if (reach) reach = Math.max(0, reach - count)
    if (!left.length) more()
  }

  if (options.restartOn) watch(options.restartOn, restart)
  onPullDownRefresh(restart)
  onRetry(() => (isOld ? refresh() : failure.value && more()))
  onShow(() => {
    const isDue = options.onShow ?? (asker !== undefined && asker !== session.token())
    if (turns.restart ? isDue : options.immediate !== false) refresh()
    // Retry after a failure: the member may have signed in since.
    else if (failure.value) more()
  })
  onOutdated(hasNoResponse => (options.onShow ?? hasNoResponse) && turns.restart && refresh())

  const failed = computed(() => !!failure.value)
  const phase = computed(() => phaseOf(rows.value, state.loading, failure.value))
  const problem = computed(() => problemOf(failure.value))
  return reactive({
    ...toRefs(state),
    rows,
    failed,
    failure,
    phase,
    problem,
    keyOf,
    restart,
    refresh,
    more,
    remove,
    retry: more,
  }) as PagedList<Row>
}
