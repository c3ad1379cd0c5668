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

const refundedGoodsOf = ({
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
  refund_type_name: order.refund_type_name ?? '',
  apply_money: order.refund_money,
  money: order.money,
  order_goods: refundedGoodsOf(order),
  goodsQuery: goodsQuery(order),
  reason: order.refund_reason ?? '',
  remark: order.refund_remark ?? '',
  shop_reason: order.close_remark ?? '',
  create_time: order.create_time,
  refund_log: [],
})

/**
 * Creates a function that loads the order for a refund form. `initialValuesOf` returns the initial
 * values of the fields. If the page's query has no order ID, `fallbackPage` replaces the page.
 */
function createTermsLoader(
  fallbackPage: OpenPage & { title: string },
  initialValuesOf: (order: SeckillOrder) => Partial<RefundTerms>,
) {
  return async ({ order_id }: RefundQuery): Promise<{ data?: RefundTerms }> => {
    if (!order_id) {
      await redirectWithMessage(fallbackPage)
      return {}
    }
    const { data: order } = await getSeckillOrderDetail(order_id)
    if (!order) return {}
    const canReturnGoods = order.delivery_type_config.verify_type === 'default'
    return {
      data: {
        order_goods: refundedGoodsOf(order),
        refund_money: order.refund_money,
        is_return: Number(canReturnGoods),
        ...initialValuesOf(order),
      },
    }
  }
}
const toRefundForm = ({
  order_id,
  refund_type,
  reason,
  remark,
  voucher,
}: RefundQuery & RefundApplication) =>
  ({ id: order_id!, refund_type, apply_money: '', reason, remark, voucher }) as const
const orderPageOf = ({ order_id }: RefundQuery): OpenPage => ({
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
    const orders = reply.data?.data ?? []
    const refunds = orders.map(order => asRefund(order, order.order_no))
    return { ...reply, data: { ...reply.data, data: refunds } }
  },
  async getDetail(id) {
    const { data } = await getSeckillOrderDetail(id)
    return { data: data && asRefund(data, data.refund_no) }
  },
  getLog: getSeckillRefundLog,
  getReasons: getSeckillRefundReason,
  withdraw: cancelSeckillRefund,
  apply: {
    load: createTermsLoader({ ...orderList, title: '缺少订单id' }, order => ({
      refund_money: formatMoney(order.refund_money),
      refund_charge_money: formatMoney(order.refund_charge_money),
    })),
    send: (form, { refund_money, refund_charge_money }) =>
      applySeckillRefund({ ...toRefundForm(form), refund_money, refund_charge_money }),
    // The server numbers the refund types from 0 in the first application, but from 1 when an
    // application is edited.
    kinds: [
      { ...refundKinds[0], value: 0 },
      { ...refundKinds[1], value: 1, note: '已收到货，与商家协商处理' },
    ],
    isFixed: true,
    next: orderPageOf,
  },
  edit: {
    load: createTermsLoader({ url: list, mode: 'redirectTo', title: '缺少订单号' }, order => ({
      reason: order.refund_reason,
      remark: order.refund_remark || order.remark,
      voucher: order.refund_voucher || [],
    })),
    send: form => applySeckillRefund(toRefundForm(form)),
    kinds: refundKinds,
    isFixed: true,
    next: orderPageOf,
  },
}
