import { computed, reactive, ref } from 'vue'
import type { PagedList } from './usePagedList'

/** Selected rows of a list, for actions on several rows at once. */
export function useRowSelection<Row>(list: PagedList<Row>) {
  const selectedKeys = ref(new Set<string | number>())
  const isSelected = (row: Row) => selectedKeys.value.has(list.keyOf(row))
  /** Whether all of these rows are selected; false if there are none. */
  const areSelected = (rows: Row[]) => rows.length > 0 && rows.every(isSelected)
  return reactive({
    rows: computed(() => list.rows.filter(isSelected)),
    areAllSelected: computed(() => areSelected(list.rows)),
    areSelected,
    /** Selects these rows, or deselects them if all of them are selected. */
    toggle(rows: Row[]) {
      const wereSelected = areSelected(rows)
      for (const key of rows.map(list.keyOf)) {
        if (wereSelected) selectedKeys.value.delete(key)
        else selectedKeys.value.add(key)
      }
    },
    clear: () => selectedKeys.value.clear(),
  })
}
