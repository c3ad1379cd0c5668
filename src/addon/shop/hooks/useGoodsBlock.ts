import { computed, watchEffect } from 'vue'
import { usePage } from '@/platform/page'
import { topPage } from '@/platform/pages'
import { useDiyStore } from '@/stores/diy'
import { useGoodsDetailStore, type ShopGoodsDetail } from '../stores/goodsDetailStore'

/** What the blocks show while a design is previewed without goods. */
const sample = {
  goods_id: 0,
  sku_id: 0,
  sku_name: '',
  sku_image: '',
  sku_spec_format: '规格',
  price: '99.00',
  sale_price: '99.00',
  member_price: '99.00',
  market_price: '',
  stock: 9,
  skuList: [],
  label_info: [{ label_name: '商品标签' }],
  goodsSpec: [{ spec_name: '规格', spec_values: [] }],
  service: [{ service_name: '商品服务', desc: '' }],
  isOpenSkuBuy: false,
  skuBuyType: '',
  isOpenSharePoster: false,
  goods: {
    goods_id: 0,
    goods_name: '商品名称',
    sub_title: '商品副标题',
    goods_cover_thumb_mid: '',
    goods_image: [''],
    goods_type: 'real',
    status: 1,
    sale_num: 0,
    unit: '件',
    is_discount: 0,
    member_discount: '',
    supply_chain_goods: { tag: 1 },
    goods_category: 0,
    label_ids: [],
    delivery_type_list: [],
    goods_desc: '<p>商品详情</p>',
  },
} satisfies ShopGoodsDetail

type Tell = (event: 'update:componentIsShow', isShown: boolean) => void

/** The goods for a block of the detail page. The block shows itself once they are there and it has something to say of them. */
export function useGoodsBlock(tell: Tell, hasContent: (detail: ShopGoodsDetail) => unknown = () => true) {
  const page = usePage()
  const diy = useDiyStore()
  const goods = useGoodsDetailStore()
  // Below another goods page a block keeps to its own.
  const detail = computed<ShopGoodsDetail | undefined>(before => {
    if (diy.mode === 'decorate') return sample
    return topPage() === page && goods.goodsDetail.goods ? (goods.goodsDetail as ShopGoodsDetail) : before
  })
  watchEffect(() => tell('update:componentIsShow', !!detail.value && !!hasContent(detail.value)))

  return {
    detail,
    buy: (skuBuyType: ShopGoodsDetail['skuBuyType'] = '') => goods.setGoodsDetail({ skuBuyType, isOpenSkuBuy: true }),
    share: () => goods.setGoodsDetail({ isOpenSharePoster: true }),
    set: goods.setGoodsDetail,
  }
}
