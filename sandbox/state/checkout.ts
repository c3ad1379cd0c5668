import type { ShopCheckoutGoods, ShopOrderCalculation } from '../../src/addon/shop/api/checkout'
import type {
  DeliveryType,
  ImpulseBuyChoice,
  LocalDeliverySettings,
  OrderCalculation,
  OrderRequest,
  PickupStore,
} from '../../src/api/checkout'
import { fromFen, toFen } from '../../src/utils/money'
import { demand, randomKey, seeded } from '../basics'
import { picture } from '../pictures'
import { addOnCost, findAddOn } from './add-ons'
import { addressesOf, ownAddress } from './addresses'
import { cartLines, demandStock, cartPromotion, removeCartLines, cartTotal } from './cart'
import { usableCoupons } from './coupons'
import { findSku, priceOf } from './goods'
import type { Member } from './members'
import { newcomerPrices } from './offers'
import { addOrder, markPaid, type Order, orderLine, orders } from './orders'

/** Price of the goods in each calculation, in fen. Coupons are checked against it. */
export const calculations = seeded((): Record<string, number> => ({}))

/** Shipping surcharge for heavy goods, in yuan, by goods ID. */
export const freightSurcharges: Record<string, number> = { 114: 15, 121: 12 }

const hours = (start_time: number, end_time: number) => [
  { start_time: start_time * 3600, end_time: end_time * 3600 },
]
export const stores: PickupStore[] = [
  {
    store_id: 1,
    store_name: '岚栖优选·文三路店',
    store_mobile: '0571-88001234',
    full_address: '浙江省杭州市西湖区文三路 100 号',
    trade_time: '周一至周日 09:00-21:00',
    distance: 860,
    time_interval: 60,
    time_week: ['1', '2', '3', '4', '5', '6', '0'],
    trade_time_json: hours(9, 21),
  },
  {
    store_id: 2,
    store_name: '岚栖优选·城西银泰店',
    store_mobile: '0571-88005678',
    full_address: '浙江省杭州市拱墅区丰潭路 380 号',
    trade_time: '周末 10:00-12:00 14:00-22:00',
    distance: 3260,
    time_interval: 30,
    time_week: ['6', '0'],
    trade_time_json: [...hours(10, 12), ...hours(14, 22)],
  },
]
export const localDelivery = seeded((): LocalDeliverySettings => ({
  time_is_open: 1,
  time_type: 0,
  time_week: '',
  time_interval: 60,
  delivery_time: hours(8, 22),
  most_day: 3,
  advance_day: 0,
}))

/** Forms that the buyer must fill in, by goods ID: for single items, and for the whole order. */
const goodsForms: Record<number, number> = { 120: 140 }
const orderForms: Record<number, number> = { 164: 141 }

/**
 * Returns why an order may not use a coupon; empty if it may. `goods` is the price of the goods in
 * fen.
 */
export const couponRefusal = (coupon: { min_condition_money: string }, goods: number) =>
  goods < toFen(coupon.min_condition_money)
    ? `订单商品金额未满${Number(coupon.min_condition_money)}元`
    : ''

/**
 * Returns the delivery method and the recipient. By default, these are the first method and the
 * default address.
 */
export function chooseDelivery(
  member: Member,
  order: Record<string, any>,
  types: Partial<Record<DeliveryType, { name: string }>>,
): OrderCalculation['delivery'] {
  const { delivery_type: asked, take_address_id, take_store_id } = order.delivery ?? {}
  const delivery_type = (asked in types ? asked : (Object.keys(types)[0] ?? '')) as
    | DeliveryType
    | ''
  const address = Number(take_address_id)
    ? ownAddress(member, take_address_id)
    : addressesOf(member).find(({ lat }) => delivery_type !== 'local_delivery' || lat)
  const store = stores.find(({ store_id }) => store_id === Number(take_store_id))
  return {
    delivery_type,
    delivery_type_list: Object.fromEntries(
      Object.entries(types).map(([key, { name }]) => [key, { key: key as DeliveryType, name }]),
    ),
    take_address: address ?? {},
    take_store: store ?? {},
  }
}

