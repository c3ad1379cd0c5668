/*
 * Prices an order before it is placed, lists the coupons and stores to choose from, and creates
 * the order. `calculate` is the core: the preview returns its result, and the final request runs
 * it again on the submitted data, so both follow the same rules. Each calculation leaves the cost
 * of its goods in `checkout.keys`, where the coupon list looks it up by `order_key`. Amounts are
 * added and compared in fen and turned back into yuan for the replies.
 */
import type { DeliveryType, OrderCalculation, OrderCoupon, PickupStore } from '../src/api/checkout'
import { endpoints } from '../src/config/endpoints'
import { fromFen, toFen } from '../src/utils/money'
import { addressesOf, ownAddress } from './addresses'
import { cartLines, checkNumber, removeCartLines, totalOf } from './cart'
import { api, dateText, daysAgo, demand, ok, params, picture, refuse, seeded } from './core'
import { findSku, priceOf } from './goods'
import { randomKey, signedInMember, type Member } from './member'
import { addOrder, markPaid, orderGoods } from './orders'

/**
 * Valid for 30 days in all: created three days ago, expiring 27 days from now, as a negative
 * argument of `daysAgo` lies in the future.
 */
const coupon = (id: number, title: string, price: number, min: number) => ({
  id, member_id: 1001, title, price: price.toFixed(2), min_condition_money: min.toFixed(2), create_time: dateText(daysAgo(3)), expire_time: dateText(daysAgo(-27)),
})

/**
 * A used coupon is removed from this list, and a reset brings it back.
 */
export const checkout = seeded(() => ({
  coupons: [coupon(1, '满100减10元', 10, 100), coupon(2, '新人立减5元', 5, 0), coupon(3, '大额满减券', 80, 800)],
  /** What the goods of each calculation cost, in fen. */
  keys: {} as Record<string, number>,
}))

/** Goods whose price drops by itself: the washing liquid to nothing. */
const goodsCoupons: Record<string, string> = { 101: '5.00', 132: '0.01' }
/** Heavy goods cost extra to ship. */
const freight: Record<string, number> = { 114: 15, 121: 12 }

/**
 * The distances are fixed; they do not depend on where the member is.
 */
const stores: PickupStore[] = [
  { store_id: 1, store_name: '岚栖优选·文三路店', store_mobile: '0571-88001234', full_address: '浙江省杭州市西湖区文三路 100 号', trade_time: '周一至周日 09:00-21:00', distance: 860 },
  { store_id: 2, store_name: '岚栖优选·城西银泰店', store_mobile: '0571-88005678', full_address: '浙江省杭州市拱墅区丰潭路 380 号', trade_time: '周一至周日 10:00-22:00', distance: 3260 },
]

/** Why an order of these goods may not use a coupon; empty when it may. */
const refusal = (given: { min_condition_money: string }, goods: number) =>
  goods < toFen(given.min_condition_money) ? `订单商品金额未满${Number(given.min_condition_money)}元` : ''

/**
 * Checks the chosen goods and works out delivery, coupon and total. It stores a new key but
 * changes neither stock, cart nor coupons, so a preview can be repeated at will.
 */
function calculate(member: Member, order: Record<string, any>) {
  // Goods come either from the cart or directly from a goods page. `Object.values` accepts a list
  // as well as an object with index keys.
  const chosen = order.cart_ids ? cartLines(member.member_id, Object.values(order.cart_ids)) : (Object.values(order.sku_data ?? {}) as { sku_id: string; num: string }[])
  const lines = chosen.map(({ sku_id, num }) => ({ sku_id: Number(sku_id), num: Number(num) }))
  demand(lines.length, '请选择要购买的商品')
  lines.forEach(({ sku_id, num }) => checkNumber(sku_id, num))
  const goods = lines.map(({ sku_id, num }) => ({ ...findSku(sku_id)!, num }))
  // The first label of the goods decides which zone they belong to, and one order may hold a
  // single zone.
  demand(new Set(goods.map(one => one.goods.label_ids[0])).size === 1, '不同专区不能同时下单')

  // A union, not an intersection: a delivery type offered by just one of the goods is listed too.
  // `not_support_delivery` below marks the goods that lack the chosen type.
  const types = Object.assign({}, ...goods.map(one => one.goods.delivery_type_list)) as Record<DeliveryType, { name: string }>
  const { delivery_type: asked, take_address_id, take_store_id } = order.delivery ?? {}
  // A missing or unavailable choice falls back to the first type. The result is empty if the goods
  // offer none.
  const delivery_type = (asked in types ? asked : (Object.keys(types)[0] ?? '')) as DeliveryType | ''
  // Without a chosen address the member's first one is taken. Local delivery needs coordinates, so
  // it skips addresses that have no latitude.
  const address = Number(take_address_id)
    ? ownAddress(member, take_address_id)
    : addressesOf(member).find(({ lat }) => delivery_type !== 'local_delivery' || lat)
  const store = stores.find(({ store_id }) => store_id === Number(take_store_id))

  const total = totalOf(lines)
  const fen = toFen(total.order_money)
  const used = Number(order.discount?.coupon_id) ? checkout.coupons.find(({ id, member_id }) => id === Number(order.discount.coupon_id) && member_id === member.member_id) : undefined
  // Passes when no coupon was requested. A requested one must belong to the member and reach its
  // minimum; otherwise the request is refused instead of quietly charging the full price.
  demand(!Number(order.discount?.coupon_id) || (used && !refusal(used, fen)), '优惠券不可用')
  // The express surcharge counts once per line, whatever the quantity: three pieces of goods 114
  // and one of 121 cost 15 + 12 = 27 yuan.
  const ways: Record<string, number> = { local_delivery: 6, store: 0, express: goods.reduce((sum, one) => sum + (freight[one.goods.goods_id] ?? 0), 0) }
  const delivery_money = ways[delivery_type] ?? 0

  const order_key = randomKey()
  // Stored before coupon and shipping, because the minimum of a coupon refers to the goods alone.
  checkout.keys[order_key] = fen
  // The coupon can lower the goods to zero but never pays for shipping: goods for 3.00 with the 5
  // yuan coupon and local delivery still cost 6.00.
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
      order_money: fromFen(Math.max(0, fen - toFen(used?.price)) + toFen(delivery_money)),
      has_goods_types: ['real'],
    },
    delivery: {
      delivery_type,
      delivery_type_list: Object.fromEntries(Object.entries(types).map(([key, { name }]) => [key, { key: key as DeliveryType, name }])),
      take_address: address ?? {},
      take_store: store ?? {},
    },
    discount: { coupon: used && { title: used.title } },
  }
  return { calculation, lines, used, address, store, goods_money: total.goods_money }
}

