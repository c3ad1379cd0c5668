import { fromFen, toFen } from '../../src/utils/money'
import { refuse, seeded } from '../basics'
import { findSku, priceOf } from './goods'

interface AddOn {
  impulse_buy_goods_id: number
  sku_id: number
  stock: number
  impulse_buy_price: string
  limit_buy: number
}
/** Returns an offer at a third off. Every other offer applies to the first two pieces only. */
function offer(sku_id: number, index: number): AddOn {
  const price = toFen(priceOf(findSku(sku_id)!.sku))
  return {
    impulse_buy_goods_id: index + 1,
    sku_id,
    stock: index === 1 ? 3 : 50,
    impulse_buy_price: fromFen(Math.round((price * 2) / 3)),
    limit_buy: index % 2 ? 0 : 2,
  }
}
/** Goods that can be added to an order at a reduced price. */
export const addOns = seeded(() => ({
  list: [1150, 1220, 1450, 1440, 1480, 1360, 1560].map(offer),
}))
export const findAddOn = (id: unknown) =>
  addOns.list.find(addOn => addOn.impulse_buy_goods_id === Number(id)) ?? refuse('换购商品不存在')

/** Returns the price in fen. Pieces beyond the limit cost the normal price. */
export function addOnCost({ sku_id, impulse_buy_price, limit_buy }: AddOn, num: number) {
  const reducedCount = limit_buy ? Math.min(num, limit_buy) : num
  const normalPrice = toFen(priceOf(findSku(sku_id)!.sku))
  return reducedCount * toFen(impulse_buy_price) + (num - reducedCount) * normalPrice
}
