import { reactive, ref, shallowRef, type Ref } from 'vue'
import {
  getLocalLifeMerchantList,
  type LocalLifeMerchant,
  type LocalLifeMerchants,
} from '@/api/merchant'
import { usePagedList, type PagedList } from '@/hooks/usePagedList'
import { getStorage, setStorage } from '@/platform/storage'
import { openPage } from '@/utils/navigation'

/**
 * Sort order. First in the list are: 0 the newest, 1 those with the most points, 2 with the fewest
 * points, 3 the nearest, 4 the farthest.
 */
export type LocalLifeSort = 0 | 1 | 2 | 3 | 4
export interface LocalLife {
  sort: LocalLifeSort
  merchants: PagedList<LocalLifeMerchant>
  /** Data of the latest response: its rows, and texts and settings of the list. */
  latest?: Partial<LocalLifeMerchants>
  open(merchant: LocalLifeMerchant): unknown
}

/**
 * Whether the merchant's page was opened from a list of this app. Anybody can write a link to the
 * page with false data, so a phone number, or a description that could contain one, is shown only
 * if this is true.
 */
export const isOpenedHere = (info?: string) => !!info && getStorage('openedMerchant') === info

/**
 * Sortable list of local merchants. `locate` returns the position as "longitude,latitude". The page
 * starts the first request itself.
 */
export function useLocalLife(
  locate: () => Promise<string>,
  keywords: Ref<string> = ref(''),
  category_id: string | number = 0,
): LocalLife {
  const nearestFirst = 3
  const sort = ref<LocalLifeSort>(nearestFirst)
  const latest = shallowRef<Partial<LocalLifeMerchants>>()
  async function load({ page }: { page: number }) {
    const reply = await getLocalLifeMerchantList({
      lnglat: await locate(),
      keywords: keywords.value,
      category_id,
      sort: sort.value,
      page,
    })
    latest.value = reply.data
    // The merchant's page sends no request of its own, so store these settings for it.
    setStorage('warning', reply.data?.warning)
    setStorage('show_img', reply.data?.show_img)
    return reply
  }
  // The server determines the page size, so a short page is not the end of the list, only an empty
  // one.
  const merchants = usePagedList(load, {
    key: 'id',
    size: 1,
    rows: ({ data }) => data?.list,
    total: () => undefined,
    immediate: false,
  })
  function open(merchant: LocalLifeMerchant) {
    const info = JSON.stringify(merchant)
    // `isOpenedHere` compares the page's data with this value.
    setStorage('openedMerchant', info)
    return openPage({
      url: '/addon/merchant/pages/LocalLife/LocalLife_details/LocalLife_details',
      param: { info },
    })
  }
  return reactive({ sort, merchants, latest, open })
}
