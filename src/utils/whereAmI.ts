import { amapReverseGeocode } from '@/api/map'
import { getLocation, type Position } from '@/platform/position'

/** Where the member is, in numbers and in words. */
export interface Whereabouts extends Position {
  /** "longitude,latitude", as the servers read it. */
  lnglat: string
  /** The city's name; empty when the map service has none. */
  city: string
  address: string
}

/** The phone's position, for what is loaded with it: a screen then says why nothing is there. */
export const findPosition = () => getLocation().catch(() => Promise.reject({ kind: 'position', msg: '无法获取当前位置' }))

export const lnglatOf = ({ longitude, latitude }: Position) => `${longitude},${latitude}`

/** The words for "longitude,latitude"; rejects when the map service does not answer. */
export async function describePlace(lnglat: string): Promise<{ city: string; address: string }> {
  const [lng, lat] = lnglat.split(',')
  const { regeocode } = await amapReverseGeocode(lng, lat)
  const { addressComponent: area, formatted_address: address = '' } = regeocode ?? {}
  // The four great cities are provinces of their own.
  const city = (typeof area?.city === 'string' && area.city) || area?.province || ''
  return { city, address }
}

/** Rejects when the phone tells no position; a map service that does not answer leaves the words empty. */
export async function whereAmI(): Promise<Whereabouts> {
  const { longitude, latitude } = await getLocation()
  const lnglat = lnglatOf({ longitude, latitude })
  const words = await describePlace(lnglat).catch(() => ({ city: '', address: '' }))
  return { longitude, latitude, lnglat, ...words }
}
