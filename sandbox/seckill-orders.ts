/*
 * Simulates flash-sale orders from checkout to refund. `calculate` checks session, stock and limit
 * and builds the order with `orderFields`; previewing stops there, while creating also raises the
 * sold count and stores the order. Stored orders use the statuses of the shared order list, and
 * `orderReply` translates them for the client. Refund steps go through `moveRefund`, which sets
 * the status and writes the history, whether the member acts or the sandbox endpoint plays the
 * shop. The sold counts live in the items returned by `findItem`, so creating or closing an order
 * changes what the next checkout sees.
 */
import type * as api from '../src/addon/seckill/api'
import { fromFen, toFen } from '../src/utils/money'
import { answer } from './answer'
import { storeForm } from './app/diy'
import { unusedTickets, registerCode } from './app/verify'
import { dateText, daysAgo, demand, orderNumber, refuse } from './basics'
import { findItem, findSession, type SeckillItem } from './seckill'
import { addressesOf, ownAddress } from './state/addresses'
import { changeBalance } from './state/ledger'
import { accounts, type Member, memberById } from './state/members'
import {
  addOrder,
  demandPayable,
  orderLine,
  orders,
  ordersOf,
  ownOrder,
  seedOrders,
  type Order,
} from './state/orders'

/**
 * The keys are the statuses that `orderReply` sends, not the stored ones: a stored '1' is sent as
 * 0.
 */
const statusNames = { 0: '待付款', 1: '已付款', 2: '已完成', '-1': '已关闭' }
/** Values of `refund_status`. */
const refundStatus = {
  none: 0,
  applied: 1,
  awaitingReturn: 2,
  rejected: 3,
  returned: 4,
  returnRejected: 5,
  approved: 6,
  transferring: 7,
  refunded: 8,
  cancelled: -1,
}
/**
 * Status 0 has no entry on purpose of the lookup in `orderReply`, which falls back to an empty
 * name when no refund exists.
 */
const refundNames: Record<string, string> = {
  1: '待商家处理',
  2: '等待买家退货',
  3: '商家已拒绝',
  4: '等待商家收货',
  5: '商家拒绝收货',
  6: '等待转账',
  7: '转账中',
  8: '退款成功',
  '-1': '退款已取消',
}

/** Returns the fields of an order for `num` pieces. */
function orderFields(
  item: SeckillItem,
  sku: SeckillItem['skuList'][number],
  num: number,
  time_id: number,
  address?: ReturnType<typeof ownAddress>,
) {
  // Multiplies in whole fen to avoid rounding errors of decimal fractions: 29.90 is 2990 fen, so
  // three pieces cost 8970 fen.
  const money = fromFen(toFen(sku.seckill_price) * num)
  // Stays undefined without an address, and spreading it below then adds nothing. `orderReply`
  // later tells from `taker_name` whether the order is shipped.
  const taker = address && {
    taker_name: address.name,
    taker_mobile: address.mobile,
    taker_full_address: address.full_address,
    taker_address: address.address,
  }
  // An order has exactly one line of goods, which is why the code below reads `goods[0]` without a
  // loop. The flash-sale price and the total come after the spread so that they replace any values
  // from `orderLine`.
  return {
    trade_type: 'seckill',
    goods: [{ ...orderLine(sku.sku_id, num), price: sku.seckill_price, goods_money: money }],
    goods_money: money,
    order_money: money,
    delivery_money: '0.00',
    discount_money: '0.00',
    more: {
      seckill_id: item.seckill_id,
      time_id,
      delivery_type: item.way,
      verified: 0,
      refund_status: refundStatus.none,
      log: [],
      ...taker,
    } as Order['more'],
  }
}

/**
 * Values of `refund_status` that result from the member's actions. All others result from the
 * shop's.
 */
