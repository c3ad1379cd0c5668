/*
 * Runs a cake shop as a partner channel: a fixed catalogue, order creation, order details and
 * cancellation. The handlers find and price the cakes, while `partner-orders` stores the orders
 * and moves them through the states registered here for channel 24. That number must be the same
 * in the registration, the seeds and every handler.
 */
import type * as api from '../src/addon/cake/api'
import { formatMoney } from '../src/utils/money'
import { answer } from './answer'
import { demand, refuse } from './basics'
import { picture } from './pictures'
import { ownAddress } from './state/addresses'
import {
  addChannel,
  addPartnerOrder,
  cancelPartnerOrder,
  changeLater,
  ownPartnerOrder,
  seedPartnerOrders,
  partnerOrderReply,
} from './state/partner-orders'

/**
 * Surcharge in yuan on the base price of a cake. The first size costs nothing extra and is the one
 * used for the seeded orders.
 */
const sizes = { '6寸（2-4人）': 0, '8寸（5-8人）': 60, '10寸（9-12人）': 140 }
/**
 * Every cake comes in all sizes. At a base price of 168, the 8-inch size costs 168 + 60 = 228,
 * with 268 as the original price. Product IDs are positions counted from 1, so inserting a cake in
 * the middle shifts the IDs after it.
 */
const cakes = (
  [
    ['草莓奶油生日蛋糕', '🎂', 168],
    ['黑森林巧克力蛋糕', '🍫', 188],
    ['海盐芝士蛋糕', '🍰', 139.9],
    ['芒果千层蛋糕', '🥭', 158],
    ['纸杯蛋糕礼盒', '🧁', 89.9],
    ['蓝莓慕斯蛋糕', '🫐', 178],
    ['焦糖布丁蛋糕', '🍮', 128],
    ['蜜桃乌龙蛋糕', '🍑', 198],
  ] as const
).map(([productName, emoji, price], index) => ({
  productId: index + 1,
  productName,
  productImage: { url: picture('goods', emoji) },
  goodsAttributeVOList: Object.entries(sizes).map(([specDesc, surcharge]) => ({
    specDesc,
    payAmount: formatMoney(price + surcharge),
    originalPrice: formatMoney(price + surcharge + 40),
  })),
  detailImage: [
    { url: picture('banner', emoji, '当日现做', '冷链送达') },
    { url: picture('goods', emoji) },
  ],
}))

answer<typeof api.getCakes>(
  'GET /cps/cake/get_product_list',
  ({ params, page }) => {
    // A missing name matches every cake. The banner below ignores both the search and the page.
    const { data: records, total } = page(
      cakes.filter(({ productName }) => productName.includes(params.productName ?? '')),
    )
    return { banner_data: cakes.slice(0, 3), list: { records, total } }
  },
  { visitor: true },
)
answer<typeof api.getCake>(
  'GET /cps/cake/get_product_detail',
  ({ params }) =>
    cakes.find(({ productId }) => productId === Number(params.productId)) ?? refuse('商品不存在'),
  { visitor: true },
)

// An order starts at 7 and goes to 1 once paid. It can be cancelled in these two states only, so
// no longer when it is on its way.
addChannel(24, {
  states: [
    [7, '待付款', '请尽快完成支付'],
    [1, '待制作', '蛋糕师即将开始制作'],
    [2, '配送中', '蛋糕正在路上，请保持电话畅通'],
    [3, '已送达', '感谢您的使用'],
    [4, '已取消', '订单已取消，已付款项将原路退回'],
  ],
  unpaid: 7,
  paid: 1,
  cancelled: 4,
  cancellable: [1, 7],
  // Payment alone leaves the order at 1; this schedules the move to 2.
  afterPaying: order => changeLater(order, 120, { status: 2 }),
})

/**
 * Builds the channel's fields for an order of one cake in its smallest size. The description has
 * the form of name, space and size, which `create_order` also relies on.
 */
function seed(index: number) {
  const { productName, productImage, goodsAttributeVOList } = cakes[index]
  const [{ specDesc, payAmount }] = goodsAttributeVOList
  return {
    money: payAmount,
    items: [
      {
        productName,
        description: `${productName} ${specDesc}`,
        url: productImage.url,
        num: 1,
        price: payAmount,
      },
    ],
    receiverName: '岚小栖',
    receiverTel: '13800138000',
    receiverAddress: '浙江省杭州市西湖区文三路 100 号 2 幢 301',
    cardInfo: '生日快乐',
  }
}
// The two orders differ in what can be done with them: the first is in a cancellable state, the
// second has been delivered.
seedPartnerOrders(24, () => [
  { id: 7051, status: 1, ...seed(0), buyerRemark: '请配 6 套餐具' },
  { id: 7052, status: 3, days: 20, ...seed(2) },
])

answer<typeof api.createCakeOrder>('POST /cps/cake/create_order', ({ member, params }) => {
  const { arriveTime, buyerRemark, cardInfo, location, phone, orderItems, recAddressId } = params
  const { name, full_address } = ownAddress(member, recAddressId)
  demand(location, '该地址不在配送范围内')
  // The default value is evaluated only if there is no first item, so an empty list ends the
  // request here.
  const [{ description, num } = refuse('请选择蛋糕')] = orderItems
  // The request names cake and size only in the description. The space after the name keeps a cake
  // from matching a longer name that begins the same way.
  const cake = cakes.find(({ productName }) => description.startsWith(`${productName} `))
  const spec =
    cake?.goodsAttributeVOList.find(({ specDesc }) => description.endsWith(specDesc)) ??
    refuse('商品已下架')
  const delivery = {
    receiverName: name,
    receiverTel: phone,
    receiverAddress: full_address,
    arriveTime,
    cardInfo,
    buyerRemark,
  }
  // The price comes from the catalogue, not from the request: two 8-inch cakes with a base price
  // of 188 cost (188 + 60) × 2 = 496.
  const order = addPartnerOrder(member, formatMoney(Number(spec.payAmount) * num), {
    channelId: 24,
    items: orderItems,
    extension: { recAddressId },
    ...delivery,
  })
  return { orderNo: order.order_no }
})
answer<typeof api.getCakeOrder>('GET /cps/cake/order_info', ({ member, params }) =>
  partnerOrderReply(ownPartnerOrder(member, params.orderId, 24)),
)
answer<typeof api.cancelCakeOrder>(
  'POST /cps/cake/order_cancel',
  ({ member, params }) => cancelPartnerOrder(member, params.order_id, 24),
  {
    msg: '取消成功',
  },
)
