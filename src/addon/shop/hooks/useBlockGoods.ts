import { computed, watchEffect } from 'vue'
import { getGoodsComponents, type SupplyGoods } from '@/api/goods'
import { useLoad } from '@/hooks/useLoad'
import { useDiyStore } from '@/stores/diy'
import { useBlockSettings, type DiyBlock } from '@/utils/diy'

/** Goods item for the preview of a page layout. */
const sample: SupplyGoods = {
  goods_id: 0,
  goods_name: '商品名称',
  goods_cover: '',
  area_name: '',
  price: '99.00',
  old_price: '199.00',
}
const createSamples = (count: number) =>
  Array.from({ length: count }, (_, goods_id) => ({ ...sample, goods_id }))

/**
 * Selection of the goods in a block: `num` goods from "all" or from a "category", or the "custom"
 * goods in `goods_ids`.
 */
interface GoodsSelection {
  source?: 'all' | 'category' | 'custom'
  num?: number
  goods_ids?: number[]
  goods_category?: number | string
}
type EmitVisibility = (event: 'update:componentIsShow', isShown: boolean) => void

/** Loads the goods that the block's settings select. Without any goods, the block is hidden. */
export function useBlockGoods<Own>(props: DiyBlock, emit: EmitVisibility, defaultCount = 10) {
  const isPreview = useDiyStore().mode === 'decorate'
  const settings = useBlockSettings<Own & GoodsSelection>(props)
  const load = useLoad(async () => {
    const { source = 'all', num = defaultCount, goods_ids, goods_category } = settings.value
    if (isPreview) return { data: createSamples(Math.min(num, 4)) }
    return getGoodsComponents({
      num,
      ...(source === 'custom' && { goods_ids }),
      ...(source === 'category' && { goods_category }),
    })
  })
  const goods = computed(() => load.data ?? [])
  /** Number of goods that need a placeholder because they are still loading. */
  const loadingCount = computed(() =>
    load.phase === 'loading' ? Number(settings.value.num ?? defaultCount) : 0,
  )
  watchEffect(() =>
    emit('update:componentIsShow', loadingCount.value > 0 || goods.value.length > 0),
  )
  return { settings, goods, loadingCount }
}
