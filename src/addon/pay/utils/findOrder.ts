import { createSlOrder, getCpsPayOrder, type CpsPayOrder } from '@/api/cps'
import type { Query } from '@/platform/urls'
import type { ApiReply } from '@/request/client'
import { fromFen } from '@/utils/money'

export interface CheckstandOrder extends CpsPayOrder {
  /** Decides which ways to pay are offered. */
  channel: string
  /** Goes with the payment. */
  payOrderChannel: string
  /** The only way that it can be paid with. */
  way?: string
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
    way: data.pay_type,
    deadline: Number(query.expiredTime) || undefined,
  }
}

async function lookUp(orderNo: string, tradeNo?: string): Promise<CpsPayOrder> {
  try {
    return (await getCpsPayOrder({ orderNo, tradeNo })).data
  } catch (failure) {
    // Refused, it may be paid all the same.
    if (Number((failure as ApiReply).code ?? 401) === 401) throw failure
    return { orderNo, payAmount: '', resultPageUrl: '' }
  }
}

/** The order that the checkstand was opened for; which kind it is the keys of the query tell. */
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
