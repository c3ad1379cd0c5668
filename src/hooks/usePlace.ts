import { computed, reactive, shallowRef, toRefs } from 'vue'
import { onPullDownRefresh, onShow } from '@/platform/page'
import { getLocation } from '@/platform/position'
import {
  keepPlace,
  keepPosition,
  keptPlace,
  lnglatOf,
  noWords,
  whereAmI,
  type PlaceWords,
} from '@/utils/whereAmI'

export interface Place extends PlaceWords {
  /** For `city-label`, with `locating`: the given name, the city, or why there is none. Empty without a position. */
  label: string
  /** "longitude,latitude" and its halves; empty without a position. */
  lnglat: string
  longitude: string
  latitude: string
  locating: boolean
  /** Done once the search has ended, however it went: a list awaits this before it asks. */
  ready(): Promise<void>
  /** Searches once more; what is known stays when that finds nothing. */
  locate(): Promise<void>
}

interface PlaceOptions {
  /** A picked place's name: the map service is not asked. */
  name?: string
  /** A picked place's "longitude,latitude": the phone is not asked. */
  location?: string
  /** Other pages read with `keptPlace` where the page that was shown last looks around. */
  keep?: boolean
}

/** Counted over all pages: one that lies below may still be waiting for the phone. */
let newestToKeep = 0

/** The place that a page looks around: `usePlace({ name, location })` with what its query has of them. */
export function usePlace({ name = '', location = '', keep = false }: PlaceOptions = {}): Place {
  const known = reactive({ ...noWords, label: name, lnglat: location })

  let turn = 0
  /** Without a city of its own the page looks around the one that was kept before. */
  const before = keptPlace()
  function keepShown() {
    const shown = known.city ? known : before
    if (shown.city && turn === newestToKeep) keepPlace(shown)
  }
  if (keep) {
    onShow(() => {
      turn = ++newestToKeep
      keepShown()
    })
  }

  async function find() {
    if (!location) {
      const position = await (keep ? keepPosition() : getLocation().catch(() => undefined))
      if (position) known.lnglat = lnglatOf(position)
    }
    if (name || !known.lnglat) return
    const { city, province, areaCode, address, label } = await whereAmI(known.lnglat)
    if (city || !known.city) Object.assign(known, { city, province, areaCode, address, label })
    if (keep) keepShown()
  }
  const running = shallowRef<Promise<void>>()
  const ready = async () => running.value
  const locate = () => (running.value ??= find().finally(() => (running.value = undefined)))
  locate()
  onPullDownRefresh(() => known.lnglat || locate())

  const half = (at: number) => computed(() => known.lnglat.split(',')[at] ?? '')
  const locating = computed(() => !!running.value)
  return reactive({
    ...toRefs(known),
    longitude: half(0),
    latitude: half(1),
    locating,
    ready,
    locate,
  })
}
