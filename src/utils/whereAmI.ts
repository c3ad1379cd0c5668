import { amapReverseGeocode } from '@/api/map'
import { getLocation, type Position } from '@/platform/position'
import { getStorage, setStorage } from '@/platform/storage'
import type { Query } from '@/platform/urls'

/** What the map service says of a point; empty texts where it knows nothing. */
export interface PlaceWords {
  city: string
  province: string
  /** The city's code, not the district's: "330100". */
  areaCode: string
  address: string
}
/** Where the member is, in numbers and in words. */
export interface Whereabouts extends Position, PlaceWords {
  /** "longitude,latitude", as the servers read it. */
  lnglat: string
  /** The city, or why there is none. */
  label: string
}

/** The phone's position, for what is loaded with it: a screen then says why nothing is there. */
export const findPosition = () =>
  getLocation().catch(() => Promise.reject({ kind: 'position', msg: '无法获取当前位置' }))

export const lnglatOf = ({ longitude, latitude }: Position) => `${longitude},${latitude}`

/** The position that a page was handed: both halves, or two empty texts. */
export const coordinatesIn = ({ longitude, latitude }: Query) =>
  longitude && latitude ? { longitude, latitude } : { longitude: '', latitude: '' }

export const noWords: PlaceWords = { city: '', province: '', areaCode: '', address: '' }
/** The map service sends an empty list for a text that it lacks. */
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The words for "longitude,latitude"; rejects when the map service does not answer. */
export async function describePlace(lnglat: string): Promise<PlaceWords> {
  const [lng, lat] = lnglat.split(',')
  const { regeocode } = await amapReverseGeocode(lng, lat)
  const area = regeocode?.addressComponent
  const province = textOf(area?.province)
  const adcode = textOf(area?.adcode)
  return {
    // The four great cities are provinces of their own.
    city: textOf(area?.city) || province,
    province,
    areaCode: adcode && `${adcode.slice(0, 4)}00`,
    address: textOf(regeocode?.formatted_address),
  }
}

/**
 * The phone's place, or that of a given "longitude,latitude", for which the phone is not asked. Rejects when the phone tells no
 * position; a map service that does not answer leaves the words empty.
 */
export async function whereAmI(location?: string): Promise<Whereabouts> {
  const lnglat = location || lnglatOf(await getLocation())
  const [longitude, latitude] = lnglat.split(',').map(Number)
  const words = await describePlace(lnglat).catch(() => undefined)
  const label = words ? words.city || '无法获取城市信息' : '失败'
  return { longitude, latitude, lnglat, label, ...(words ?? noWords) }
}

/** "杭州市" as the lists of cities have it. */
export const plainCity = (city: string) => city.replace(/市$/, '')

// ---- the place that shows, dental stores and local merchants share ----

/** Asks the phone where it is and keeps the answer; there is none when it does not tell. */
export async function keepPosition(): Promise<Position | undefined> {
  const position = await getLocation().catch(() => undefined)
  if (position) setStorage('latlng', lnglatOf(position))
  return position
}

type KeptPlace = Pick<Whereabouts, 'city' | 'areaCode' | 'lnglat'>
export function keepPlace({ city, areaCode, lnglat }: KeptPlace) {
  setStorage('performanceCity', city)
  setStorage('performanceAdcode', areaCode)
  setStorage('performanceLocation', lnglat)
}

/** Empty texts until a place has been kept. */
export const keptPlace = (): KeptPlace => ({
  city: getStorage('performanceCity'),
  areaCode: getStorage('performanceAdcode'),
  lnglat: getStorage('performanceLocation'),
})
