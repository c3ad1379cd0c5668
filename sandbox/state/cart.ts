import type { ManjianRule } from '../../src/api/cart'
import { fromFen, toFen } from '../../src/utils/money'
import { demand, refuse, seeded } from '../basics'
import { picture } from '../pictures'
import { findSku, priceOf } from './goods'

export interface CartLine {
  id: number
  member_id: number
  goods_id: number
  sku_id: number
  num: number
}

const line = (id: number, sku_id: number, num: number): CartLine => ({
  id,
  member_id: 1001,
  goods_id: Math.floor(sku_id / 10),
  sku_id,
  num,
})

/**
 * The demo member's cart has goods of two sales zones, a line that is out of stock and a line that
 * is no longer on sale.
 */
export const cart = seeded(() => ({
  lines: [line(1, 1010, 1), line(2, 1040, 2), line(3, 1250, 1), line(4, 1230, 1), line(5, 1240, 1)],
}))

/** Returns the member's own cart lines, in the order of the requested IDs. */
export const cartLines = (member_id: number, ids: unknown): CartLine[] =>
  [ids]
    .flat()
    .map(Number)
    .flatMap(id =>
      cart.lines.filter(cartLine => cartLine.id === id && cartLine.member_id === member_id),
    )
export function removeCartLines(member_id: number, ids: unknown) {
  const removed = cartLines(member_id, ids)
  cart.lines = cart.lines.filter(cartLine => !removed.includes(cartLine))
}

export const cartPromotion = {
  goods: [101, 104],
  manjian_name: '满100元减10元，满300元减40元',
  condition_type: 'over_n_yuan',
  rule_json: [
    { limit: 100, is_discount: 1, discount_type: 1, discount_money: 10 },
    {
      limit: 300,
      is_discount: 1,
      discount_type: 1,
      discount_money: 40,
      is_free_shipping: 1,
      is_give_point: 1,
      point: 50,
      is_give_balance: 1,
      balance: 5,
      is_give_goods: 1,
      goods: [
        {
          goods_id: 108,
          sku_image: picture('goods', '☕'),
          goods_name: '不锈钢保温杯 500ml',
          sku_name: '银色',
          num: 1,
        },
      ],
      is_give_coupon: 1,
      coupon: [{ num: 1, coupon_name: '满200减20' }],
    },
  ] as ManjianRule[],
}

/** Calculates the total price, after the discount for reaching a minimum amount. */
export function cartTotal(lines: { sku_id: number; num: number }[]) {
  const pricedLines = lines.map(({ sku_id, num }) => {
    const { sku } = findSku(sku_id) ?? refuse('商品不存在')
    return { sku, fen: toFen(priceOf(sku)) * num }
  })
  const total = pricedLines.reduce((sum, { fen }) => sum + fen, 0)
  const promotedLines = pricedLines.filter(({ sku }) => cartPromotion.goods.includes(sku.goods_id))
  const promotedTotal = promotedLines.reduce((sum, { fen }) => sum + fen, 0)
  /** Index of the highest rule whose minimum is reached; -1 if there is none. */
  const level = cartPromotion.rule_json.findLastIndex(({ limit }) => promotedTotal >= toFen(limit))
  const hasDiscount = level >= 0
  const discount = hasDiscount ? toFen(cartPromotion.rule_json[level].discount_money) : 0
  return {
    goods_money: fromFen(total),
    promotion_money: fromFen(discount),
    order_money: fromFen(total - discount),
    match_list: hasDiscount
      ? promotedLines.map(({ sku }) => ({ goods_id: sku.goods_id, sku_id: sku.sku_id, level }))
      : [],
  }
}

/** Rejects a number of pieces that cannot be bought. */
export function demandStock(sku_id: number, num: number) {
  const { sku, goods } = findSku(sku_id) ?? refuse('商品不存在')
  demand(goods.status === 1, '商品已下架')
  demand(num > 0 && num <= sku.stock, '商品库存不足')
  demand(!goods.is_limit || !goods.max_buy || num <= goods.max_buy, `该商品限购${goods.max_buy}件`)
}

export function addToCart(member_id: number, sku_id: number, num: number) {
  const existing = cart.lines.find(
    cartLine => cartLine.member_id === member_id && cartLine.sku_id === sku_id,
  )
  const total = num + (existing?.num ?? 0)
  demandStock(sku_id, total)
  if (existing) {
    existing.num = total
    return
  }
  const id = Math.max(0, ...cart.lines.map(cartLine => cartLine.id)) + 1
  cart.lines.unshift({ ...line(id, sku_id, total), member_id })
}