const stepsByMember = [refundStatus.applied, refundStatus.returned, refundStatus.cancelled]
/** Moves a refund to its next status, and adds the step to its history. */
function moveRefund({ more }: Order, refund_status: number) {
  const [main_type_name, main_name] = stepsByMember.includes(refund_status)
    ? ['买家', '岚小栖']
    : ['商家', '岚栖优选']
  // An application gets its own text in the history, because the name of status 1, 待商家处理,
  // describes what the shop has to do and not what the buyer did.
  const type_name =
    refund_status === refundStatus.applied ? '买家申请退款' : refundNames[refund_status]
  // No check is made here that the new status may follow the current one. Each endpoint has to
  // check that before it calls this function.
  more.refund_status = refund_status
  // New steps go to the front, so the history reads from newest to oldest.
  more.log.unshift({ type_name, main_type_name, main_name, create_time: dateText(daysAgo(0)) })
}

/**
 * Builds a seeded order of member 1001 for the first SKU of an item, using the same `orderFields`
 * as a real checkout. `extra` is merged last and can therefore override defaults such as
 * `verified`.
 */
function pastOrder(
  order_id: number,
  seckill_id: number,
  num: number,
  status: Order['status'],
  extra: Order['more'] = {},
): Order {
  const item = findItem(seckill_id)!
  const address = item.way === 'default' ? addressesOf(accounts.members[0])[0] : undefined
  const fields = orderFields(item, item.skuList[0], num, 2, address)
  // The ID also determines the age: 7201 is from today, 7208 from 7 days ago. IDs below 7201 would
  // lie in the future.
  const time = dateText(daysAgo(order_id - 7201))
  // Only orders seeded as '2' or '5' count as paid. Code delivery, refunds and `pay_money` all
  // depend on `pay`.
  const pay = ['2', '5'].includes(status)
    ? { type: 'balancepay', type_name: '余额支付', pay_time: time }
    : undefined
  return {
    ...fields,
    order_id,
    order_no: orderNumber(order_id),
    member_id: 1001,
    status,
    create_time: time,
    pay,
    more: { ...fields.more, ...extra },
  }
}
function refundedOrder(order_id: number, ...steps: number[]) {
  // The remainder spreads the orders over items 9 to 12, all of which are shipped to an address.
  // For example, 7211 leaves 3 and gets item 12, while 7212 leaves 0 and gets item 9.
  const order = pastOrder(order_id, 9 + (order_id % 4), 1, '2', {
    refund_type_name: steps.includes(2) ? '退货退款' : '仅退款',
    refund_reason: '商品与描述不符',
    refund_remark: '和页面上的图片不一样',
    close_remark: steps.includes(3) || steps.includes(5) ? '请补充商品的照片' : '',
  })
  // Replays the whole course of the refund, starting with the application, so that the history is
  // complete. Order 7214 with steps 2 and 4 ends up with three entries.
  for (const status of [1, ...steps]) moveRefund(order, status)
  // Closed only now, after `pastOrder` has created the order as '2'. Created as '-1', it would
  // have no `pay` and look as if it had never been paid.
  if (steps.includes(8)) order.status = '-1'
  return order
}
// Covers the delivery methods and the stages of a refund with at least one order each. Order 7202
// has three pieces of which one is verified, and 7207 carries its own `source`, which replaces the
// default in `orderReply`.
seedOrders(() => [
  pastOrder(7201, 6, 1, '1', { member_remark: '工作日送货' }),
  pastOrder(7202, 2, 3, '2', { verified: 1 }),
  pastOrder(7203, 4, 2, '5'),
  pastOrder(7204, 9, 1, '2'),
  pastOrder(7205, 7, 1, '5'),
  pastOrder(7206, 8, 1, '5'),
  pastOrder(7207, 10, 1, '2', {
    source: 'shop',
    source_order_id: 5023,
    third_name: '商城',
    third_desc: { name: '查看商城订单', url: '/addon/shop/pages/order/detail?order_id=5023' },
    third_order_refund_page: '/addon/shop/pages/refund/list',
  }),
  pastOrder(7208, 11, 1, '-1'),
  refundedOrder(7211),
  refundedOrder(7212, 2),
  refundedOrder(7213, 3),
  refundedOrder(7214, 2, 4),
  refundedOrder(7215, 2, 4, 5),
  refundedOrder(7216, 6),
  refundedOrder(7217, 6, 7),
  refundedOrder(7218, 6, 7, 8),
  refundedOrder(7219, -1),
])

