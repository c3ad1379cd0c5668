import { computed, reactive, ref } from 'vue'
import type { PagedList } from './usePagedList'

/** Selected rows of a list, for actions on several rows at once. */
export function useRowSelection<Row>(list: PagedList<Row>) {
  const keys = ref(new Set<string | number>())
  /** Whether all of these rows are selected; false if there are none. */
  const has = (rows: Row[]) => rows.length > 0 && rows.every(row => keys.value.has(list.keyOf(row)))
  return reactive({
    rows: computed(() => list.rows.filter(row => has([row]))),
    all: computed(() => has(list.rows)),
    has,
    /** Selects these rows, or deselects them if all of them are selected. */
    toggle(rows: Row[]) {
      const isOn = has(rows)
      for (const row of rows) keys.value[isOn ? 'delete' : 'add'](list.keyOf(row))
    },
    clear: () => keys.value.clear(),
  })
}
