import type { EvaluateConfig, OrderParcel, OrderReceiver, ParcelTracking, ShopOrder, SubOrder, SupplyOrderDetail } from '../src/api/order'
import { api, dateText, daysAgo, demand, ok, paged, params } from './core'
import { signedInMember } from './member'
import { type Order, orders, ownOrder, statusNames } from './orders'

const deliveryNames = { express: '物流配送', store: '门店自提', local_delivery: '同城配送', virtual: '无需配送' }

function shown(order: Order): ShopOrder {
  const delivery_type: ShopOrder['delivery_type'] = order.more.delivery_type ?? 'express'
  return {
    order_id: order.order_id,
    order_no: order.order_no,
    order_type: order.trade_type,
    status: order.status,
    status_name: { name: statusNames[order.status] },
    close_type_name: order.status === '-1' ? '买家关闭' : '',
    activity_type: order.more.activity_type ?? '',
    activity_type_name: order.more.activity_type_name ?? '',
    create_time: order.create_time,
    order_goods: order.goods.map(line => ({ ...line, ...order.more.line })),
    delivery_type,
    delivery_type_name: deliveryNames[delivery_type],
    delivery_money: order.delivery_money,
    point: order.more.point ?? 0,
    order_money: order.order_money,
    is_evaluate: order.more.is_evaluate ?? 0,
  }
}

/** Every goods item comes from a supplier of its own. */
function subOrders(order: Order): SubOrder[] {
  return shown(order).order_goods.map((line, index) => {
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

/** Shipped orders come in one parcel unless told otherwise; the second needs no courier. */
function parcels(order: Order): OrderParcel[] {
  if (!['3', '5'].includes(order.status) || shown(order).delivery_type !== 'express') return []
  return Array.from({ length: order.more.parcels ?? 1 }, (_, index) => ({
    id: order.order_id * 10 + index,
    mobile: order.more.taker_mobile,
    sub_delivery_type: index === 1 ? 'none_express' : 'express',
  }))
}

api.get('/shop/order/status', c =>
  ok(c, Object.fromEntries(Object.entries(statusNames).map(([status, name]) => [status, { name, status }]))))
api.get('/shop/order', async c => {
  const { member_id } = signedInMember(c)
  const { status, activity_type } = await params(c)
  const found = orders.list.filter(order =>
    order.member_id === member_id && order.trade_type === 'supply'
    && (!status || order.status === status) && (!activity_type || order.more.activity_type === activity_type))
  return ok(c, await paged(c, found.map(shown)))
})
api.put('/shop/order/close/:id', c => {
  const order = ownOrder(signedInMember(c), c.req.param('id'))
  demand(order.status === '1', '只有待付款的订单可以关闭')
  order.status = '-1'
  return ok(c)
})
api.put('/shop/order/finish/:id', c => {
  const order = ownOrder(signedInMember(c), c.req.param('id'))
  demand(order.status === '3', '订单尚未发货')
  order.status = '5'
  return ok(c)
})
api.get('/shop/goods/evaluate/config', c => ok(c, { evaluate_is_show: 1, is_evaluate: 1 } satisfies EvaluateConfig))

api.get('/shop/order/logistics', async c => {
  const id = Number((await params(c)).id)
  const order = ownOrder(signedInMember(c), Math.floor(id / 10))
  const parcel = parcels(order).find(one => one.id === id)
  demand(parcel, '包裹不存在')
  const isExpress = parcel.sub_delivery_type === 'express'
  const tracking: ParcelTracking = {
    sub_delivery_type: parcel.sub_delivery_type,
    company: { company_name: isExpress ? '岚山速运' : '' },
    express_number: isExpress ? `LS${id}0086` : '',
    traces: {
      success: isExpress ? 1 : 0,
      list: isExpress
        ? ['快件正在派送，派送员 小岚', '快件到达 杭州西湖营业部', '快件离开 杭州转运中心', '已揽收'].map((remark, step) => ({ remark, datetime: dateText(daysAgo(1 + step / 3)) }))
        : [],
    },
  }
  return ok(c, tracking)
})

api.get('/saas_supply_chain/order/getOrderId', async c => ok(c, ownOrder(signedInMember(c), (await params(c)).order_no).order_id))
api.get('/saas_supply_chain/order/detail', async c => {
  const order = ownOrder(signedInMember(c), (await params(c)).order_id)
  const detail: SupplyOrderDetail = {
    ...(order.more as OrderReceiver),
    ...shown(order),
    lmk_detail: order.more.lmk_detail ?? [],
    sub_orders: subOrders(order),
    order_delivery: parcels(order),
    out_trade_no: order.pay && `PAY${order.order_no}`,
    pay: order.pay,
    goods_money: order.goods_money,
    discount_money: order.discount_money,
  }
  return ok(c, detail)
})
api.post('/saas_supply_chain/order/subOrderReceive', async c => {
  const { sub_order_no = '' } = await params(c)
  const order = ownOrder(signedInMember(c), sub_order_no.split('-')[0])
  demand(subOrders(order).some(sub => sub.sub_order_no === sub_order_no && sub.status === '3'), '订单尚未发货')
  order.more.received = [...(order.more.received ?? []), sub_order_no]
  if (subOrders(order).every(sub => sub.status === '5')) order.status = '5'
  return ok(c)
})