/** Returns one code per piece, used codes first. */
function codesOf(order: Order) {
  // Codes are derived from the order ID and the index, so they are the same on each call and need
  // no storage. Order 7202 with three pieces has 72028610, 72028611 and 72028612.
  const codes = Array.from(
    { length: order.goods[0].num },
    (_, index) => `${order.order_id}86${index + 10}`,
  )
  const open = unusedTickets(order).map(({ code }) => code)
  // Callers split this list at `more.verified`: the codes before it are the used ones, those from
  // it on can still be used. If no ticket is open, the codes keep their generated order.
  return [...codes.filter(code => !open.includes(code)), ...open]
}
function deliveryOf(order: Order): api.DeliveryConfig {
  // A negative number of days lies ahead, so this is 30 days after the moment of the reply.
  const until = daysAgo(-30)
  const day = dateText(until).slice(0, 10)
  // Builds the settings for all delivery methods and returns the one that fits the order. The keys
  // must match the last column of the offers. `code_list` stays without codes until the order has
  // a `pay`.
  const configs: Record<string, api.DeliveryConfig> = {
    default: { verify_type: 'default' },
    verify: {
      verify_num: order.goods[0].num,
      verified_count: order.more.verified,
      verify_expire_time: until,
      verify_expire_time_format: day,
    },
    exchange: {
      code_express_time: '0',
      code_list:
        order.pay && codesOf(order).map(code => ({ code: `LXDH-${code}`, code_expire_time: 0 })),
    },
    link: { link: { name: 'DIY_LINK', title: '积分商城', url: '/addon/shop/pages/point/index' } },
    page: { page: { url: '/addon/shop/pages/coupon/list' } },
  }
  return configs[order.more.delivery_type]
}

function orderReply(order: Order): api.SeckillOrder {
  const { order_id, order_no, create_time, goods_money, order_money, pay, more } = order
  const [{ goods_name, sku_id, sku_name, sku_image, price, num }] = order.goods
  // Codes, links and pages are delivered on payment, which completes the order.
  const paid = ['default', 'verify'].includes(more.delivery_type) ? 1 : 2
  // A stored '2' becomes 1 for goods that are shipped or verified, but 2 for a code, link or page.
  // A stored '5' is always 2. A stored status without an entry here would leave both `status` and
  // `status_name` undefined.
  const status = ({ 1: 0, 2: paid, 3: paid, 5: 2, '-1': -1 } as const)[order.status]
  // Amounts are in fen. Orders above 100 yuan lose 1.50 yuan on a refund: 259.00 gives back
  // 257.50. Exactly 100.00 is still free of the charge.
  const fee = toFen(order_money) > 10000 ? 150 : 0
  const refund_money = fromFen(toFen(order_money) - fee)
  // The order of the parts matters. `source` and `source_order_id` are defaults that `more` may
  // replace, while the fields after `more` win over anything stored there. `money` is only filled
  // once the refund has reached its last status.
  return {
    source: 'seckill',
    source_order_id: 0,
    ...(more as Omit<api.SeckillOrder, 'source' | 'source_order_id'>),
    id: order_id,
    order_no,
    create_time,
    goods_money,
    order_money,
    pay,
    goods_name,
    sku_id,
    sku_name,
    num,
    status,
    out_trade_no: pay && `PAY${order_no}`,
    order_type: 'seckill',
    status_name: statusNames[status],
    goods: { goods_cover_thumb_small: sku_image },
    sku: { price },
    goods_price: price,
    pay_money: pay ? order_money : '0.00',
    time: findSession(more.time_id),
    delivery_type_config: deliveryOf(order),
    is_need_address: Number(!!more.taker_name),
    is_enable_refund: Number(!toFen(order_money) || more.verified > 0),
    refund_status_name: refundNames[more.refund_status] ?? '',
    refund_no: more.refund_status ? `TK${20260000 + order_id}` : '',
    refund_money,
    refund_charge_money: fromFen(fee),
    money: more.refund_status === refundStatus.refunded ? refund_money : '0.00',
  }
}
const ownOrders = (member: Member) => ordersOf(member, ['seckill'])

