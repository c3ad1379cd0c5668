import { computed, reactive, shallowRef, toRefs } from 'vue'
import { getLocation } from '@/platform/position'
import { keepPlace, keepPosition, lnglatOf, noWords, whereAmI, type PlaceWords } from '@/utils/whereAmI'

export interface Place extends PlaceWords {
  /** For `city-label`, with `locating`: the given name, the city, or why there is none. Empty without a position. */
  label: string
  /** "longitude,latitude" and its halves; empty without a position. */
  lnglat: string
  longitude: string
  latitude: string
  locating: boolean
  /** Done once the newest search has ended, however it went: a list awaits this before it asks. */
  ready(): Promise<void>
  /** Asks the phone anew; what is known stays when it does not tell. */
  locate(): Promise<void>
  /** The member has picked a city: the position stays, and a search that still runs no longer counts. */
  choose(city: string): void
}

interface PlaceOptions {
  /** A picked place's name: the map service is not asked. */
  name?: string
  /** A picked place's "longitude,latitude": the phone is not asked. */
  location?: string
  /** Other pages read what is found with `keptPlace`. */
  keep?: boolean
  /** False: the page calls `locate` or `choose` itself. */
  immediate?: boolean
}

/** Counted over all pages: one that lies below may still be waiting for the phone. */
let newestToKeep = 0

/** The place that a page looks around: `usePlace({ name, location })` with what its query has of them. The newest choice counts. */
export function usePlace({ name = '', location = '', keep = false, immediate = true }: PlaceOptions = {}): Place {
  const known = reactive({ ...noWords, label: name, lnglat: location })
  const running = shallowRef<{ ended: Promise<void>; end(): void }>()

  function stop() {
    running.value?.end()
    running.value = undefined
  }
  async function ready() {
    while (running.value) await running.value.ended
  }
  async function search(name = '', lnglat = '') {
    stop()
    let end = () => {}
    const mine = (running.value = { ended: new Promise<void>(done => (end = done)), end })
    const turn = keep && ++newestToKeep

    if (!lnglat) {
      const position = await (keep ? keepPosition() : getLocation().catch(() => undefined))
      // A city that was picked meanwhile has no position of its own.
      if (position) known.lnglat = lnglat = lnglatOf(position)
    }
    const found = lnglat && !name && running.value === mine ? await whereAmI(lnglat) : undefined
    if (running.value !== mine) return
    if (found) {
      const { city, province, areaCode, address, label } = found
      if (city || !known.city) Object.assign(known, { city, province, areaCode, address, label })
      if (city && turn === newestToKeep) keepPlace(found)
    }
    stop()
  }
  function locate() {
    search()
    return ready()
  }
  function choose(city: string) {
    Object.assign(known, noWords, { city, label: city })
    stop()
  }

  if (immediate) search(name, location)

  const half = (at: number) => computed(() => known.lnglat.split(',')[at] ?? '')
  const locating = computed(() => !!running.value)
  return reactive({ ...toRefs(known), longitude: half(0), latitude: half(1), locating, ready, locate, choose })
}
