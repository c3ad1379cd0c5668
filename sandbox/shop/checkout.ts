import type * as api from '../../src/addon/shop/api/checkout'
import type { OrderRequest, getOrderCreateLocal } from '../../src/api/checkout'
import type { FilledForm } from '../../src/api/diyForm'
import { fromFen, toFen } from '../../src/utils/money'
import { answer } from '../answer'
import { storeForm } from '../app/diy'
import { demand, randomKey } from '../basics'
import { addOns, findAddOn } from '../state/add-ons'
import {
  chooseDelivery,
  localDelivery,
  findRepeatedOrder,
  createOrder,
  deliveryFields,
} from '../state/checkout'
import { findExchangeGoods } from '../state/exchange'
import { findSku } from '../state/goods'
import type { Member } from '../state/members'
import { addOrder, markPaid, type Order, orderLine } from '../state/orders'
import { changePoints } from '../state/points'

const reply = ({ order_id, trade_type }: Order) => ({ order_id, trade_type })

answer<typeof getOrderCreateLocal>('GET /shop/order_create/local', () => localDelivery)
answer<typeof api.createShopOrder>('POST /shop/order_create/create', ({ member, params }) => {
  const repeatedOrder = findRepeatedOrder(member, params as OrderRequest)
  if (repeatedOrder) return reply(repeatedOrder)
  const order = createOrder(member, 'shop', params as OrderRequest)
  const { form_id, order: ownForm, goods = {} } = params.form_data as api.OrderForms
  if (form_id) order.more.form_record_id = storeForm(member, ownForm as FilledForm)
  for (const line of order.goods)
    if (goods[line.sku_id]) line.form_record_id = storeForm(member, goods[line.sku_id])
  return reply(order)
})

// ---- add-on offers at checkout ----

answer<typeof api.getImpulseBuyConfig>('GET /shop_impulse_buy/config', () => ({
  type: 'text',
  title: '顺手买一件',
  sub_title: '超值换购，随单发货',
  rule: '<p>换购商品随本次订单一起发货，<strong>不与优惠券同享</strong>。</p><p>限购数量以内按换购价计算，超出部分按日常价计算。</p>',
}))
answer<typeof api.getImpulseBuyList>('GET /shop_impulse_buy/list', ({ params }) => {
  const isSecondBatch = !!Number(params.is_change)
  const offers = isSecondBatch ? addOns.list.slice(3) : addOns.list.slice(0, 3)
  const list = offers.map(offer => {
    const { sku, goods } = findSku(offer.sku_id)!
    return {
      ...offer,
      goods_id: goods.goods_id,
      member_price: sku.member_price,
      goods: {
        goods_cover: goods.goods_cover_thumb_mid,
        goods_name: goods.goods_name,
        member_discount: goods.member_discount ?? '',
      },
      sku: {
        sku_name: sku.sku_name,
        stock: sku.stock,
        price: sku.price,
        member_price: sku.member_price,
      },
    }
  })
  // Append an add-on whose variant has been deleted, to test how the app handles it.
  return {
    is_show_change: true,
    list: [...list, { ...list[0], impulse_buy_goods_id: 99, sku: null! }],
  }
})
answer<typeof api.getImpulseBuyDetail>('GET /shop_impulse_buy/detail/:id', ({ params }) => {
  const { sku_id, impulse_buy_price } = findAddOn(params.id)
  const { sku, goods } = findSku(sku_id)!
  return {
    impulse_buy_price,
    goods: {
      goods_name: goods.goods_name,
      goods_image_thumb_big: goods.goods_image.split(','),
      unit: goods.unit,
      goods_desc: goods.goods_desc,
    },
    sku: { sku_name: sku.sku_name, stock: sku.stock },
  }
})

// ---- goods bought with points ----

/** Returns the goods that the member has chosen, with their variant and number. */
function findChosenOffers(order: Record<string, any>) {
  const choices: { id: string; sku_id?: string; num?: string }[] = Object.values(
    order.sku_data ?? {},
  )
  demand(choices.length, '请选择要兑换的商品')
  return choices.map(({ id, sku_id, num = 1 }) => {
    const offer = findExchangeGoods(id)
    const { goods, skuList } = offer.goods.detail
    const sku = skuList.find(other => other.sku_id === Number(sku_id)) ?? skuList[0]
    return { ...offer, goods, sku, num: Number(num) }
  })
}
function calculateExchange(member: Member, order: Record<string, any>) {
  const lines = findChosenOffers(order)
  for (const { sku, num } of lines) demand(num > 0 && num <= sku.stock, '商品库存不足')
  const deliveryTypes = lines.map(({ goods }) => goods.delivery_type_list)
  const delivery = chooseDelivery(member, order, Object.assign({}, ...deliveryTypes))
  const point_sum = lines.reduce((sum, { point, num }) => sum + point * num, 0)
  const goods_money = lines.reduce((sum, { price, num }) => sum + toFen(price) * num, 0)
  const delivery_money = toFen(delivery.delivery_type === 'local_delivery' ? 6 : 0)
  const calculation: api.ExchangeCalculation = {
    order_key: randomKey(),
    goods_data: Object.fromEntries(
      lines.map(({ goods, sku, point, price, num }) => [
        sku.sku_id,
        {
          goods_id: goods.goods_id,
          sku_id: sku.sku_id,
          goods: { goods_name: goods.goods_name, label_ids: goods.label_ids },
          sku_image: goods.goods_image,
          sku_name: sku.sku_name,
          exchange_info: { point },
          price,
          num,
        },
      ]),
    ),
    basic: {
      point_sum,
      goods_money: fromFen(goods_money),
      delivery_money: fromFen(delivery_money),
      discount_money: '0.00',
      order_money: fromFen(goods_money + delivery_money),
      has_goods_types: [...new Set(lines.map(({ goods }) => goods.goods_type))],
    },
    delivery,
  }
  return { calculation, lines }
}
answer<typeof api.calculateExchangeOrder>(
  'GET /shop/exchange_order/calculate',
  ({ member, params }) => calculateExchange(member, params).calculation,
)
answer<typeof api.createExchangeOrder>('POST /shop/exchange_order/create', ({ member, params }) => {
  const repeatedOrder = findRepeatedOrder(member, params as OrderRequest)
  if (repeatedOrder) return reply(repeatedOrder)
  const { calculation, lines } = calculateExchange(member, params)
  const { basic } = calculation
  const point = Number(basic.point_sum)
  demand(member.point >= point, '积分不足')
  const order = addOrder({
    member_id: member.member_id,
    trade_type: 'shop',
    goods: lines.map(line => ({
      ...orderLine(line.sku.sku_id, line.num),
      price: line.price,
      goods_money: fromFen(toFen(line.price) * line.num),
      extend: { point: line.point },
    })),
    goods_money: basic.goods_money,
    delivery_money: basic.delivery_money,
    discount_money: basic.discount_money,
    order_money: basic.order_money,
    more: {
      ...deliveryFields(member, calculation, params),
      activity_type: 'exchange',
      activity_type_name: '积分兑换',
      relate_id: lines[0].id,
      point,
    },
  })
  changePoints(member, 'exchange', -point)
  for (const { sku, num } of lines) sku.stock -= num
  if (!toFen(order.order_money)) markPaid(order, 'free', '无需支付')
  return reply(order)
})
