import { isPhone } from './system'

export interface Position {
  latitude: number
  longitude: number
}

/** Where the phone is; rejects when the member refuses or no position can be had. */
export async function getLocation(): Promise<Position> {
  if (isPhone) {
    const { Geolocation } = await import('@capacitor/geolocation')
    const { coords } = await Geolocation.getCurrentPosition({ timeout: 10000 })
    return coords
  }
  return new Promise((resolve, reject) => {
    if (!navigator.geolocation) reject(new Error('当前设备不支持定位'))
    else navigator.geolocation.getCurrentPosition(({ coords }) => resolve(coords), reject, { timeout: 10000 })
  })
}