export function calculateOrder(member: Member, order: Record<string, any>) {
  const chosen = order.cart_ids
    ? cartLines(member.member_id, Object.values(order.cart_ids))
    : (Object.values(order.sku_data ?? {}) as { sku_id: string; num: string }[])
  const lines = chosen.map(({ sku_id, num }) => ({ sku_id: Number(sku_id), num: Number(num) }))
  demand(lines.length, '请选择要购买的商品')
  lines.forEach(({ sku_id, num }) => demandStock(sku_id, num))
  const isNewcomer = order.extend_data?.activity_type === 'newcomer_discount'
  const bought = lines.map(({ sku_id, num }) => {
    const found = findSku(sku_id)!
    const price = priceOf(found.sku)
    const newcomer_price = isNewcomer ? newcomerPrices[found.goods.goods_id] : undefined
    const off = newcomer_price ? toFen(price) - toFen(newcomer_price) : 0
    return {
      ...found,
      num,
      price,
      fen: toFen(price) * num - off,
      extend: newcomer_price ? { is_newcomer: 1, newcomer_price } : undefined,
    }
  })
  demand(new Set(bought.map(line => line.goods.label_ids[0])).size === 1, '不同专区不能同时下单')
  const added = (Object.values(order.impulse_buy_goods ?? {}) as ImpulseBuyChoice[]).map(
    ({ impulse_buy_goods_id, num }) => {
      const offer = findAddOn(impulse_buy_goods_id)
      demand(Number(num) <= offer.stock, '商品库存不足')
      return {
        ...findSku(offer.sku_id)!,
        num: Number(num),
        price: offer.impulse_buy_price,
        fen: addOnCost(offer, Number(num)),
        extend: { is_impulse_buy: 1 },
      }
    },
  )

  const delivery = chooseDelivery(
    member,
    order,
    Object.assign({}, ...bought.map(line => line.goods.delivery_type_list)),
  )
  const { delivery_type } = delivery
  const ways: Record<string, number> = {
    local_delivery: 6,
    store: 0,
    express: bought.reduce((sum, line) => sum + (freightSurcharges[line.goods.goods_id] ?? 0), 0),
  }
  const delivery_money = toFen(ways[delivery_type])

  const total = cartTotal(lines)
  const goods_money = [...bought, ...added].reduce((sum, { fen }) => sum + fen, 0)
  /** Amount that a coupon can reduce, in fen. */
  const due = bought.reduce((sum, { fen }) => sum + fen, 0) - toFen(total.promotion_money)
  const coupon_id = Number(order.discount?.coupon_id)
  const coupon = usableCoupons(member.member_id).find(({ own }) => own.id === coupon_id)
  demand(!coupon_id || (coupon && !couponRefusal(coupon, due)), '优惠券不可用')
  const coupon_money = Math.min(due, toFen(coupon?.price))

  const rule = cartPromotion.rule_json[total.match_list[0]?.level]
  const entry = ({
    sku,
    goods,
    num,
    price,
    extend,
  }: (typeof bought | typeof added)[number]): ShopCheckoutGoods => ({
    goods_id: goods.goods_id,
    sku_id: sku.sku_id,
    goods: {
      goods_name: goods.goods_name,
      label_ids: goods.label_ids,
      unit: goods.unit,
      form_id: goodsForms[goods.goods_id],
    },
    sku_image: sku.sku_image,
    sku_name: sku.sku_name,
    price,
    num,
    not_support_delivery: !!delivery_type && !(delivery_type in (goods.delivery_type_list ?? {})),
    manjian_info:
      rule && cartPromotion.goods.includes(goods.goods_id)
        ? {
            condition_type: cartPromotion.condition_type,
            rule,
            manjian_name: cartPromotion.manjian_name,
          }
        : {},
    ...extend,
  })
  const order_key = randomKey()
  calculations[order_key] = due
  const calculation: ShopOrderCalculation = {
    order_key,
    goods_data: Object.fromEntries([
      ...bought.map(line => [line.sku.sku_id, entry(line)]),
      ...added.map(line => [`add-on ${line.sku.sku_id}`, entry(line)]),
    ]),
    gift_goods: Object.fromEntries(
      (rule?.goods ?? []).map(({ goods_name, ...gift }) => [
        gift.goods_id,
        { ...gift, sku_id: gift.goods_id * 10, goods: { goods_name } },
      ]),
    ),
    basic: {
      goods_money: fromFen(goods_money),
      delivery_money: fromFen(delivery_money),
      coupon_money: fromFen(coupon_money),
      manjian_discount_money: total.promotion_money,
      order_money: fromFen(
        goods_money - toFen(total.promotion_money) - coupon_money + delivery_money,
      ),
      has_goods_types: [...new Set(bought.map(line => line.goods.goods_type))],
    },
    delivery,
    discount: { coupon: coupon && { title: coupon.title } },
    form_id: bought.map(line => orderForms[line.goods.goods_id]).find(Boolean),
  }
  return { calculation, lines: [...bought, ...added], coupon }
}

