/**
 * Orders of partner services, stored with all other orders. An area registers its service, called a
 * channel, in its own file, as freshFlower.ts does:
 *
 *   addChannel(16, {
 *     states: [[0, '待付款'], [1, '待出票', '请耐心等待'], [2, '待使用'], [3, '退款中'], [4, '已退款']],
 *     tabs: [1, 2, 3, 4],
 *     unpaid: 0,
 *     paid: 1,
 *     cancelled: 3,
 *     cancellable: [1, 2],
 *     afterPaying: order =>
 *       changeLater(order, 10, { status: 2, productList: { ...order.more.productList, qrcode } }),
 *     afterCancelling: order => changeLater(order, 10, { status: 4 }),
 *   })
 *   seedPartnerOrders(16, () => [{ id: 6301, status: 2, money: '80.00', productList: { … } }])
 *
 * This is enough for the tabs, the order list and `/cps/order_info`. The area's own endpoints use
 * `addPartnerOrder`, `cancelPartnerOrder` and `partnerOrderReply(ownPartnerOrder(…))`. The ID
 * ranges are in orders.ts.
 */
import type { CpsOrder, CpsOrderExtension, CpsOrderItem } from '../../src/api/cps'
import type { CpsChannelId } from '../../src/config/partner-services'
import { toFen } from '../../src/utils/money'
import { dateText, daysAgo, demand, orderNumber, refuse } from '../basics'
import { picture } from '../pictures'
import { changeBalance } from './ledger'
import type { Member } from './members'
import { addOrder, onPaid, type Order, ordersOf, seedOrders } from './orders'

/**
 * Key of a channel: its number, or "refuelling", which has no number and uses separate endpoints.
 */
export type ChannelKey = CpsChannelId | 'refuelling'

export interface Channel {
  states: [id: number, name: string, description?: string][]
  /** States that have a tab in the order list. Default: all. */
  tabs?: number[]
  /** State of a new, a paid and a cancelled order. */
  unpaid: number
  paid: number
  cancelled?: number
  cancellable?: number[]
  afterPaying?(order: Order): void
  afterCancelling?(order: Order): void
}

/**
 * Fields of a partner order: those that the app receives, and additional ones of the partner
 * service. `status` is the ID of one of the channel's `states`.
 */
type Facts = Partial<CpsOrder> & Record<string, unknown>
/** Contents of `more` in a partner order. */
export interface PartnerOrder extends Facts {
  channelId: ChannelKey
  /**
   * The reply contains `items` as `jsonExtension.orderItems`, and the fields of `extension`
   * directly in `jsonExtension`.
   */
  items?: CpsOrderItem[]
  extension?: CpsOrderExtension
}

const channels = new Map<string, Channel>()
export function addChannel(key: ChannelKey, channel: Channel) {
  if (channels.has(String(key))) throw new Error(`The sandbox has channel ${key} twice`)
  channels.set(String(key), channel)
}
// Products that partners sell on their own pages.
addChannel(0, {
  states: [
    [1, '待付款', '请尽快完成支付'],
    [2, '已支付', '感谢您的使用'],
  ],
  unpaid: 1,
  paid: 2,
})
function channelOf(key: ChannelKey): Channel {
  const channel = channels.get(String(key))
  if (!channel) throw new Error(`The sandbox has no channel ${key}: register it with addChannel`)
  return channel
}

export function channelTabs(key: ChannelKey) {
  const { states, tabs } = channelOf(key)
  return states.filter(([id]) => !tabs || tabs.includes(id)).map(([id, name]) => ({ id, name }))
}

export function partnerOrderItem(
  productId: number,
  productName: string,
  price: string,
  emoji: string,
  categoryName: string,
): CpsOrderItem {
  const image = picture('goods', emoji)
  return {
    productId,
    productName,
    price,
    discountPrice: price,
    count: 1,
    categoryName,
    image,
    url: image,
  }
}

// ---- stages of an order ----

/** Returns the fields that all partner orders have. */
const orderFields = (member_id: number, money: string, extra: PartnerOrder) => ({
  member_id,
  trade_type: 'cps',
  goods: [],
  goods_money: money,
  delivery_money: '0.00',
  discount_money: '0.00',
  order_money: money,
  more: { status: channelOf(extra.channelId).unpaid, ...extra },
})
/** Adds an unpaid order. The payment page finds it by its `order_no`. */
export const addPartnerOrder = (
  { member_id }: Pick<Member, 'member_id'>,
  money: string,
  extra: PartnerOrder,
) => addOrder(orderFields(member_id, money, extra))

type Seed = Facts &
  Pick<PartnerOrder, 'items' | 'extension'> & {
    id: number
    status: number
    money: string
    days?: number
    member_id?: number
  }
