import { computed, reactive, watch } from 'vue'
import { getDiyInfo, type DiyLayout, type DiyPage } from '@/api/diy'
import { getGoodsDetail, type SupplyGoodsDetail } from '@/api/goods'
import { pageGround, prepareLayout } from '@/hooks/useDiyPage'
import { useLoad } from '@/hooks/useLoad'
import { useTopBarState } from '@/hooks/useTopBarState'
import { onPageScroll, onShow, onUnload, usePage } from '@/platform/page'
import { topPage } from '@/platform/pages'
import { useDiyStore } from '@/stores/diy'
import { resolveImageUrl } from '@/utils/address'
import { redirectWithMessage } from '@/utils/navigation'
import { useGoodsDetailStore, type ShopGoodsDetail } from '../stores/goodsDetailStore'

const readyForBlocks = (data: SupplyGoodsDetail): ShopGoodsDetail => ({
  ...data,
  goods: {
    ...data.goods,
    goods_image: data.goods.goods_image.split(',').filter(Boolean).map(resolveImageUrl),
    delivery_type_list: Object.values(data.goods.delivery_type_list ?? {}),
  },
  isOpenSkuBuy: false,
  skuBuyType: '',
  isOpenSharePoster: false,
})

/** A goods' own blocks show themselves once they have something to say. */
function layoutOf(record: DiyPage): DiyLayout {
  const layout = reactive(prepareLayout(record) ?? { pageMode: 'diy', title: '', global: {}, value: [] })
  for (const item of layout.value) item.componentIsShow = !item.componentName.startsWith('ShopGoodsDetail')
  return layout
}

interface ShownGoods {
  layout: DiyLayout
  detail?: ShopGoodsDetail
}

/** The goods that the page's query names, in the design that comes with them; with an `id`, that design alone. */
export function useShopGoodsDiy() {
  const page = usePage()
  const diy = useDiyStore()
  const goods = useGoodsDetailStore()
  useTopBarState()

  const loaded = useLoad<ShownGoods | undefined>(
    async () => {
      const { goods_id = '', sku_id = '', type = '', id } = page.query
      if (id) {
        const layout = layoutOf((await getDiyInfo({ id, name: 'DIY_SHOP_GOODS_DETAIL' })).data)
        diy.preview(layout)
        return { data: { layout } }
      }
      const { data } = await getGoodsDetail({ goods_id, sku_id, type })
      if (!data?.goods) {
        redirectWithMessage({ title: '找不到该商品', url: '/addon/shop/pages/goods/cart', mode: 'reLaunch' })
        return { data: undefined }
      }
      const layout = layoutOf(data.diy_detail_info!)
      layout.global.goodsParameter = { goods_id, sku_id, type }
      return { data: { layout, detail: reactive(readyForBlocks(data)) } }
    },
    { onShow: true },
  )

  const detail = computed(() => loaded.data?.detail)
  /** The store holds the goods of the page on top, whatever lies below it. */
  const fill = () => void (detail.value && topPage() === page && goods.setGoodsDetail(detail.value, true))
  watch(detail, fill)
  onShow(fill)
  onUnload(goods.removeGoodsDetail)
  onPageScroll(({ scrollTop }) => {
    if (scrollTop > 0) diy.scrollTop = scrollTop
  })

  return { loaded, detail, pageStyle: computed(() => pageGround(loaded.data?.layout.global ?? {})) }
}
