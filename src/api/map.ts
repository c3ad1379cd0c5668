import { buildSettings } from '@/config/settings'
import { send } from '@/platform/http'
import { requestClient } from '@/request/client'
import { partnerClient } from '@/request/partner'

/** The map provider's web service: its replies say "1" in `status` when all went well, and else why not in `info`. */
async function amapRestGet<T>(
  path: string,
  params: Record<string, any>,
): Promise<T & { status: string; info: string }> {
  const reply = await send(`${buildSettings.AUTONAVI_URL}/v3${path}`, {
    method: 'GET',
    data: { key: buildSettings.AUTONAVI_KEY, ...params },
  })
  if (typeof reply === 'string') throw { errMsg: 'request:fail' }
  return reply
}

export interface MapTip {
  name: string
  /** Like the address an empty list where the service has none. */
  district: string | []
  address?: string | []
  /** Longitude and latitude joined by ",". */
  location: string
}
/** What matches the typed words; a bus line and the like, which has no point, is no place. */
export async function amapInputTips(keywords: string, city = '全国', location?: string) {
  const { tips, ...reply } = await amapRestGet<{ tips?: MapTip[] }>('/assistant/inputtips', {
    keywords,
    city,
    location,
  })
  return { ...reply, tips: tips?.filter(tip => tip.location?.length) }
}

export interface RegeoCode {
  formatted_address: string
  addressComponent: { province: string; city: string | []; district: string; adcode: string }
  pois?: Omit<MapTip, 'district'>[]
}
export const amapReverseGeocode = (
  lng: number | string,
  lat: number | string,
  radius = 1000,
  extensions: 'base' | 'all' = 'base',
) =>
  amapRestGet<{ regeocode?: RegeoCode }>('/geocode/regeo', {
    location: `${lng},${lat}`,
    radius,
    extensions,
  })

/**
 * Where an address lies: the first match, unless told. Where the service knows none such it rejects with a text that says why;
 * whatever else it rejects with is a failed request.
 */
export async function amapGeocode(
  address: string,
  { city, match }: { city?: string; match?: 'first' | 'last' } = {},
) {
  const { status, info, geocodes } = await amapRestGet<{ geocodes?: { location: string }[] }>(
    '/geocode/geo',
    { address, city },
  )
  if (status !== '1') throw info || '未知错误'
  const location = geocodes?.[match === 'last' ? geocodes.length - 1 : 0]?.location
  if (!location?.length) throw '未知错误'
  const [lng, lat] = location.split(',')
  return { lng, lat }
}

/** The area of a map point as the API server's own area tree has it. */
export interface PointArea {
  province: string
  city: string
  district: string
  province_id: number
  city_id: number
  district_id: number
  full_address: string
}
export const getAreaByLatlng = (latitude: number | string, longitude: number | string) =>
  requestClient.get<PointArea | null>('area/address_by_latlng', {
    latlng: `${latitude},${longitude}`,
  })

/** How far around a place a list may look. */
export interface DistanceChoice {
  name: string
  value: number | string
}
export const getGasStationDistanceMap = () =>
  partnerClient.get<DistanceChoice[]>('/cps/gas_station/distance_map', {}, { silent: true })
