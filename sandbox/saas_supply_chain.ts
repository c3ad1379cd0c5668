import type * as carts from '../src/api/cart'
import type * as checkouts from '../src/api/checkout'
import type * as goodsApi from '../src/api/goods'
import type * as api from '../src/api/order'
import { toFen } from '../src/utils/money'
import { answer } from './answer'
import { demand } from './basics'
import { cart, cartPromotion } from './state/cart'
import { freightSurcharges, createOrder } from './state/checkout'
import { promotedGoods } from './state/community'
import { isMadeBy } from './state/factories'
import {
  categories,
  findSku,
  categoryGroups,
  isInCategory,
  goodsEntry,
  onSale,
  priceOf,
  sortGoods,
  zones,
} from './state/goods'
import { orderEntry, type Order, ownOrder, orderDetail } from './state/orders'

// ---- goods ----

answer<typeof goodsApi.getSupplyGoodsPage>(
  'GET /saas_supply_chain/getpages',
  ({
    member,
    params: { goods_category, order, sort, keyword = '', price_type, member_id },
    page,
  }) => {
    const matchingGoods = onSale()
      .filter(isInCategory(goods_category))
      .filter(isMadeBy(member_id))
      .filter(({ detail }) => detail.goods.goods_name.includes(keyword))
    const rows = sortGoods(matchingGoods, order, sort).map(goodsEntry)
    if (price_type === 'supply_company')
      return page(rows.map(goods => ({ ...goods, goodsSupply: { is_hot: goods.goods_id % 2 } })))
    return page(
      price_type === 'supply_daihuo' ? rows.map(goods => promotedGoods(goods, member)) : rows,
    )
  },
  { visitor: true },
)
const levelledCategories = [
  ...categories.map(category => ({ ...category, level: 1 })),
  ...categoryGroups.map(([, category_name], index) => ({
    id: 100 + index,
    category_name,
    level: 2,
  })),
]
answer<typeof goodsApi.searchSupplyCategories>(
  'GET /saas_supply_chain/categorySearch',
  ({ params: { name = '', level = 1 } }) =>
    levelledCategories.filter(
      category => category.level === Number(level) && category.category_name.includes(name),
    ),
  { visitor: true },
)

/** Automatic discounts in yuan, by goods ID. Goods 132 cost 0.01 yuan and so become free. */
const goodsCoupons: Record<string, string> = { 101: '5.00', 132: '0.01' }
answer<typeof checkouts.getSupplyGoodsCoupon>(
  'GET /saas_supply_chain/getSupplyGoodsCoupon',
  ({ params: { goods_id }, page }) =>
    page(
      goodsCoupons[goods_id]
        ? [{ coupon_id: Number(goods_id), money: goodsCoupons[goods_id] }]
        : [],
    ),
  { visitor: true },
)

// ---- cart ----

answer<typeof carts.getSupplyCartList>('GET /saas_supply_chain/cart/list', ({ member }) =>
  cart.lines
    .filter(line => line.member_id === member.member_id)
    .map(({ id, goods_id, sku_id, num }) => {
      const { sku, goods, skuList, label_info } = findSku(sku_id)!
      return {
        id,
        goods_id,
        sku_id,
        num,
        label_ids: goods.label_ids,
        label_ids_text: zones[goods.label_ids[0]],
        goods: {
          ...goods,
          delete_time: 0,
          stock: skuList.reduce((sum, { stock }) => sum + stock, 0),
          goods_label_name: label_info,
        },
        goodsSku: { ...sku, sku_image_thumb_mid: sku.sku_image, show_price: priceOf(sku) },
        manjian_info: cartPromotion.goods.includes(goods_id)
          ? { ...cartPromotion, is_join: 1 }
          : [],
      }
    }),
)
answer<typeof checkouts.getDeliveryNote>(
  'GET /saas_supply_chain/cart/getGoodsdDelivery',
  ({ params }) => {
    const fee = freightSurcharges[params.goods_id]
    return fee
      ? [
          {
            text: `<p>本商品较重，每单加收 <strong>${fee} 元</strong>物流费用。</p><p>新疆、西藏等地区暂不发货。</p>`,
          },
        ]
      : []
  },
)

// ---- orders ----

answer<typeof checkouts.createSupplyOrder>(
  'POST /saas_supply_chain/order/detail',
  ({ member, params }) => {
    const order = createOrder(member, 'supply', params as checkouts.OrderRequest, goods_id =>
      toFen(goodsCoupons[goods_id]),
    )
    order.more.sow_content_member_id = params.sow_content_member_id
    const { order_id, trade_type, order_no } = order
    return { order_id, trade_type, supply_info: { order_no, dcp_money: '', token_money: '' } }
  },
)
answer<typeof api.getSupplyOrderId>(
  'GET /saas_supply_chain/order/getOrderId',
  ({ member, params }) => ownOrder(member, params.order_no).order_id,
)

/** Splits an order into one sub-order per item, as if each item had a different supplier. */
function subOrders(order: Order): api.SubOrder[] {
  return orderEntry(order).order_goods.map((line, index) => {
    const sub_order_no = `${order.order_no}-${index + 1}`
    return {
      sub_order_no,
      order_id: order.order_id,
      status: order.more.received?.includes(sub_order_no) ? '5' : order.status,
      goods_list: [line],
      send_points: index ? 0 : (order.more.send_points ?? 0),
      send_status: 1,
      send_type: 2,
      send_time: order.create_time,
    }
  })
}
answer<typeof api.getSupplyOrderDetail>(
  'GET /saas_supply_chain/order/detail',
  ({ member, params }) => {
    const order = ownOrder(member, params.order_id)
    return {
      ...orderDetail(order),
      lmk_detail: order.more.lmk_detail ?? [],
      sub_orders: subOrders(order),
      discount_money: order.discount_money,
    }
  },
)
answer<typeof api.receiveSubOrder>(
  'POST /saas_supply_chain/order/subOrderReceive',
  ({ member, params: { sub_order_no = '' } }) => {
    const order = ownOrder(member, sub_order_no.split('-')[0])
    const subOrder = subOrders(order).find(other => other.sub_order_no === sub_order_no)
    demand(subOrder?.status === '3', '订单尚未发货')
    order.more.received = [...(order.more.received ?? []), sub_order_no]
    if (subOrders(order).every(sub => sub.status === '5')) order.status = '5'
  },
)