// ---- checkout ----

/** Counts the pieces that the member has ordered since the sandbox started. */
const countBought = (member: Member, seckill_id: number) =>
  ownOrders(member)
    .filter(
      ({ order_id, status, more }) =>
        order_id > 20000 && status !== '-1' && more.seckill_id === seckill_id,
    )
    .reduce((sum, { goods }) => sum + goods[0].num, 0)
/**
 * Without an ID the member's first address is used. The result is undefined if the member has
 * none, which a preview accepts and creating an order doesn't.
 */
const findAddress = (member: Member, address_id: unknown) =>
  address_id ? ownAddress(member, address_id) : addressesOf(member).at(0)
/** Calculates an order. If no goods are specified, calculates an order for the first offer. */
function calculate(
  member: Member,
  { seckill_id = 1, sku_id, num = 1, time_id, address_id }: Record<string, any>,
) {
  const item = findItem(seckill_id) ?? refuse('商品不存在')
  const sku =
    item.skuList.find(sku => !sku_id || sku.sku_id === Number(sku_id)) ?? refuse('商品不存在')
  // Without a `time_id` this is the running session, so the check below only turns away sessions
  // that were chosen explicitly.
  const session = findSession(time_id)
  demand(session.status === 2, session.status ? '本场秒杀还未开始' : '本场秒杀已结束')
  // The sold count includes the pieces asked for now. Item 3 starts with 19 of 20 sold, so one
  // piece passes and two don't; item 5 starts with 50 of 50 and is sold out.
  demand(sku.order_num + num <= sku.sum_stock, '商品已抢光')
  const boughtBefore = countBought(member, item.seckill_id)
  // A limit of 0 means no limit. With a limit of 2, a member who has bought one piece can get one
  // more, but not two. Closed orders don't count.
  demand(!sku.sum_num || boughtBefore + num <= sku.sum_num, `该商品每人限购${sku.sum_num}件`)
  const needsAddress = item.way === 'default'
  const address = needsAddress ? findAddress(member, address_id) : undefined
  return {
    item,
    sku,
    needsAddress,
    address,
    order: orderFields(item, sku, num, session.id, address),
  }
}
// Changes nothing: no stock is reserved, and a missing address only leads to an empty `take_info`.
answer<typeof api.calculateSeckillOrder>('POST /seckill/order/calculate', ({ member, params }) => {
  const { item, needsAddress, address, order } = calculate(member, params)
  const [line] = order.goods
  return {
    is_need_address: Number(needsAddress),
    take_info: address ?? {},
    // The vacuum flask (108) can be engraved, so its buyers fill in a form.
    goods_data: { ...line, name: line.goods_name, form_id: item.goods_id === 108 ? 140 : 0 },
    sku_id: line.sku_id,
    goods_money: order.goods_money,
    delivery_money: order.delivery_money,
    order_money: order.order_money,
    source: 'seckill',
  }
})
answer<typeof api.createSeckillOrder>('POST /seckill/order/create', ({ member, params }) => {
  // Runs all checks again, because stock, session and earlier purchases may have changed since the
  // preview.
  const { sku, needsAddress, address, order } = calculate(member, params)
  demand(address || !needsAddress, '请选择收货地址')
  const form = params.form_data?.order
  Object.assign(order.more, {
    member_remark: params.member_remark,
    form_record_id: form?.form_id && storeForm(member, form),
  })
  // Comes after the checks, so a refused order leaves the sold count as it was. Closing an unpaid
  // order subtracts the same number again.
  sku.order_num += order.goods[0].num
  const added = addOrder({ ...order, member_id: member.member_id })
  // A free order, such as one for item 7 at 0.00, has nothing to pay and takes the paid status at
  // once. This works on the object that `addOrder` returns.
  if (!toFen(added.order_money)) added.status = '2'
  return { order_id: added.order_id, trade_type: 'seckill' }
})

