import type { cancelFlowerOrder } from '../src/api/cps'
import { answer } from './answer'
import { addChannel, cancelPartnerOrder, item, moveLater, seedPartnerOrders } from './state/partner-orders'

const parcel = (id: number) => ({ logisticName: '岚山闪送', logisticNo: `LS${88000000 + id}` })

addChannel(15, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '待配送', '花艺师正在为您包扎'],
    [3, '配送中', '鲜花正在路上，请保持电话畅通'],
    [5, '已完成', '感谢您的使用'],
    [6, '已取消', '订单已取消，已付款项将原路退回'],
  ],
  unpaid: 1,
  paid: 2,
  cancelled: 6,
  cancellable: [1, 2],
  afterPaying(order) {
    Object.assign(order.more, parcel(order.order_id))
    moveLater(order, 120, { status: 3 })
  },
})

const extension = { recAddressId: 1, cardInfo: '愿你每天都有好心情', buyerRemark: '送到前请先打电话' }
seedPartnerOrders(15, () => [
  { id: 6001, status: 1, money: '168.00', extension, items: [item(1, '粉玫瑰花束 19 枝', '168.00', '💐', '花束')] },
  { id: 6003, status: 2, days: 1, money: '99.00', extension, items: [item(3, '向日葵花束', '99.00', '🌻', '花束')], ...parcel(6003) },
  { id: 6005, status: 5, days: 9, money: '258.00', extension, items: [item(6, '蝴蝶兰盆栽', '258.00', '🌸', '绿植')], ...parcel(6005) },
])

answer<typeof cancelFlowerOrder>('POST /cps/flower/order_cancel', ({ member, params }) => cancelPartnerOrder(member, params.order_id, 15), {
  msg: '取消成功',
})
