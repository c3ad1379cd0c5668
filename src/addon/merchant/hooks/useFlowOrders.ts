import { getMerchantDrawInfoList } from '@/api/merchant'
import { usePagedList } from '@/hooks/usePagedList'
import type { PagedData } from '@/request/client'
import type { MerchantFlowOrder } from '../api/finance'

/**
 * Paged list of the merchant's payments of one payment type, refreshed each time the page is shown.
 */
export function useFlowOrders(
  query: () => { type: string; status: 1 | 2 },
  onTotal?: (type: string, yuan?: number | string) => unknown,
) {
  async function load(page: { page: number; limit: number }) {
    const asked = query()
    const { data } = await getMerchantDrawInfoList({ ...page, ...asked })
    onTotal?.(asked.type, data?.info?.flowing_water)
    return { data: data?.list as PagedData<MerchantFlowOrder> }
  }
  return usePagedList(load, { key: 'id', size: 20, onShow: true })
}
