import { computed, watchEffect } from 'vue'
import { getGoodsComponents, type SupplyGoods } from '@/api/goods'
import { useLoad } from '@/hooks/useLoad'
import { useDiyStore } from '@/stores/diy'
import { useBlockSettings, type DiyBlock } from '@/utils/diy'

const sample: SupplyGoods = {
  goods_id: 0,
  goods_name: '商品名称',
  goods_cover: '',
  area_name: '',
  price: '99.00',
  old_price: '199.00',
}
/**
 * Selection of the goods in a block: `num` goods from "all" or from a "category", or the "custom"
 * goods in `goods_ids`.
 */
interface Choice {
  source?: 'all' | 'category' | 'custom'
  num?: number
  goods_ids?: number[]
  goods_category?: number | string
}
type Tell = (event: 'update:componentIsShow', isShown: boolean) => void

/** Loads the goods that the block's settings select. Without any goods, the block is hidden. */
export function useBlockGoods<Own>(props: DiyBlock, tell: Tell, most = 10) {
  const isPreview = useDiyStore().mode === 'decorate'
  const settings = useBlockSettings<Own & Choice>(props)
  const load = useLoad(async () => {
    const { source = 'all', num = most, goods_ids, goods_category } = settings.value
    if (isPreview)
      return {
        data: Array.from({ length: Math.min(num, 4) }, (_, goods_id) => ({ ...sample, goods_id })),
      }
    return getGoodsComponents({
      num,
      ...(source === 'custom' && { goods_ids }),
      ...(source === 'category' && { goods_category }),
    })
  })
  const goods = computed(() => load.data ?? [])
  /** Number of goods that are still loading. */
  const awaited = computed(() =>
    load.phase === 'loading' ? Number(settings.value.num ?? most) : 0,
  )
  watchEffect(() => tell('update:componentIsShow', awaited.value + goods.value.length > 0))
  return { settings, goods, awaited }
}
