import { createSlOrder, getCpsPayOrder, type CpsPayOrder } from '@/api/cps'
import type { Query } from '@/platform/urls'
import type { ApiReply } from '@/request/client'
import { fromFen } from '@/utils/money'

export interface CheckstandOrder extends CpsPayOrder {
  /** Determines which payment methods are offered. */
  channel: string
  /** Sent with the payment. */
  payOrderChannel: string
  /** The only payment method with which this order can be paid. */
  method?: string
  /** In unix seconds. */
  deadline?: number
}
const partner = { channel: 'cps', payOrderChannel: 'cps' }

async function createTravelOrder(query: Query): Promise<CheckstandOrder> {
  const { data } = await createSlOrder({
    user_id: query.userId,
    order_no: query.orderId,
    pay_amount: fromFen(Number(query.amount)),
    product: query.product,
    old_order_no: query.oldOrderId,
    origin_order_no: query.originOrderId,
    action: query.action,
    expire_time: query.expiredTime,
  })
  return {
    ...partner,
    orderNo: data.orderNo,
    payAmount: Number(query.amount) / 100,
    resultPageUrl: data.detailUrl,
    method: data.pay_type,
    deadline: Number(query.expiredTime) || undefined,
  }
}

async function lookUp(orderNo: string, tradeNo?: string): Promise<CpsPayOrder> {
  try {
    return (await getCpsPayOrder({ orderNo, tradeNo })).data
  } catch (failure) {
    // Even if the server rejects the lookup, it may accept a payment. Rethrow only if the member
    // must sign in, or without a response.
    if (Number((failure as ApiReply).code ?? 401) === 401) throw failure
    return { orderNo, payAmount: '', resultPageUrl: '' }
  }
}

/**
 * Returns the order for which the checkstand was opened. The keys of the query determine its kind.
 */
export async function findOrder(query: Query): Promise<CheckstandOrder | undefined> {
  const {
    product,
    action,
    orderNo,
    channel,
    payAmount,
    payOrderChannel,
    pmoAuthCode,
    mold,
    tradeNo,
  } = query
  if (product && action) return createTravelOrder(query)
  if (!orderNo) return
  if (channel && payAmount && payOrderChannel && pmoAuthCode && mold)
    return { orderNo, payAmount, resultPageUrl: '', channel, payOrderChannel }
  return {
    ...partner,
    ...(channel && { channel }),
    ...(await lookUp(orderNo, channel && mold ? '' : tradeNo)),
  }
}
