import { computed, reactive, ref } from 'vue'
import { getGoodsCategoryTree, type GoodsCategory } from '@/api/goods'
import { useLoad } from '@/hooks/useLoad'

/** From the tree's root to a category. */
function pathTo(id: string | number, categories?: GoodsCategory[] | null): number[] | undefined {
  for (const { category_id, child_list } of categories ?? []) {
    if (String(category_id) === String(id)) return [category_id]
    const below = pathTo(id, child_list)
    if (below) return [category_id, ...below]
  }
}

/** The tree of categories and what is chosen on each of its levels; 0 is all. It begins where the member came from. */
export function useCategories(start: string | number) {
  const chosen = ref<number[]>([])
  const tree = useLoad(async () => {
    const reply = await getGoodsCategoryTree()
    chosen.value = pathTo(start, reply.data) ?? [reply.data[0]?.category_id]
    return reply
  })
  const below = (categories: GoodsCategory[] = [], level: number) =>
    categories.find(one => one.category_id === chosen.value[level])?.child_list ?? []
  /** One level of the path, which ends there when it is chosen anew. */
  const level = (at: number) =>
    computed({
      get: () => chosen.value[at] ?? 0,
      set: id => (chosen.value = [...chosen.value.slice(0, at), ...(id ? [id] : [])]),
    })
  const groups = computed(() => below(tree.data, 0))
  return reactive({
    tree,
    groups,
    categories: computed(() => below(groups.value, 1)),
    department: level(0),
    group: level(1),
    category: level(2),
    /** The narrowest choice. */
    last: computed(() => chosen.value.at(-1) ?? 0),
  })
}
