import { computed, shallowReactive } from 'vue'
import { isPaid, isUnpaid, type CpsOrder, type CpsOrderSource } from '@/api/cps'
import { confirm, hideToast } from '@/platform/messages'
import {
  failureText,
  needsMember,
  type ApiReply,
  type PagedData,
  type ReadOptions,
} from '@/request/client'
import { isPayable, payPartnerOrder, tellOrderMade, type CheckstandMold } from '@/utils/checkstand'
import { openPage, type OpenPage } from '@/utils/navigation'
import { parseDateToUnix, serverNow } from '@/utils/time'
import { useStillHere } from './useStillHere'
import { sendOnce, settleDoubt, type Outcome } from './useSubmit'

interface OrderForm<Order extends CpsOrder> extends Pick<Outcome, 'waiting' | 'refused'> {
  /** As the member would call it: "演出票订单". */
  what: string
  mold: CheckstandMold
  /** The page that lists the service's orders, and the calls behind it. */
  seenAt: OpenPage
  source: Pick<CpsOrderSource<Order>, 'orders'>
  /** `isThis` tells all that is chosen: an order that an earlier visit has left unpaid is opened, too. */
  reopens?: boolean
}

/** In seconds: the phone's clock and the server's are never quite alike. */
const clockDifference = 10
const unixOf = (time?: string) => parseDateToUnix(time) ?? 0

/**
 * The order form of a partner service. Unchanged, it opens the checkstand of its order again and makes no second one: the
 * first may hold the very seat or hour. An order that the checkstand has found paid, closed or refused frees the form.
 */
export function useOrderForm<Order extends CpsOrder>({
  what,
  mold,
  seenAt,
  source,
  reopens,
  ...words
}: OrderForm<Order>) {
  /** By what was chosen. */
  const made = shallowReactive(new Map<string, string>())
  const isStillHere = useStillHere()

  const newest = async (options?: ReadOptions<PagedData<Order>>) =>
    (await source.orders({ page: 1, limit: 20, status: '' }, options)).data.data
  const waits = (order: Order) => isUnpaid(order) && isPayable(order.orderNo)

  /** The order whose answer was lost, if it is surely this one. The answer may be the first that tells how wrong the phone's clock is. */
  async function find(sentAt: number, isThis: (order: Order) => boolean) {
    const orders = await newest()
    const since = Math.floor(serverNow(sentAt)) - clockDifference
    const found = orders.filter(
      order =>
        unixOf(order.createtime) >= since &&
        !isPaid(order) &&
        ![...made.values()].includes(order.orderNo) &&
        isThis(order),
    )
    return found.length === 1 && { code: 1, msg: '', data: { orderNo: found[0].orderNo } }
  }

  /** What an earlier visit has left unpaid. The server may refuse who has no order yet; without an answer nothing is ordered. */
  async function findLeft(isThis: (order: Order) => boolean) {
    const none = { data: [], total: 0, current_page: 1, last_page: 1 }
    const left = (await newest({ none })).find(order => waits(order) && isThis(order))
    // Who has gone meanwhile wants neither this one nor another.
    if (!(await isStillHere())) throw { declined: what }
    if (left) settleDoubt(what)
    return left?.orderNo
  }

  /** What the server refuses may be held by the member's own unpaid order. */
  async function explain(failure: unknown, isInTheWay: (order: Order) => boolean): Promise<never> {
    const isRefusal = 'code' in Object(failure) && !needsMember(failure)
    const orders = isRefusal ? await newest({ silent: true }).catch(() => []) : []
    if (orders.some(order => waits(order) && isInTheWay(order)) && (await isStillHere())) {
      // The question has its words.
      hideToast()
      if (
        await confirm(`${failureText(failure, '请求失败')}，您有尚未支付的${what}`, {
          confirmText: '去查看',
        })
      )
        await openPage(seenAt)
    }
    throw failure
  }

  return {
    /** The order that was made here and waits to be paid. */
    unpaid: computed(() => [...made.values()].findLast(isPayable)),
    /**
     * Inside a `useSubmit`: makes the order for what the member has chosen, unless it exists, and opens its checkstand.
     * `choice` names the goods or the account too: by it a form that is opened later knows a lost order as its own.
     * `isThis` tells by its facts whether an order of the list is for this choice, and `isInTheWay` whether the server may
     * refuse another one beside it: the member is then led to their orders.
     */
    async order(
      choice: object,
      create: () => Promise<ApiReply<{ orderNo: string }>>,
      isThis: (order: Order) => boolean,
      isInTheWay?: (order: Order) => boolean,
    ) {
      const key = JSON.stringify(choice)
      let orderNo = made.get(key)
      if (!orderNo || !isPayable(orderNo)) orderNo = reopens ? await findLeft(isThis) : undefined
      if (!orderNo) {
        const sentAt = Date.now()
        const reply = sendOnce(create, {
          ...words,
          what,
          seenAt,
          ask: () => find(sentAt, isThis),
          sent: choice,
        })
        orderNo = (
          await (isInTheWay ? reply.catch(failure => explain(failure, isInTheWay)) : reply)
        ).data.orderNo
        // `useSubmit` tells that it is made.
        if (!orderNo) throw new Error('The order has no number.')
      }
      made.set(key, orderNo)
      const open = () => payPartnerOrder(orderNo, mold)
      await ((await isStillHere()) ? open() : tellOrderMade(open))
    },
  }
}
