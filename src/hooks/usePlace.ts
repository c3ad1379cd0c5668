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
  /**
   * Text for `city-label`: the name of a picked place, otherwise the city or why it is unknown.
   * Empty without a position.
   */
  label: string
  /** "longitude,latitude", and both values separately. Empty without a position. */
  lnglat: string
  longitude: string
  latitude: string
  locating: boolean
  /** Resolves when locating has ended, even without success. Lists await this before they load. */
  ready(): Promise<void>
  /** Locates again. If that fails, the place stays as it was. */
  locate(): Promise<void>
}

interface PlaceOptions {
  /** Name of a picked place, for which the map service is not queried. */
  name?: string
  /** "longitude,latitude" of a picked place, for which the phone's position is not used. */
  location?: string
  /**
   * Whether to save the place, so that other pages can read it with `keptPlace`. The page shown
   * last determines the saved place.
   */
  keep?: boolean
}

/**
 * Number of times that pages with `keep` have been shown. Only the page shown last may save its
 * place: one below it may still be locating.
 */
let newestToKeep = 0

/**
 * Place for which a page shows its offers: where the phone is, or a picked one. Pass `name` and
 * `location` if the query of the page has them.
 */
export function usePlace({ name = '', location = '', keep = false }: PlaceOptions = {}): Place {
  const known = reactive({ ...noWords, label: name, lnglat: location })

  let turn = 0
  /** Place that was saved before. The page uses it as long as it has no city of its own. */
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