// ---- orders ----

answer<typeof api.getSeckillOrderStatus>('GET /seckill/order/status', () => statusNames)
// Orders are translated before they are filtered, because the `status` in the request is one that
// `orderReply` sends. An empty `status` or `goods_name` matches every order.
answer<typeof api.getSeckillOrders>(
  'GET /seckill/order',
  ({ member, params: { status = '', goods_name = '' }, page }) =>
    page(
      ownOrders(member)
        .map(orderReply)
        .filter(
          order =>
            ['', String(order.status)].includes(status) && order.goods_name.includes(goods_name),
        ),
    ),
)
answer<typeof api.getSeckillOrderDetail>('GET /seckill/order/detail/:id', ({ member, params }) => {
  const order = ownOrders(member).find(({ order_id }) => order_id === Number(params.id))
  // An unknown order is answered with an empty list instead of an error.
  return order ? orderReply(order) : []
})
answer<typeof api.closeSeckillOrder>('POST /seckill/order/close', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  demandPayable(order)
  order.status = '-1'
  const [{ sku_id, num }] = order.goods
  // Gives the pieces back to the same SKU that `create` took them from. Since the order is now
  // '-1', `countBought` no longer counts it towards the member's limit either.
  findItem(order.more.seckill_id)!.skuList.find(sku => sku.sku_id === sku_id)!.order_num -= num
})

answer<typeof api.getSeckillVerifyCodes>('GET /verify', ({ member, params }) => {
  // Unpaid orders have no codes to show. For a paid one the used codes are cut off, so order 7202
  // returns two of its three codes.
  const order = ownOrder(member, params.data?.order_id)
  return (order.pay ? codesOf(order) : [])
    .slice(order.more.verified)
    .map(code => registerCode(member, order, code, '秒杀核销', 1))
})
answer<typeof api.getBarCode>(
  'GET /seckill/order/getBarCode',
  ({ member, params: { order_id, code } }) => {
    // Only codes generated for this very order are accepted. Used codes pass as well, since
    // `codesOf` contains both kinds.
    demand(codesOf(ownOrder(member, order_id)).includes(code), '核销码不存在')
    return { barcode: `upload/code/${code}?bars=1` }
  },
)
answer<typeof api.getSeckillVerifyRecords>(
  'GET /seckill/order/getVerifyRecords',
  ({ member, params, page }) => {
    const order = ownOrder(member, params.order_id)
    const [{ sku_image: cover, goods_name: name, sku_name: sub_name }] = order.goods
    const value = { list: [{ cover, name, verify_num: 1 }] }
    // Takes the other half of the split made in `getSeckillVerifyCodes`: one record of one piece
    // for each used code.
    const used = codesOf(order).slice(0, order.more.verified)
    return page(
      used.map((code, id) => ({
        id,
        code,
        value,
        sub_name,
        is_admin: id % 2,
        member: { nickname: '文三路店小周' },
        create_time: order.create_time,
      })),
    )
  },
)

// ---- refunds ----

