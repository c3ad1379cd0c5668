import type * as carts from '../src/api/cart'
import type * as checkouts from '../src/api/checkout'
import type * as couponApi from '../src/api/coupon'
import type * as goodsApi from '../src/api/goods'
import { endpoints } from '../src/config/endpoints'
import { answer } from './answer'
import { demand, refuse } from './basics'
import { addToCart, cartLines, checkNumber, removeCartLines, totalOf } from './state/cart'
import { calculate, calculations, couponRefusal, stores } from './state/checkout'
import { copiesOf, coupons, takeCoupon, usableCoupons } from './state/coupons'
import { findGoods, findSku } from './state/goods'

// ---- goods ----

answer<typeof goodsApi.getGoodsDetail>('GET /shop/goods/detail', ({ params: { goods_id, sku_id } }) => {
  const found = goods_id ? findGoods(goods_id)?.detail : findSku(sku_id)
  if (!found) return []
  const { goods, skuList, goodsSpec, service, label_info, discount_info } = found
  return { ...(skuList.find(sku => sku.sku_id === Number(sku_id)) ?? skuList[0]), goods, skuList, goodsSpec, service, label_info, discount_info }
}, { visitor: true })
answer<typeof goodsApi.addGoodsBrowse>('POST /shop/goods/browse', () => null, { visitor: true })

// ---- coupons ----

answer<typeof couponApi.getCouponList>('GET /shop/coupon', ({ member, page }) =>
  page(coupons.kinds.filter(one => !one.is_given).map(one => {
    const member_receive_count = copiesOf(member?.member_id, one.id)
    return { ...one, member_receive_count, is_receive: member_receive_count > 0 }
  })), { visitor: true })
answer<typeof couponApi.receiveCoupon>('POST /shop/coupon', ({ member, params }) => takeCoupon(member.member_id, Number(params.coupon_id)), { msg: '领取成功' })

// ---- the cart ----

answer<typeof carts.addCart>('POST /shop/cart', ({ member, params: { sku_id, num } }) => addToCart(member.member_id, Number(sku_id), Number(num)))
answer<typeof carts.editCart>('PUT /shop/cart', ({ member, params: { id, num } }) => {
  const [found] = cartLines(member.member_id, id)
  demand(found, '购物车中没有该商品')
  checkNumber(found.sku_id, Number(num))
  found.num = Number(num)
})
answer<typeof carts.deleteCart>('PUT /shop/cart/delete', ({ member, params }) => removeCartLines(member.member_id, params.ids))
answer<typeof carts.calculateCart>('GET /shop/cart/calculate', ({ params }) => {
  const lines = Object.values(params.sku_ids ?? {}) as { sku_id: string; num: string }[]
  return totalOf(lines.map(({ sku_id, num }) => ({ sku_id: Number(sku_id), num: Number(num) })))
})

// ---- the checkout ----

answer<typeof checkouts.calculateOrder>('GET /shop/order_create/calculate', ({ member, params }) => calculate(member, params).calculation)
answer<typeof checkouts.getOrderCoupons>('GET /shop/order_create/coupon', ({ member, params }) => {
  const goods = calculations[params.order_key] ?? refuse('订单信息已失效')
  return usableCoupons(member.member_id).map(({ own: { id, create_time, expire_time }, ...coupon }) => {
    const error = couponRefusal(coupon, goods)
    return { id, create_time, expire_time, ...coupon, is_normal: !error, error }
  })
})
answer<typeof checkouts.getOrderStores>('GET /shop/order_create/store', ({ params: { latlng } }) =>
  stores.map(store => ({ ...store, distance: Number(latlng?.lat) ? store.distance : undefined })))
answer<typeof checkouts.getInvoiceSettings>(`GET /${endpoints.invoiceSettings}`, () => ({ is_open: 1 }))
