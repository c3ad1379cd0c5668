import { computed, reactive, ref } from 'vue'
import type { PagedList } from './usePagedList'

/** The rows of a list that the member has marked, to do something with all of them. */
export function useMarked<Row>(list: PagedList<Row>) {
  const keys = ref(new Set<string | number>())
  /** Whether there are rows and every one is marked. */
  const has = (rows: Row[]) => rows.length > 0 && rows.every(row => keys.value.has(list.keyOf(row)))
  return reactive({
    rows: computed(() => list.rows.filter(row => has([row]))),
    all: computed(() => has(list.rows)),
    has,
    /** Marks these rows, or none of them where every one is marked already. */
    toggle(rows: Row[]) {
      const isOn = has(rows)
      for (const row of rows) keys.value[isOn ? 'delete' : 'add'](list.keyOf(row))
    },
    clear: () => keys.value.clear(),
  })
}
