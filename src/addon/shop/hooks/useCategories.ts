import { computed, reactive, ref } from 'vue'
import { getGoodsCategoryTree, type GoodsCategory } from '@/api/goods'
import { useLoad } from '@/hooks/useLoad'

/** Returns the category IDs from the root of the tree down to `id`. */
function pathTo(id: string | number, categories?: GoodsCategory[] | null): number[] | undefined {
  for (const { category_id, child_list } of categories ?? []) {
    if (String(category_id) === String(id)) return [category_id]
    const below = pathTo(id, child_list)
    if (below) return [category_id, ...below]
  }
}

/**
 * Category tree and the selected category on each level (0: all). `start` is selected initially.
 */
export function useCategories(initialId: string | number) {
  const selectedPath = ref<number[]>([])
  const tree = useLoad(async () => {
    const reply = await getGoodsCategoryTree()
    selectedPath.value = pathTo(initialId, reply.data) ?? [reply.data[0]?.category_id]
    return reply
  })
  const below = (categories: GoodsCategory[] = [], level: number) =>
    categories.find(one => one.category_id === selectedPath.value[level])?.child_list ?? []
  /** Selected category on one level. Changing it clears the levels below. */
  const level = (at: number) =>
    computed({
      get: () => selectedPath.value[at] ?? 0,
      set: id => (selectedPath.value = [...selectedPath.value.slice(0, at), ...(id ? [id] : [])]),
    })
  const groups = computed(() => below(tree.data, 0))
  return reactive({
    tree,
    groups,
    categories: computed(() => below(groups.value, 1)),
    department: level(0),
    group: level(1),
    category: level(2),
    /** The selected category on the deepest level. */
    deepest: computed(() => selectedPath.value.at(-1) ?? 0),
  })
}
