import type { RefundApplication, RefundedGoods, RefundQuery, RefundTerms } from '@/api/refund'
import { formatMoney } from '@/utils/money'
import { redirectWithMessage, type OpenPage } from '@/utils/navigation'
import { refundKinds, type Refund, type RefundArea, type RefundState } from '@/utils/refund'
import {
  applySeckillRefund,
  cancelSeckillRefund,
  getSeckillOrderDetail,
  getSeckillRefundLog,
  getSeckillRefundReason,
  getSeckillRefunds,
  type SeckillOrder,
} from '../api'
import { goodsQuery, home, orderList, orderPage } from './order'

const pictures: Record<string, RefundState['picture']> = {
  1: 'payment',
  2: 'payment',
  3: 'close',
  4: 'payment',
  5: 'close',
  6: 'payment',
  7: 'payment',
  8: 'complete',
  '-1': 'close',
}
const actions: Record<string, RefundState | undefined> = {
  1: { list: ['withdraw'], detail: ['withdraw'] },
  3: { list: ['edit'], detail: ['withdraw', 'edit'] },
}

const goodsOf = ({
  goods,
  goods_name,
  sku_name,
  goods_price,
  num,
}: SeckillOrder): RefundedGoods => ({
  goods_image_thumb_small: goods?.goods_cover_thumb_small ?? '',
  goods_name: goods_name ?? '',
  sku_name: sku_name ?? '',
  price: goods_price,
  num,
})

/**
 * Converts an order to a refund record. `shownNo` is the number that the member sees and copies.
 */
const asRefund = (order: SeckillOrder, shownNo: string): Refund => ({
  order_id: String(order.id),
  order_refund_no: shownNo,
  status: String(order.refund_status),
  status_name: order.refund_status_name,
  refund_type_name: order.refund_type_name,
  apply_money: order.refund_money,
  money: order.money,
  order_goods: goodsOf(order),
  goodsQuery: goodsQuery(order),
  reason: order.refund_reason,
  remark: order.refund_remark,
  shop_reason: order.close_remark,
  create_time: order.create_time,
  refund_log: [],
})

/**
 * Creates the loader of a refund form. `from` takes the initial values from the order. Without an
 * order ID, the page is replaced by `giveWay`.
 */
const termsLoader =
  (giveWay: OpenPage & { title: string }, from: (order: SeckillOrder) => Partial<RefundTerms>) =>
  async ({ order_id }: RefundQuery): Promise<{ data?: RefundTerms }> => {
    if (!order_id) await redirectWithMessage(giveWay)
    const order = order_id && (await getSeckillOrderDetail(order_id)).data
    if (!order) return {}
    const is_return = Number(order.delivery_type_config.verify_type === 'default')
    return {
      data: {
        order_goods: goodsOf(order),
        refund_money: order.refund_money,
        is_return,
        ...from(order),
      },
    }
  }
const formOf = ({
  order_id,
  refund_type,
  reason,
  remark,
  voucher,
}: RefundQuery & RefundApplication) =>
  ({ id: order_id!, refund_type, apply_money: '', reason, remark, voucher }) as const
const next = ({ order_id }: RefundQuery): OpenPage => ({
  url: orderPage,
  mode: 'redirectTo',
  param: { order_id },
})

const list = '/addon/seckill/pages/refund/list'
export const seckillRefunds: RefundArea = {
  key: 'order_id',
  pages: {
    list,
    detail: '/addon/seckill/pages/refund/detail',
    edit: '/addon/seckill/pages/refund/edit_apply',
    log: '/addon/seckill/pages/refund/log',
    goods: '/addon/seckill/pages/goods/detail',
  },
  home,
  stateOf: ({ status }) => ({
    picture: pictures[status],
    list: [],
    detail: [],
    ...actions[status],
  }),
  async getList(query) {
    const reply = await getSeckillRefunds(query)
    return {
      ...reply,
      data: {
        ...reply.data,
        data: (reply.data?.data ?? []).map(order => asRefund(order, order.order_no)),
      },
    }
  },
  async getDetail(id) {
    const { data } = await getSeckillOrderDetail(id)
    return { data: data && asRefund(data, data.refund_no) }
  },
  getLog: getSeckillRefundLog,
  getReasons: getSeckillRefundReason,
  withdraw: cancelSeckillRefund,
  apply: {
    load: termsLoader({ ...orderList, title: '缺少订单id' }, order => ({
      refund_money: formatMoney(order.refund_money),
      refund_charge_money: formatMoney(order.refund_charge_money),
    })),
    send: (form, { refund_money, refund_charge_money }) =>
      applySeckillRefund({ ...formOf(form), refund_money, refund_charge_money }),
    // The server numbers the refund types from 0 in a first application, but from 1 in a changed
    // one.
    kinds: [
      { ...refundKinds[0], value: 0 },
      { ...refundKinds[1], value: 1, note: '已收到货，与商家协商处理' },
    ],
    isFixed: true,
    next,
  },
  edit: {
    load: termsLoader({ url: list, mode: 'redirectTo', title: '缺少订单号' }, order => ({
      reason: order.refund_reason,
      remark: order.refund_remark || order.remark,
      voucher: order.refund_voucher || [],
    })),
    send: form => applySeckillRefund(formOf(form)),
    kinds: refundKinds,
    isFixed: true,
    next,
  },
}
