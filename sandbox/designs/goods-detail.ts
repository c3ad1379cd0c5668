/*
 * Registers the layout of the goods detail page in `designs` when the module loads. Each call of
 * `block` merges a component's settings over shared spacing and corners, and the list is stored as
 * a JSON string in display order. The page turns off the usual tab bar and ends with a bottom
 * block of its own.
 */
import type { DiyItem } from '../../src/api/diy'
import { designs } from './index'

const box = { margin: { top: 0, bottom: 10, both: 12 }, topRounded: 8, bottomRounded: 8 }
/**
 * The component name serves as the id, which holds only while no component is used twice on this
 * page.
 */
const block = (componentName: string, settings: Omit<DiyItem, 'id' | 'componentName'> = {}) => ({
  id: componentName,
  componentName,
  ...box,
  ...settings,
})

// The first block sets its side margin and top corners to 0 but keeps the default bottom corners
// of 8.
designs.DIY_SHOP_GOODS_DETAIL = {
  id: 120,
  title: '商品详情',
  mode: 'diy',
  value: JSON.stringify({
    global: { title: '商品详情', pageStartBgColor: '#f6f6f6', bottomTabBar: { isShow: false } },
    value: [
      block('ShopGoodsDetailBasicInfo', { margin: { top: 0, bottom: 10, both: 0 }, topRounded: 0 }),
      block('GoodsCoupon', { style: 'style-1', num: 5, componentStartBgColor: '#fff' }),
      block('ShopGoodsDetailAttr'),
      block('ShopGoodsDetailPurchaseService'),
      block('ShopGoodsDetailEvaluate'),
      block('ShopGoodsDetailSow'),
      block('ShopGoodsDetailDesc'),
      block('ManyGoodsList', {
        headStyle: 'style-1',
        num: 4,
        list: [
          { title: '猜你喜欢', desc: '为你挑选' },
          { title: '数码', desc: '新品到店', goods_category: 6 },
          { title: '食品', desc: '产地直供', goods_category: 7 },
        ],
      }),
      block('Text', {
        text: '积分也能换',
        subTitle: '好物不花钱',
        font: { size: 15, weight: 'bold' },
      }),
      block('ShopExchangeGoods', { num: 2 }),
      block('ShopGoodsDetailBottom', { margin: { top: 0, bottom: 0, both: 0 } }),
    ],
  }),
}
