import { getGoodsDetail, type SupplyGoodsDetail } from '@/api/goods'
import { useGoodsPage } from '@/hooks/useGoodsPage'
import { usePage } from '@/platform/page'
import { noRequests } from '@/stores/goodsDetail'
import { resolveImageUrl } from '@/utils/address'
import { useGoodsDetailStore, type ShopGoodsDetail } from '../stores/goodsDetailStore'

/** Converts the server's record to the format that the blocks of the goods page expect. */
const toBlockGoods = (data: SupplyGoodsDetail): ShopGoodsDetail => ({
  ...data,
  goods: {
    ...data.goods,
    goods_image: (data.goods.goods_image ?? '').split(',').filter(Boolean).map(resolveImageUrl),
    delivery_type_list: Object.values(data.goods.delivery_type_list ?? {}),
  },
  // The newcomer price in the goods record applies to the variant in the record (`sku_id`). Another
  // variant only has a newcomer price if the server has sent it with that variant.
  skuList: (data.skuList ?? []).map(sku => {
    const priceInRecord = sku.sku_id === data.sku_id ? data.newcomer_price : undefined
    return { ...sku, newcomer_price: sku.newcomer_price || priceInRecord }
  }),
  ...noRequests,
})

export function useShopGoodsDiy() {
  const page = usePage()
  return useGoodsPage(useGoodsDetailStore(), {
    layoutName: 'DIY_SHOP_GOODS_DETAIL',
    blockPrefix: 'ShopGoodsDetail',
    fallbackPage: '/addon/shop/pages/goods/cart',
    async load() {
      const { goods_id = '', sku_id = '', type = '' } = page.query
      const goodsParameter = { goods_id, sku_id, type }
      const { data } = await getGoodsDetail(goodsParameter)
      if (data?.goods)
        return { detail: toBlockGoods(data), pageRecord: data.diy_detail_info, goodsParameter }
    },
  })
}
