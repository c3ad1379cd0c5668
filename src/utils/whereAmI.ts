import { reverseGeocode } from '@/api/map'
import { getLocation } from '@/platform/position'

/** Where the member is, in numbers and in words. */
export interface Whereabouts {
  longitude: number
  latitude: number
  /** "longitude,latitude", as the servers read it. */
  lnglat: string
  /** The city's name; empty when the map service has none. */
  city: string
  address: string
}

/** Rejects when the phone tells no position; a map service that does not answer leaves the words empty. */
export async function whereAmI(): Promise<Whereabouts> {
  const { longitude, latitude } = await getLocation()
  const reply = await reverseGeocode(longitude, latitude).catch(() => undefined)
  const { addressComponent: area, formatted_address: address = '' } = reply?.regeocode ?? {}
  // The four great cities are provinces of their own.
  const city = (typeof area?.city === 'string' && area.city) || area?.province || ''
  return { longitude, latitude, lnglat: `${longitude},${latitude}`, city, address }
}
