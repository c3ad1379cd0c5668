import { fromFen, toFen } from '../../src/utils/money'
import { dateText, daysAgo, demand, refuse } from '../basics'
import type { Member } from './members'
import { ordersOf } from './orders'

/** Returns the total price of an order's items, calculated from the prices in `goods`. */
export function basketTotal(
  items: { productId: unknown; count: number }[],
  goods: { productId: number; discountPrice: string }[],
) {
  demand(items?.length, '请选择商品')
  let total = 0
  for (const { productId, count } of items) {
    const product = goods.find(other => other.productId === productId) ?? refuse('商品已下架')
    total += toFen(product.discountPrice) * count
  }
  return fromFen(total)
}

/**
 * Returns the tracking steps of a parcel. The courier's phone number is only included if the
 * request contains the receiver's.
 */
export function parcelTrace(member: Member, { logistic_no, mobile }: Record<string, string>) {
  const isOwnParcel = ordersOf(member, ['cps']).some(({ more }) => more.logisticNo === logistic_no)
  demand(isOwnParcel, '未查询到该快递单')
  const remarks = [
    `快递员正在派送${mobile ? '，电话 13700002222' : ''}`,
    '快件已到达杭州西湖站点',
    '商家已发货',
  ]
  const list = remarks.map((remark, index) => ({
    remark,
    time: dateText(daysAgo(0) - index * 5400),
  }))
  return { traces: { list } }
}
