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

/** The rows of a reply as most lists have them: `data.data`, or `data` itself. */
type RowOf<Reply> = Reply extends { data: { data: (infer Row)[] } }
  ? Row
  : Reply extends { data: (infer Row)[] }
    ? Row
    : never

export interface PagedListOptions<Reply, Row, PageName = 'page', SizeName = 'limit'> {
  /** What tells one row from another: a field, or a function. */
  key: (keyof NoInfer<Row> & string) | ((row: NoInfer<Row>) => string | number)
  /**
   * Brings the shown rows up to date when a `useLoad` that says so would load anew. Unless it is false, the first return after
   * a sign-in does so in any case, and a `useSubmit` without an answer. A pull-down starts any list anew.
   */
  onShow?: boolean
  /** A change starts the list anew. */
  restartOn?: WatchSource | WatchSource[]
  /** Names of the page parameters; `page` and `limit` unless told. */
  names?: { page?: PageName; size?: SizeName }
  /** How many rows make a page; 1 where the server decides. */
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
  /** Takes out what the server has deleted. */
  remove(...rows: Row[]): void
}

const written = (row: unknown) => JSON.stringify(toRaw(row))

/** A list that comes page by page. A restart always wins; a page that failed is asked for again. */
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
      // It lacks what its key is made of.
      return written(row)
    }
  }

  const rows = ref([]) as Ref<Row[]>
  const failure = shallowRef<unknown>()
  const state = reactive({ total: 0, loading: true, finished: false })
  /** How many places of the server's list have been read; undefined until a start's first page is there. */
  let reach: number | undefined
  /** The token that the shown rows were asked for with. */
  let asker: string | undefined
  /** What was asked for before a restart, a removal or a refresh that has been shown is out of date. */
  const turns = { restart: 0, removal: 0, refresh: 0, shownRefresh: 0 }
  /** So many a refresh reads with one request: 100 rows at most, and one page where the server sends fewer or more than asked for. */
  let pagesAtOnce = size > 1 ? Math.max(1, Math.floor(100 / size)) : 1
  /** The last refresh got no answer. */
  let isOld = false
  /** What the rows said as they came. */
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

  /** Rows move from page to page while the member scrolls: none is shown twice. */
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
    // It lacks rows, or would bring a removed one back, or take away the page that has come meanwhile.
    const isCut = limit > size && pagesAtOnce === 1
    if (isCut || mine.removal !== turns.removal || requests * limit < reach) return refresh()
    turns.shownRefresh = mine.refresh
    failure.value = undefined
    // What the member has changed meanwhile stays: a heart, a coupon that was taken.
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
    // The rows behind have moved up, some of them over the edge of the last page.
    if (reach) reach = Math.max(0, reach - count)
    if (!left.length) more()
  }

  if (options.restartOn) watch(options.restartOn, restart)
  onPullDownRefresh(restart)
  onRetry(() => (isOld ? refresh() : failure.value && more()))
  onShow(() => {
    const isDue = options.onShow ?? (asker !== undefined && asker !== session.token())
    if (turns.restart ? isDue : options.immediate !== false) refresh()
    // As in `useLoad`: the member may have signed in meanwhile.
    else if (failure.value) more()
  })
  onOutdated(isUnanswered => (options.onShow ?? isUnanswered) && turns.restart && refresh())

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