api.get('/shop/order_create/calculate', async c => ok(c, calculate(signedInMember(c), await params(c)).calculation))
api.get('/shop/order_create/coupon', async c => {
  const { member_id } = signedInMember(c)
  // Keys are lost on a reset. A stored cost of 0 is valid, which is why only a missing entry is
  // refused.
  const goods = checkout.keys[(await params(c)).order_key] ?? refuse('订单信息已失效')
  // Coupons that do not apply stay in the list, with the reason in `error`.
  const list: OrderCoupon[] = checkout.coupons.filter(one => one.member_id === member_id)
    .map(one => ({ ...one, is_normal: !refusal(one, goods), error: refusal(one, goods) }))
  return ok(c, list)
})
api.get('/shop/order_create/store', async c => {
  const { latlng } = await params(c)
  // Without the member's position the distance is undefined and so disappears from the JSON reply.
  return ok(c, stores.map(store => ({ ...store, distance: Number(latlng?.lat) ? store.distance : undefined })))
})
api.get(`/${endpoints.invoiceSettings}`, c => ok(c, { is_open: 1 }))

api.get('/saas_supply_chain/getSupplyGoodsCoupon', async c => {
  const { goods_id } = await params(c)
  // The ID of the goods also serves as the ID of their coupon.
  return ok(c, { data: goodsCoupons[goods_id] ? [{ coupon_id: Number(goods_id), money: goodsCoupons[goods_id] }] : [] })
})
api.get('/saas_supply_chain/cart/getGoodsdDelivery', async c => {
  const fee = freight[(await params(c)).goods_id]
  return ok(c, fee ? [{ text: `<p>本商品较重，每单加收 <strong>${fee} 元</strong>物流费用。</p><p>新疆、西藏等地区暂不发货。</p>` }] : [])
})

// Creates the order. Every check runs before the first change, so a refused request leaves stock,
// cart and coupons untouched.
api.post('/saas_supply_chain/order/detail', async c => {
  const member = signedInMember(c)
  const order = await params(c)
  const { calculation: { basic, delivery, goods_data }, lines, used, address, store, goods_money } = calculate(member, order)
  demand(delivery.delivery_type, '商家尚未配置配送方式')
  // The preview merely flags these goods; here they block the order.
  demand(!Object.values(goods_data).some(one => one.not_support_delivery), '部分商品不支持当前所选配送方式')
  // Pickup needs a store, any other delivery type an address.
  demand(delivery.delivery_type === 'store' ? store : address, delivery.delivery_type === 'store' ? '请选择自提点' : '请选择收货地址')
  // Deducted once per SKU, not per piece: three pieces of one SKU of goods 101 save 5 yuan, two
  // different SKUs save 10.
  const off = Object.values(goods_data).reduce((sum, { goods_id }) => sum + toFen(goodsCoupons[goods_id]), 0)
  const order_money = fromFen(Math.max(0, toFen(basic.order_money) - off))

  // The discount is what remains after the final amount is subtracted from goods plus shipping, so
  // the amounts always add up. Goods for 120 with 15 shipping, the 10 yuan coupon and 5 off cost
  // 120, and the discount is 15.
  const created = addOrder({
    member_id: member.member_id,
    trade_type: 'supply',
    goods: lines.map(({ sku_id, num }) => orderGoods(sku_id, num)),
    goods_money,
    delivery_money: basic.delivery_money,
    discount_money: fromFen(toFen(goods_money) + toFen(basic.delivery_money) - toFen(order_money)),
    order_money,
    more: {
      delivery_type: delivery.delivery_type,
      taker_name: store ? member.nickname : address?.name,
      taker_mobile: store ? member.mobile : address?.mobile,
      taker_full_address: address?.full_address ?? '',
      taker_address: address?.address ?? '',
      taker_latitude: address?.lat,
      taker_longitude: address?.lng,
      store: store && { ...store, store_logo: picture('icon', 'building-store') },
      member_remark: order.member_remark,
      invoice: order.invoice,
    },
  })
  for (const { sku_id, num } of lines) findSku(sku_id)!.sku.stock -= num
  if (order.cart_ids) removeCartLines(member.member_id, order.cart_ids)
  // Compares by identity; if no coupon was used, all of them stay.
  checkout.coupons = checkout.coupons.filter(one => one !== used)
  // Nothing is left to pay, so no payment would ever move this order on.
  if (!toFen(order_money)) markPaid(created, 'free', '无需支付')
  const { order_id, order_no, trade_type } = created
  return ok(c, { order_id, trade_type, supply_info: { order_no, dcp_money: '', token_money: '' } })
})
