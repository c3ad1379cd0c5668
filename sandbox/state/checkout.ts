import type { DeliveryType, OrderCalculation, PickupStore } from '../../src/api/checkout'
import { fromFen, toFen } from '../../src/utils/money'
import { demand, randomKey, seeded } from '../basics'
import { addressesOf, ownAddress } from './addresses'
import { cartLines, checkNumber, totalOf } from './cart'
import { usableCoupons } from './coupons'
import { findSku, priceOf } from './goods'
import type { Member } from './members'

/** What the goods of each calculation cost, in fen. */
export const calculations = seeded((): Record<string, number> => ({}))

/** Heavy goods cost extra to ship. */
export const freight: Record<string, number> = { 114: 15, 121: 12 }

export const stores: PickupStore[] = [
  { store_id: 1, store_name: '岚栖优选·文三路店', store_mobile: '0571-88001234', full_address: '浙江省杭州市西湖区文三路 100 号', trade_time: '周一至周日 09:00-21:00', distance: 860 },
  { store_id: 2, store_name: '岚栖优选·城西银泰店', store_mobile: '0571-88005678', full_address: '浙江省杭州市拱墅区丰潭路 380 号', trade_time: '周一至周日 10:00-22:00', distance: 3260 },
]

/** Why an order of these goods may not use a coupon; empty when it may. */
export const couponRefusal = (coupon: { min_condition_money: string }, goods: number) =>
  goods < toFen(coupon.min_condition_money) ? `订单商品金额未满${Number(coupon.min_condition_money)}元` : ''

export function calculate(member: Member, order: Record<string, any>) {
  const chosen = order.cart_ids ? cartLines(member.member_id, Object.values(order.cart_ids)) : (Object.values(order.sku_data ?? {}) as { sku_id: string; num: string }[])
  const lines = chosen.map(({ sku_id, num }) => ({ sku_id: Number(sku_id), num: Number(num) }))
  demand(lines.length, '请选择要购买的商品')
  lines.forEach(({ sku_id, num }) => checkNumber(sku_id, num))
  const goods = lines.map(({ sku_id, num }) => ({ ...findSku(sku_id)!, num }))
  demand(new Set(goods.map(one => one.goods.label_ids[0])).size === 1, '不同专区不能同时下单')

  const types = Object.assign({}, ...goods.map(one => one.goods.delivery_type_list)) as Record<DeliveryType, { name: string }>
  const { delivery_type: asked, take_address_id, take_store_id } = order.delivery ?? {}
  const delivery_type = (asked in types ? asked : (Object.keys(types)[0] ?? '')) as DeliveryType | ''
  const address = Number(take_address_id)
    ? ownAddress(member, take_address_id)
    : addressesOf(member).find(({ lat }) => delivery_type !== 'local_delivery' || lat)
  const store = stores.find(({ store_id }) => store_id === Number(take_store_id))

  const total = totalOf(lines)
  const fen = toFen(total.order_money)
  const coupon_id = Number(order.discount?.coupon_id)
  const coupon = usableCoupons(member.member_id).find(({ own }) => own.id === coupon_id)
  demand(!coupon_id || (coupon && !couponRefusal(coupon, fen)), '优惠券不可用')
  const ways: Record<string, number> = { local_delivery: 6, store: 0, express: goods.reduce((sum, one) => sum + (freight[one.goods.goods_id] ?? 0), 0) }
  const delivery_money = ways[delivery_type] ?? 0

  const order_key = randomKey()
  calculations[order_key] = fen
  const calculation: OrderCalculation = {
    order_key,
    goods_data: Object.fromEntries(goods.map(({ sku, goods: info, num }) => [sku.sku_id, {
      goods_id: info.goods_id,
      sku_id: sku.sku_id,
      goods: { goods_name: info.goods_name, label_ids: info.label_ids },
      sku_image: sku.sku_image,
      sku_name: sku.sku_name,
      price: priceOf(sku),
      num,
      not_support_delivery: !!delivery_type && !(delivery_type in (info.delivery_type_list ?? {})),
    }])),
    basic: {
      goods_money: total.goods_money,
      delivery_money: fromFen(toFen(delivery_money)),
      order_money: fromFen(Math.max(0, fen - toFen(coupon?.price)) + toFen(delivery_money)),
      has_goods_types: ['real'],
    },
    delivery: {
      delivery_type,
      delivery_type_list: Object.fromEntries(Object.entries(types).map(([key, { name }]) => [key, { key: key as DeliveryType, name }])),
      take_address: address ?? {},
      take_store: store ?? {},
    },
    discount: { coupon: coupon && { title: coupon.title } },
  }
  return { calculation, lines, coupon, address, store }
}
