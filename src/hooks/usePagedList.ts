import { computed, reactive, ref, toRefs, watch, type Ref, type WatchSource } from 'vue'
import { onPullDownRefresh } from '@/platform/page'
import type { ApiReply } from '@/request/client'

export interface PagedListOptions<Row> {
  /** A change starts the list anew. */
  restartOn?: WatchSource | WatchSource[]
  /** Names of the page parameters; `page` and `limit` unless told. */
  names?: { page?: string; size?: string }
  size?: number
  /** Where the rows and their total stand in a reply; `data.data` and `data.total` unless told. */
  rows?: (reply: any) => Row[] | undefined
  total?: (reply: any) => number | undefined
  /** Leaves the old rows on the screen until a restart's first page is there. */
  keep?: boolean
  /** False: the page calls `restart` itself. */
  immediate?: boolean
}

export interface PagedList<Row> {
  rows: Row[]
  total: number
  loading: boolean
  failed: boolean
  finished: boolean
  isEmpty: boolean
  restart(): Promise<void>
  more(): Promise<void>
}

/** A list that comes page by page. A restart always wins; a page that failed is asked for again. */
export function usePagedList<Row = any>(load: (page: Record<string, number>) => Promise<ApiReply<any>>, options: PagedListOptions<Row> = {}): PagedList<Row> {
  const { size = 10, names, rows: rowsOf = reply => reply.data?.data, total: totalOf = reply => reply.data?.total } = options
  const rows = ref([]) as Ref<Row[]>
  const state = reactive({ total: 0, loading: false, failed: false, finished: false })
  let page = 1
  let run = 0

  async function next() {
    const mine = run
    state.loading = true
    state.failed = false
    try {
      const reply = await load({ [names?.page ?? 'page']: page, [names?.size ?? 'limit']: size })
      if (mine !== run) return
      const got = rowsOf(reply) ?? []
      const total = totalOf(reply)
      rows.value = page === 1 ? got : [...rows.value, ...got]
      state.total = total ?? rows.value.length
      state.finished = total === undefined ? got.length < size : !got.length || rows.value.length >= total
      page++
    } catch (failure) {
      if (failure instanceof Error) console.error(failure)
      if (mine === run) state.failed = true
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
  const more = async () => {
    if (!state.loading && !state.finished) await next()
  }

  if (options.restartOn) watch(options.restartOn, restart)
  onPullDownRefresh(restart)
  if (options.immediate !== false) restart()

  const isEmpty = computed(() => state.finished && !rows.value.length)
  return reactive({ ...toRefs(state), rows, isEmpty, restart, more }) as PagedList<Row>
}

