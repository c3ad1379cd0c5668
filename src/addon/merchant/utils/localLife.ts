import { reactive, ref, shallowRef, type Ref } from 'vue'
import {
  getLocalLifeMerchantList,
  type LocalLifeMerchant,
  type LocalLifeMerchants,
} from '@/api/merchant'
import { usePagedList, type PagedList } from '@/hooks/usePagedList'
import { getStorage, setStorage } from '@/platform/storage'
import { openPage } from '@/utils/navigation'

/** First come with 0 the newest, 1 those with the most points, 2 with the fewest, 3 the nearest, 4 the farthest. */
export type LocalLifeSort = 0 | 1 | 2 | 3 | 4
export interface LocalLife {
  sort: LocalLifeSort
  merchants: PagedList<LocalLifeMerchant>
  /** What came with the newest rows. */
  about?: Partial<LocalLifeMerchants>
  open(merchant: LocalLifeMerchant): unknown
}

/** Anybody can write a link to a merchant's page: only what a list here has opened may name a number to call, in its text too. */
export const isOpenedHere = (info?: string) => !!info && getStorage('openedMerchant') === info

/** `locate` tells the place, as "longitude,latitude"; the page says when the list begins. */
export function useLocalLife(
  locate: () => Promise<string>,
  keywords: Ref<string> = ref(''),
  category_id: string | number = 0,
): LocalLife {
  const sort = ref<LocalLifeSort>(3)
  const about = shallowRef<Partial<LocalLifeMerchants>>()
  async function load({ page }: { page: number }) {
    const reply = await getLocalLifeMerchantList({
      lnglat: await locate(),
      keywords: keywords.value,
      category_id,
      sort: sort.value,
      page,
    })
    about.value = reply.data
    // The merchant's own page asks nobody.
    setStorage('warning', reply.data?.warning)
    setStorage('show_img', reply.data?.show_img)
    return reply
  }
  // The server decides how many make a page: only an empty one is the end.
  const merchants = usePagedList(load, {
    key: 'id',
    size: 1,
    rows: ({ data }) => data?.list,
    total: () => undefined,
    immediate: false,
  })
  function open(merchant: LocalLifeMerchant) {
    const info = JSON.stringify(merchant)
    setStorage('openedMerchant', info)
    return openPage({
      url: '/addon/merchant/pages/LocalLife/LocalLife_details/LocalLife_details',
      param: { info },
    })
  }
  return reactive({ sort, merchants, about, open })
}
