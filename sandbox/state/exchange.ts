/*
 * Turns a table of goods IDs and point prices into seeded offers. An offer's ID is its row's
 * position, so a row inserted higher up renumbers those below. Lookups join an offer to its
 * catalogue goods, and the list entry is built from the same pair.
 */
import type { ExchangeGoodsItem } from '../../src/addon/shop/api/exchange'
import { refuse, seeded } from '../basics'
import { findGoods } from './goods'

/** Goods ID, price in points, and additional price in yuan. */
const offers: [goods_id: number, point: number, price?: string][] = [
  [108, 450],
  [101, 300, '38.00'],
  [118, 390],
  [115, 299],
  [136, 260],
  [103, 200, '39.00'],
  [138, 450],
  [144, 299],
  [148, 680],
  [150, 390],
  [155, 490],
  [156, 199],
  [157, 328],
  [159, 590],
  [160, 300, '25.00'],
  [163, 420],
  [104, 499],
  [114, 360],
  [145, 350],
  [107, 600, '69.00'],
  [153, 500, '49.00'],
  [139, 480],
  [158, 800, '49.00'],
  [154, 850],
]

/** Goods that can be bought with points. */
export const exchange = seeded(() => ({
  goods: offers.map(([goods_id, point, price = '0.00'], index) => ({
    id: index + 1,
    goods_id,
    point,
    price,
    total_exchange_num: (goods_id * 29) % 90,
  })),
}))
export function findExchangeGoods(id: unknown) {
  // An ID that isn't numeric becomes NaN, which equals no offer's ID, so it is refused like an
  // unknown one.
  const offer = exchange.goods.find(other => other.id === Number(id)) ?? refuse('积分商品不存在')
  // Each `goods_id` in the table must exist in the catalogue, or `goods` is undefined here.
  return { ...offer, goods: findGoods(offer.goods_id)! }
}

/** Returns the list entry for goods that can be bought with points. */
export function exchangeGoodsEntry({
  goods_id,
  ...offer
}: (typeof exchange.goods)[number]): ExchangeGoodsItem {
  const { goods, label_info } = findGoods(goods_id)!.detail
  // Shown only if the goods ID is divisible by 4: 108 has the brand, 101 doesn't.
  const brand = {
    brand_name: '岚栖',
    color_json: { text_color: '#fff', bg_color: '#333', border_color: '#333' },
  }
  return {
    ...offer,
    names: goods.goods_name,
    sub_title: goods.sub_title,
    goods_cover_thumb_mid: goods.goods_cover_thumb_mid,
    goods_brand: goods_id % 4 ? undefined : brand,
    goods_label: label_info.slice(0, 1),
  }
}
