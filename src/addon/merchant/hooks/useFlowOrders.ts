import { usePagedList } from '@/hooks/usePagedList'
import { getMerchantDrawInfoList } from '../api/finance'

/**
 * List of the payments that a merchant has received, filtered by payment type. Each response also
 * contains the total revenue of this type, which is passed to `onRevenue`.
 */
export function useFlowOrders(
  currentFilter: () => { type: string; status: 1 | 2 },
  onRevenue?: (paymentType: string, yuan?: number | string) => unknown,
) {
  async function load(page: { page: number; limit: number }) {
    // Remember the filter: the member may select another type before the response arrives.
    const filter = currentFilter()
    const { data } = await getMerchantDrawInfoList({ ...page, ...filter })
    onRevenue?.(filter.type, data?.info?.flowing_water)
    return { data: data?.list }
  }
  return usePagedList(load, { key: 'id', size: 20, onShow: true })
}
