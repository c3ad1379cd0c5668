import type * as shopCoupons from '../src/addon/shop/api/coupon'
import type * as carts from '../src/api/cart'
import type * as checkouts from '../src/api/checkout'
import type * as couponApi from '../src/api/coupon'
import { endpoints } from '../src/config/endpoints'
import { answer } from './answer'
import { demand, refuse } from './basics'
import { addToCart, cartLines, demandStock, removeCartLines, cartTotal } from './state/cart'
import { calculateOrder, calculations, couponRefusal, stores } from './state/checkout'
import {
  countClaimed,
  type CouponKind,
  coupons,
  couponFacts,
  isValidFor,
  validGoodsText,
  claimCoupon,
  usableCoupons,
} from './state/coupons'

// ---- coupons ----

/** Returns a coupon that can be claimed, and how often the member has claimed it. */
const couponReply = (kind: CouponKind, member_id?: number) => {
  const member_receive_count = countClaimed(member_id, kind.id)
  return {
    ...kind,
    ...couponFacts(kind),
    member_receive_count,
    is_receive: member_receive_count > 0,
  }
}
answer<typeof couponApi.getCouponList>(
  'GET /shop/coupon',
  ({ member, params: { goods_id, type, order, sort }, page }) => {
    const kinds = coupons.kinds.filter(
      kind =>
        !kind.is_given &&
        (!goods_id || isValidFor(kind, goods_id)) &&
        (!type || kind.type === Number(type)),
    )
    const valueOf = ({ id, price }: CouponKind) => (order === 'price' ? Number(price) : id)
    const sign = sort === 'asc' ? 1 : -1
    if (sort) kinds.sort((a, b) => (valueOf(a) - valueOf(b)) * sign)
    return page(kinds.map(kind => couponReply(kind, member?.member_id)))
  },
  { visitor: true },
)
answer<typeof shopCoupons.getCouponDetail>(
  `GET /${endpoints.couponDetail}`,
  ({ member, params }) => {
    const coupon =
      coupons.kinds.find(({ id }) => id === Number(params.coupon_id)) ?? refuse('优惠券不存在')
    return { ...couponReply(coupon, member?.member_id), range_text: validGoodsText(coupon) }
  },
  { visitor: true },
)
answer<typeof couponApi.receiveCoupon>(
  'POST /shop/coupon',
  ({ member, params }) => claimCoupon(member.member_id, Number(params.coupon_id)),
  { msg: '领取成功' },
)

// ---- cart ----

answer<typeof carts.addCart>('POST /shop/cart', ({ member, params: { sku_id, num } }) =>
  addToCart(member.member_id, Number(sku_id), Number(num)),
)
answer<typeof carts.editCart>('PUT /shop/cart', ({ member, params: { id, num } }) => {
  const [line] = cartLines(member.member_id, id)
  demand(line, '购物车中没有该商品')
  demandStock(line.sku_id, Number(num))
  line.num = Number(num)
})
answer<typeof carts.deleteCart>('PUT /shop/cart/delete', ({ member, params }) =>
  removeCartLines(member.member_id, params.ids),
)
answer<typeof carts.calculateCart>('GET /shop/cart/calculate', ({ params }) => {
  const lines = Object.values(params.sku_ids ?? {}) as { sku_id: string; num: string }[]
  return cartTotal(lines.map(({ sku_id, num }) => ({ sku_id: Number(sku_id), num: Number(num) })))
})

// ---- checkout ----

answer<typeof checkouts.calculateOrder>(
  'GET /shop/order_create/calculate',
  ({ member, params }) => calculateOrder(member, params).calculation,
)
answer<typeof checkouts.getOrderCoupons>('GET /shop/order_create/coupon', ({ member, params }) => {
  const goods = calculations[params.order_key] ?? refuse('订单信息已失效')
  return usableCoupons(member.member_id).map(
    ({ own: { id, create_time, expire_time }, ...coupon }) => {
      const error = couponRefusal(coupon, goods)
      return { id, create_time, expire_time, ...coupon, is_normal: !error, error }
    },
  )
})
answer<typeof checkouts.getOrderStores>('GET /shop/order_create/store', ({ params: { latlng } }) =>
  stores.map(store => ({ ...store, distance: Number(latlng?.lat) ? store.distance : undefined })),
)
answer<typeof checkouts.getInvoiceSettings>(`GET /${endpoints.invoiceSettings}`, () => ({
  is_open: 1,
}))