/** Returns the recipient, address and delivery time in the format in which orders store them. */
export function deliveryFields(
  member: Member,
  { delivery, basic }: OrderCalculation,
  { delivery: asked, ...order }: Partial<OrderRequest>,
) {
  const { take_address: address, take_store, delivery_type } = delivery
  const notes = {
    order_key: order.order_key,
    member_remark: order.member_remark,
    invoice: order.invoice,
  }
  if (!basic.has_goods_types.includes('real')) return { ...notes, delivery_type: 'virtual' }
  const store = delivery_type === 'store' && take_store.store_id ? take_store : undefined
  demand(delivery_type, '商家尚未配置配送方式')
  demand(
    delivery_type === 'store' ? store : address.id,
    delivery_type === 'store' ? '请选择自提点' : '请选择收货地址',
  )
  return {
    ...notes,
    delivery_type,
    taker_name: store ? asked?.taker_name || member.nickname : address.name,
    taker_mobile: store ? asked?.taker_mobile || member.mobile : address.mobile,
    taker_full_address: address.full_address ?? '',
    taker_address: address.address ?? '',
    taker_latitude: address.lat,
    taker_longitude: address.lng,
    store: store && { ...store, store_logo: picture('icon', '🏪') },
    buyer_ask_delivery_time:
      delivery_type === 'local_delivery' && asked?.local_delivery_type !== 'subscribe'
        ? ''
        : asked?.buyer_ask_delivery_time,
  }
}

/**
 * Returns the order that was already created with this key. If the app repeats a request whose
 * response was lost, this prevents a second order.
 */
export const findRepeatedOrder = ({ member_id }: Member, { order_key }: OrderRequest) =>
  orders.list.find(
    order => order.member_id === member_id && order_key && order.more.order_key === order_key,
  )

/** Creates an order. `off` returns the automatic discount of a goods item, in fen. */
export function createOrder(
  member: Member,
  trade_type: string,
  order: OrderRequest,
  off: (goods_id: number) => number = () => 0,
): Order {
  const made = findRepeatedOrder(member, order)
  if (made) return made
  const { calculation, lines, coupon } = calculateOrder(member, order)
  const { basic, goods_data, gift_goods = {} } = calculation
  demand(
    !Object.values(goods_data).some(item => item.not_support_delivery),
    '部分商品不支持当前所选配送方式',
  )
  const price =
    toFen(basic.order_money) - lines.reduce((sum, { goods }) => sum + off(goods.goods_id), 0)
  const order_money = fromFen(Math.max(0, price))

  const created = addOrder({
    member_id: member.member_id,
    trade_type,
    goods: [
      ...lines.map(({ sku, num, fen, extend, ...line }) => ({
        ...orderLine(sku.sku_id, num),
        price: line.price,
        goods_money: fromFen(fen),
        extend,
      })),
      ...Object.values(gift_goods).map(({ sku_id, num }) => ({
        ...orderLine(sku_id, num),
        price: '0.00',
        goods_money: '0.00',
        is_gift: 1,
      })),
    ],
    goods_money: basic.goods_money,
    delivery_money: basic.delivery_money,
    discount_money: fromFen(
      toFen(basic.goods_money) + toFen(basic.delivery_money) - toFen(order_money),
    ),
    order_money,
    more: {
      ...deliveryFields(member, calculation, order),
      coupon_money: basic.coupon_money,
      manjian_discount_money: basic.manjian_discount_money,
    },
  })
  for (const { sku, num } of lines) sku.stock -= num
  if (order.cart_ids) removeCartLines(member.member_id, order.cart_ids)
  if (coupon) Object.assign(coupon.own, { is_used: true, order_id: created.order_id })
  if (!toFen(order_money)) markPaid(created, 'free', '无需支付')
  return created
}
