import { defineGoodsBlock } from '@/hooks/useGoodsPage'
import { useGoodsDetailStore, type ShopGoodsDetail } from '../stores/goodsDetailStore'

/** Sample goods for the preview of a page layout. */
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

export const useGoodsBlock = defineGoodsBlock(useGoodsDetailStore, sample)
