import { defineGoodsBlock } from '@/hooks/useGoodsPage'
import { noRequests } from '@/stores/goodsDetail'
import { useSeckillGoodsDetailStore } from '../stores/seckillGoodsDetailStore'

export const useGoodsBlock = defineGoodsBlock(useSeckillGoodsDetailStore, {
  ...noRequests,
  seckill_id: 0,
  time_id: '',
  sku_id: '',
  type: 'seckill',
  barragePlay: false,
  name: '商品名称',
  sub_title: '商品副标题',
  unit: '件',
  goods_cover_thumb_small: '',
  image: [''],
  goods: { goods_desc: '<p>商品详情</p>' },
  defaultSku: {
    sku_id: 0,
    sku_name: '规格',
    price: '99.00',
    seckill_price: '59.00',
    sum_num: 1,
    order_num: 3,
    sum_stock: 10,
  },
  skuList: [],
  service: [{ service_name: '商品服务', desc: '' }],
})
