import { usePagedList } from '@/hooks/usePagedList'
import { getMerchantDrawInfoList } from '../api/finance'

/**
 * Paged list of the merchant's payments of one payment type, refreshed each time the page is shown.
 */
export function useFlowOrders(
  currentFilter: () => { type: string; status: 1 | 2 },
  onRevenue?: (paymentType: string, yuan?: number | string) => unknown,
) {
  async function load(page: { page: number; limit: number }) {
    // The member may choose another payment type before the response arrives.
    const filter = currentFilter()
    const { data } = await getMerchantDrawInfoList({ ...page, ...filter })
    onRevenue?.(filter.type, data?.info?.flowing_water)
    return { data: data?.list }
  }
  return usePagedList(load, { key: 'id', size: 20, onShow: true })
}