function makePastOrder(
  channelId: ChannelKey,
  { id, money, days = 0, member_id = 1001, ...facts }: Seed,
): Order {
  const { unpaid, cancelled } = channelOf(channelId)
  const time = dateText(daysAgo(days))
  const isUnpaid = facts.status === unpaid
  const paidStatus = facts.status === cancelled ? '-1' : '2'
  return {
    ...orderFields(member_id, money, { ...facts, channelId }),
    order_id: id,
    order_no: orderNumber(id),
    create_time: time,
    status: isUnpaid ? '1' : paidStatus,
    pay: isUnpaid ? undefined : { type: 'balancepay', type_name: '余额支付', pay_time: time },
  }
}
/**
 * Adds partner orders to the initial data. Each order is `days` old. By default, the orders belong
 * to the demo member. All paid orders were paid from the balance.
 */
export const seedPartnerOrders = (channelId: ChannelKey, seeds: () => Seed[]) =>
  seedOrders(() => seeds().map(seed => makePastOrder(channelId, seed)))

onPaid.cps = order => {
  const { paid, afterPaying } = channelOf(order.more.channelId)
  order.more.status = paid
  afterPaying?.(order)
}

/** Changes fields of the order after some seconds. Cancelling the order drops pending changes. */
export function changeLater(order: Order, seconds: number, facts: Facts) {
  const change = { at: Date.now() + seconds * 1000, facts }
  order.more.steps = [...(order.more.steps ?? []), change].sort((a, b) => a.at - b.at)
}
/**
 * Applies the changes from `changeLater` that are due. Tests apply all of them at once with
 * `applyDueChanges(order, Infinity)`.
 */
export function applyDueChanges(order: Order, now = Date.now()) {
  while (order.more.steps?.[0]?.at <= now) {
    const { facts } = order.more.steps.shift()
    Object.assign(order.more, facts)
  }
  return order
}

/** Returns the member's orders of a channel, or of all channels, in their current state. */
function partnerOrdersOf(member: Member, channel?: ChannelKey) {
  const orders = ordersOf(member, ['cps'])
  const channelOrders =
    channel === undefined
      ? orders
      : orders.filter(({ more }) => String(more.channelId) === String(channel))
  return channelOrders.map(order => applyDueChanges(order))
}
const tradeNoOf = ({ more, pay, order_no }: Order): string =>
  more.tradeNo ?? (pay ? `T${order_no}` : '')

/** Finds an order of the member by ID, order number or trade number. */
export function ownPartnerOrder(member: Member, key: unknown, channel?: ChannelKey): Order {
  const order = partnerOrdersOf(member, channel).find(candidate => {
    const { order_id, order_no } = candidate
    return key && [String(order_id), order_no, tradeNoOf(candidate)].includes(String(key))
  })
  return order ?? refuse('订单不存在')
}

/**
 * Cancels a partner order. If the order was paid from the member's balance, refunds the amount to
 * the balance.
 */
export function cancelPartnerOrder(
  member: Member,
  key: unknown,
  channel: ChannelKey,
  facts: Facts = {},
) {
  const order = ownPartnerOrder(member, key, channel)
  const { cancellable, cancelled, afterCancelling } = channelOf(channel)
  demand(cancellable?.includes(order.more.status), '当前订单状态无法取消')
  order.status = '-1'
  Object.assign(order.more, facts, { status: cancelled, steps: [] })
  if (order.pay?.type === 'balancepay')
    changeBalance(member, 'balance', '订单退款', toFen(order.order_money))
  afterCancelling?.(order)
}

// ---- orders as the app receives them ----

export function partnerOrderReply<Shown extends CpsOrder = CpsOrder>(order: Order): Shown {
  const { items, extension, channelId, steps: _steps, ...facts } = order.more as PartnerOrder
  const [, name = '', description] =
    channelOf(channelId).states.find(([id]) => id === facts.status) ?? []
  return {
    id: order.order_id,
    orderNo: order.order_no,
    tradeNo: tradeNoOf(order),
    statusName: { name, description },
    payAmount: order.order_money,
    cost_price: String(items?.[0]?.price ?? order.order_money),
    number: items?.length ?? 1,
    createtime: order.create_time,
    paytime: order.pay?.pay_time,
    payTypeName: order.pay?.type_name,
    payTypeIcon: order.pay && picture('icon', '👛'),
    jsonExtension: JSON.stringify({ orderItems: items, ...extension }),
    ...facts,
  } as Shown
}

/**
 * Returns the member's orders of a channel, newest first. `status` is one state, several separated
 * by ",", or empty for all.
 */
export function channelOrders<Shown extends CpsOrder = CpsOrder>(
  member: Member,
  channel: ChannelKey,
  status: unknown = '',
): Shown[] {
  const states = String(status).split(',')
  return partnerOrdersOf(member, channel)
    .filter(({ more }) => status === '' || states.includes(String(more.status)))
    .sort((a, b) => b.create_time.localeCompare(a.create_time))
    .map(order => partnerOrderReply<Shown>(order))
}
