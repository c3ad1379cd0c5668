import { buildSettings } from '@/config/settings'
import { send } from '@/platform/http'
import { requestClient } from '@/request/client'

/** The map provider's web service: its replies say "1" in `status` when all went well. */
const ask = async <T>(path: string, data: Record<string, any>): Promise<T & { status: string; info: string }> =>
  send(buildSettings.AUTONAVI_URL + path, { method: 'GET', data: { key: buildSettings.AUTONAVI_KEY, ...data } })

export interface MapTip {
  name: string
  district: string
  /** Longitude and latitude joined by ","; empty when the tip has no point. */
  location: string
}
export const getInputTips = (keywords: string, city = '全国') => ask<{ tips: MapTip[] }>('/v3/assistant/inputtips', { keywords, city })

export interface RegeoCode {
  formatted_address: string
  addressComponent: { province: string; city: string | []; district: string; adcode: string }
  pois?: { name: string; address: string; location: string }[]
}
export const reverseGeocode = (longitude: number | string, latitude: number | string, extensions: 'base' | 'all' = 'base') =>
  ask<{ regeocode: RegeoCode }>('/v3/geocode/regeo', { location: `${longitude},${latitude}`, extensions, radius: 1000 })

export const geocode = (address: string, city = '全国') => ask<{ geocodes: { location: string }[] }>('/v3/geocode/geo', { address, city })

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
  requestClient.get<PointArea | null>('area/address_by_latlng', { latlng: `${latitude},${longitude}` })
