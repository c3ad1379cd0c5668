/*
 * Builds the list of goods blocks that the page of all blocks adds after its own. `block` gives
 * each one an id from a module counter, and `newcomer` sits on top of it to fill in the long
 * settings that its four styles share. The list is built once, when the module loads, and is
 * exported without being registered as a page.
 */
import type { DiyItem } from '../../src/api/diy'

let blockCount = 0
function block(
  componentName: string,
  settings: Omit<DiyItem, 'id' | 'componentName'> = {},
): DiyItem {
  // Counting up first makes the first id goods-1. Ids follow the order of calls, so the last of
  // the four newcomer blocks is goods-5, and inserting a block above it shifts that number.
  blockCount++
  return {
    id: `goods-${blockCount}`,
    componentName,
    margin: { top: 0, bottom: 10, both: 12 },
    ...settings,
  }
}
/**
 * Spread first in a block's settings, so later keys can replace it. The newcomer blocks set their
 * own gradient instead.
 */
const card = { componentStartBgColor: '#fff', topRounded: 9, bottomRounded: 9 }
const link = (url: string) => ({ name: 'DIY_LINK', url })

/**
 * `ground` holds the start and end colour of the background. `overrides` comes last: 'style-4'
 * replaces the source 'all' with 'custom' and adds four goods ids, while `num` stays 6.
 */
const newcomer = (value: string, ground: [string, string], overrides: Partial<DiyItem> = {}) =>
  block('ShopNewcomer', {
    style: { value },
    source: 'all',
    num: 6,
    textImg: 'addon/shop/diy/newcomer/title.png',
    countDown: {
      numberBg: { startColor: '#d92b0d', endColor: '#ff7a45' },
      numberColor: '#fff',
      otherColor: '#8a2a12',
    },
    componentStartBgColor: ground[0],
    componentEndBgColor: ground[1],
    componentGradientAngle: 'to bottom',
    topRounded: 9,
    bottomRounded: 9,
    topElementRounded: 6,
    bottomElementRounded: 6,
    ...overrides,
  })

/** Page blocks that show goods, one for each type and style. */
export const goodsBlocks: DiyItem[] = [
  block('ShopSearch', { ...card, text: '搜一搜 草莓', elementBgColor: '#f6f6f6' }),
  newcomer('style-1', ['#ffe0d6', '#fff5f1']),
  newcomer('style-2', ['#ffd2c2', '#ffefe9']),
  newcomer('style-3', ['#ffb8a0', '#ffd9cc'], {
    subTitle: {
      text: '领新人券',
      textColor: '#fff',
      startColor: '#d92b0d',
      endColor: '#ff7a45',
      link: link('/addon/shop/pages/coupon/list'),
    },
  }),
  newcomer('style-4', ['#ffe9e2', '#fff5f1'], {
    source: 'custom',
    goods_ids: [1080, 1150, 1360, 1450],
  }),
  block('ShopGoodsRanking', {
    ...card,
    text: '大家都在买',
    more: { text: '全部榜单', link: link('/addon/shop/pages/goods/rank') },
  }),
  block('SingleRecommend', {
    ...card,
    text: '今日主推',
    subTitle: '买手亲自试过',
    source: 'custom',
    goods_ids: [106],
  }),
  block('ShopGoodsRecommend', { ...card, text: '数码好物', source: 'category', goods_category: 6 }),
  block('ShopExchangeInfo', card),
  block('GoodsList', {
    style: 'style-1',
    num: 2,
    btnStyle: { control: true },
    topElementRounded: 9,
    bottomElementRounded: 9,
  }),
  block('GoodsList', {
    style: 'style-3',
    source: 'category',
    goods_category: 7,
    labelStyle: { control: false },
    saleStyle: { control: false },
  }),
  block('GoodsList', {
    style: 'style-2',
    num: 4,
    btnStyle: { control: true },
    labelStyle: { control: true },
    topElementRounded: 12,
    bottomElementRounded: 12,
  }),
]
