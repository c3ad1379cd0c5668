import { reactive, ref } from 'vue'
import type { DistanceChoice, MapTip } from '@/api/map'
import { usePagedList, type PagedList } from '@/hooks/usePagedList'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { openPage } from '@/utils/navigation'
import { getNearbyMerchantList, type MerchantCategory, type NearbyMerchant } from '../api/nearby'

// ---- place picked by the member, stored until the list reads it ----

const pickedKey = 'nearby_location_params'
export type PickedPlace = Pick<MapTip, 'name' | 'location'>

export const storePickedPlace = ({ name, location }: PickedPlace) =>
  setStorage(pickedKey, { name, location, timestamp: Date.now() })
/** Reads the picked place and removes it from the storage. */
export function takePickedPlace(): PickedPlace | undefined {
  const pickedPlace = getStorage(pickedKey)
  removeStorage(pickedKey)
  return pickedPlace && pickedPlace.location ? pickedPlace : undefined
}

/**
 * Whether the member has tapped "重新定位". The nearby tab then locates the phone again instead of
 * showing the previous place.
 */
export const isRelocationDue = ref(false)

// ---- merchants around a place ----

export interface NearbyFilter {
  category?: MerchantCategory
  distance?: DistanceChoice
  sort: 1 | 2
  /** Whether to show only merchants that offer tasks. */
  hasTasks?: boolean
}
export interface Nearby {
  filter: NearbyFilter
  merchants: PagedList<NearbyMerchant>
  open(merchant: NearbyMerchant): unknown
}

/**
 * List of merchants around a place. `locate` returns the place as "longitude,latitude". The list
 * does not load until the page starts it.
 */
export function useNearby(locate: () => Promise<string>, keywords = ref('')): Nearby {
  const filter = ref<NearbyFilter>({ sort: 1 })
  const lnglat = ref('')
  const merchants = usePagedList(
    async (page: { page: number; page_size: number }) => {
      lnglat.value = await locate()
      const { category, distance, sort, hasTasks } = filter.value
      return getNearbyMerchantList({
        ...page,
        lnglat: lnglat.value,
        keywords: keywords.value,
        category_id: category?.id ?? 0,
        sort,
        merchant_magic_push_msg: hasTasks ? 1 : 0,
        distance: distance?.value,
      })
    },
    {
      key: 'id',
      parameterNames: { size: 'page_size' },
      rows: ({ data }) => data?.list,
      total: ({ data }) => data?.total,
      restartOn: filter,
      immediate: false,
    },
  )
  const open = ({ member_id }: NearbyMerchant) =>
    openPage({
      url: '/addon/shop/pages/nearby/details',
      param: { id: member_id, lnglat: lnglat.value },
    })
  return reactive({ filter, merchants, open })
}
