import type { GoodsBrand, GoodsDetail, GoodsFacts, GoodsLabel, OfferedGoods } from '@/api/goods'
import { toFen } from './money'
import { isLoggedIn } from './session'

export interface ShownPrice {
  kind: '' | 'newcomer_price' | 'discount_price' | 'member_price'
  price: string
}

/** What one piece of the chosen variant costs this member, and what kind of price that is. */
export function priceOf({
  goods,
  price,
  sale_price,
  member_price,
  type,
  newcomer_price,
}: OfferedGoods): ShownPrice {
  if (type === 'newcomer_discount' && newcomer_price)
    return { kind: 'newcomer_price', price: newcomer_price }
  const differs = (other = '') => toFen(other) !== toFen(price)
  if (goods.is_discount && differs(sale_price))
    return { kind: 'discount_price', price: sale_price || price }
  if (goods.member_discount && isLoggedIn() && differs(member_price))
    return { kind: 'member_price', price: member_price || price }
  return { kind: '', price }
}

/** The labels of a goods item; its brand is drawn as the first of them. */
export const withBrand = (brand?: GoodsBrand, labels?: GoodsLabel[] | null): GoodsLabel[] => [
  ...(brand?.brand_name ? [{ label_name: brand.brand_name, color_json: brand.color_json }] : []),
  ...(labels ?? []),
]

/** Makes another variant the one that is looked at. */
export const chooseSku = (detail: GoodsDetail, sku_id: number) =>
  Object.assign(
    detail,
    detail.skuList.find(sku => sku.sku_id === sku_id),
  )

/** What is handed over against a code is bought at once, and so is a newcomer's offer: the cart does not know its price. */
export const canJoinCart = ({ goods_type, virtual_receive_type }: GoodsFacts, offer?: string) =>
  offer !== 'newcomer_discount' && (goods_type === 'real' || virtual_receive_type !== 'verify')