answer<typeof api.getSeckillRefundReason>('GET /seckill/refund/reason', () => [
  '不想要了',
  '拍错了',
  '商品与描述不符',
  '质量问题',
  '其他',
])
// Status 0 is dropped because it is falsy, while a cancelled refund with -1 stays in the list.
answer<typeof api.getSeckillRefunds>('GET /seckill/order/refund', ({ member, page }) =>
  page(
    ownOrders(member)
      .filter(({ more }) => more.refund_status)
      .map(orderReply),
  ),
)
answer<typeof api.getSeckillRefundLog>(
  'GET /seckill/refund/log',
  ({ member, params }) => ownOrder(member, params.id).more.log,
)
answer<typeof api.applySeckillRefund>('POST /seckill/refund/apply', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  demand(order.pay && order.status !== '-1', '该订单不能退款')
  const { none, cancelled, rejected, returned } = refundStatus
  const canApply = [none, cancelled, rejected, returned].includes(order.more.refund_status)
  demand(canApply, '退款正在处理中')
  demand(params.reason, '请选择退款原因')
  // The refund type "return and refund" is 1 in a first application, which contains `refund_money`,
  // but 2 in a changed application, which does not.
  const isReturn = params.refund_type === (params.refund_money ? 1 : 2)
  // The remark of an earlier rejection is cleared, so it doesn't appear in the new application.
  // `refund_type_name` later decides whether approval asks for the goods first.
  Object.assign(order.more, {
    refund_type_name: isReturn ? '退货退款' : '仅退款',
    refund_reason: params.reason,
    refund_remark: params.remark,
    refund_voucher: params.voucher,
    close_remark: '',
  })
  moveRefund(order, refundStatus.applied)
})
answer<typeof api.cancelSeckillRefund>('POST /seckill/refund/cancel', ({ member, params }) => {
  const order = ownOrder(member, params.id)
  const { applied, rejected, cancelled } = refundStatus
  // Withdrawing is possible before the shop has agreed or after it has rejected. A cancelled
  // refund can be applied for again.
  demand([applied, rejected].includes(order.more.refund_status), '现在不能取消退款')
  moveRefund(order, cancelled)
})
/**
 * Simulates the shop's next step in the refund of an order: approval, or rejection if a
 * `close_remark` is sent.
 */
answer(
  'PUT /sandbox/seckill_refund',
  ({ params: { id, close_remark = '' } }) => {
    const order =
      orders.list.find(({ order_id }) => order_id === Number(id)) ?? refuse('订单不存在')
    // The type chooses the path of approvals. With a return, the statuses run 1, 2, 4, 6, 7, 8;
    // without one they run 1, 6, 7, 8. The step from 2 to 4 is really the buyer's, and
    // `moveRefund` records it under the buyer's name.
    const isReturn = order.more.refund_type_name === '退货退款'
    const statusAfterApproval: Record<number, number> = {
      [refundStatus.applied]: isReturn ? refundStatus.awaitingReturn : refundStatus.approved,
      [refundStatus.awaitingReturn]: refundStatus.returned,
      [refundStatus.returned]: refundStatus.approved,
      [refundStatus.approved]: refundStatus.transferring,
      [refundStatus.transferring]: refundStatus.refunded,
    }
    const statusAfterRejection: Record<number, number> = {
      [refundStatus.applied]: refundStatus.rejected,
      [refundStatus.returned]: refundStatus.returnRejected,
    }
    const nextStatuses = close_remark ? statusAfterRejection : statusAfterApproval
    // Statuses that are missing from the chosen table end here. A remark is thus accepted only at
    // status 1 or 4, the two points where a rejection is possible.
    const nextStatus = nextStatuses[order.more.refund_status] ?? refuse('现在轮不到商家')
    order.more.close_remark = close_remark
    moveRefund(order, nextStatus)
    // Must follow `moveRefund`, because `orderReply` gives a `money` other than 0.00 only for a
    // refunded order. The balance thus grows by the amount after the charge, for example by 25750
    // fen for an order of 259.00.
    if (nextStatus === refundStatus.refunded) {
      const payer = memberById(order.member_id)!
      changeBalance(payer, 'balance', '订单退款', toFen(orderReply(order).money))
      order.status = '-1'
    }
    return { refund_status: nextStatus, refund_status_name: refundNames[nextStatus] }
  },
  { visitor: true },
)
