/*
 * Sells phone top-ups as partner orders on channel 20, at 99 % of the face amount. The phone
 * number decides the carrier, and a number without a known prefix stops the order. Paying starts a
 * later change to the arrived state and may save the number, and that saved number is also how a
 * first order is told from a later one.
 */
import type * as api from '../src/addon/phone_credit/api'
import { fromFen } from '../src/utils/money'
import { answer } from './answer'
import { dateText, daysAgo, demand, refuse } from './basics'
import { seedMember } from './state/members'
import {
  addChannel,
  addPartnerOrder,
  partnerOrderItem,
  changeLater,
  seedPartnerOrders,
} from './state/partner-orders'
import { personsOf, savePerson, seedPerson } from './state/persons'

addChannel(20, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '充值中', '预计 24 小时内到账'],
    [3, '已到账', '感谢您的使用'],
    [4, '已退款', '充值未成功，款项已原路退回'],
  ],
  unpaid: 1,
  paid: 2,
  afterPaying(order) {
    changeLater(order, 15, { status: 3 })
    // Save the first number that the member tops up.
    const hasSavedNumber = personsOf(order, 20).length > 0
    // The rest must run only once per member, as the saved number marks the end of first-order
    // status.
    if (hasSavedNumber) return
    savePerson(order, {
      id: '',
      channel_id: 20,
      name: '',
      id_card: '',
      phone: order.more.productList.phoneNumber,
      last_order_time: dateText(daysAgo(0)),
    })
  },
})

/**
 * The ranges share no prefix, so their order does not matter. [0-27-9] means 0 to 2 and 7 to 9:
 * 157 belongs to 中国移动, while 155 falls to 中国联通.
 */
const carriers = {
  中国移动: /^1(3[4-9]|5[0-27-9]|8[2-478])/,
  中国联通: /^1(3[0-2]|5[56]|8[56])/,
  中国电信: /^1(33|53|8[019])/,
}
function carrierOf(phone: string) {
  const [name] = Object.entries(carriers).find(([, prefix]) => prefix.test(phone)) ?? []
  return name ?? refuse('暂不支持该号段')
}
/**
 * Yuan times 99 gives the price in fen: 100 yuan costs 9900 fen, or 99.00.
 */
const orderFields = (phoneNumber: string, yuan: number) => ({
  productList: { phoneNumber, gameArea: carrierOf(phoneNumber) },
  items: [partnerOrderItem(yuan, `${yuan}元话费`, fromFen(yuan * 99), '📱', '话费')],
})
seedPartnerOrders(20, () => [
  { id: 6501, status: 3, days: 12, money: '99.00', ...orderFields('13800138000', 100) },
  { id: 6502, status: 4, days: 40, money: '49.50', ...orderFields('18600001111', 50) },
])
/**
 * This member starts with a saved number, so check_first_order refuses them.
 */
const regular = seedMember(1440, '话费老用户')
seedPerson(regular, {
  channel_id: 20,
  phone: regular.mobile,
  last_order_time: dateText(daysAgo(30)),
})

const amounts = [30, 50, 100, 200, 300, 500]
answer<typeof api.getTopUpAmounts>('GET /cps/direct_charge/money_map', () =>
  amounts.map(money => ({ money, name: `${money}元` })),
)
answer<typeof api.checkFirstOrder>('GET /cps/direct_charge/check_first_order', ({ member }) =>
  demand(!personsOf(member, 20).length, '不是首单'),
)
answer<typeof api.getCarrier>('POST /cps/direct_charge/tel_info', ({ params }) => ({
  gameArea: carrierOf(params.phone),
}))
answer<typeof api.createTopUpOrder>(
  'POST /cps/direct_charge/order_create',
  ({ member, params: { phone, money } }) => {
    // The comparison is strict, so money must arrive as a number; the text '50' is refused.
    demand(amounts.includes(money), '请选择充值金额')
    const { order_no } = addPartnerOrder(member, fromFen(money * 99), {
      channelId: 20,
      ...orderFields(phone, money),
    })
    return { orderNo: order_no }
  },
)
