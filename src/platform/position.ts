import { until } from '@vueuse/core'
import { requestingPage, renderedPages, startPullDownRefresh, topPage } from './pages'
import { isPhone } from './system'

export interface Position {
  latitude: number
  longitude: number
}

/**
 * Copies the coordinates into a plain object. The browser's own object only inherits them, so that
 * spreading it would copy nothing.
 */
const place = ({ latitude, longitude }: Position): Position => ({ latitude, longitude })

/**
 * A page that is refreshed after a late permission must get the position just found (`maximumAge`),
 * since another search might take too long again.
 */
const options = { timeout: 10000, maximumAge: 10000 }
const askWebView = () =>
  new Promise<Position>((resolve, reject) => {
    if (!navigator.geolocation) reject(new Error('当前设备不支持定位'))
    else
      navigator.geolocation.getCurrentPosition(
        ({ coords }) => resolve(place(coords)),
        reject,
        options,
      )
  })

/**
 * The pending position request, while the member has not yet answered the browser's permission
 * prompt.
 */
let question: Promise<Position> | undefined
/**
 * Time in ms that a page waits for the member's answer, because the browser's own `timeout` only
 * starts after it. It is 0 once a page has waited in vain, so that no other page waits.
 */
let patience = 5000

/**
 * Requests the position in a browser. An unanswered permission prompt counts as a refusal. If the
 * member allows it later, the page that went on without a position is refreshed.
 */
function askMember(): Promise<Position> {
  const page = requestingPage()
  const answer = (question ??= askWebView().finally(() => {
    question = undefined
    patience = 5000
  }))
  async function refresh() {
    // A page that has been closed needs no refresh.
    if (!page || !renderedPages().includes(page)) return
    // Refresh when the member returns to the page, but not if they have scrolled down to read.
    await until(topPage).toBe(page)
    if (!page.scroller?.scrollTop) startPullDownRefresh(page)
  }
  return new Promise((resolve, reject) => {
    const end = setTimeout(async () => {
      // Keep waiting if the member has agreed and only the position is missing.
      const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => {})
      if (permission?.state === 'granted') return
      patience = 0
      reject(new Error())
      answer.then(refresh, () => {})
    }, patience)
    answer.then(resolve, reject).finally(() => clearTimeout(end))
  })
}

/** Returns the phone's position. Rejects if the member refuses or no position is available. */
export async function getLocation(): Promise<Position> {
  if (!isPhone) return askMember()
  const { Geolocation } = await import('@capacitor/geolocation')
  try {
    // Without high accuracy, Android only asks for permission to read an approximate position,
    // which may be off by two kilometres.
    return place(
      (await Geolocation.getCurrentPosition({ enableHighAccuracy: true, timeout: 10000 })).coords,
    )
  } catch (failure) {
    // The plug-in needs Google's services, which many phones lack: fall back to the web view's
    // position, unless the member has refused.
    if (/denied/i.test((failure as Error).message)) throw failure
    return askWebView()
  }
}

/**
 * Converts a GPS position (WGS-84) to the coordinates of Chinese maps (GCJ-02), which are shifted
 * by some hundred metres.
 */
export function toMapPosition({ latitude, longitude }: Position): Position {
  const isInChina = longitude > 73.66 && longitude < 135.05 && latitude > 3.86 && latitude < 53.55
  if (!isInChina) return { latitude, longitude }
  const x = longitude - 105
  const y = latitude - 35
  const wave = (value: number, ...parts: [size: number, length: number][]) =>
    parts.reduce(
      (sum, [size, length]) => sum + (size * Math.sin((value * Math.PI) / length) * 2) / 3,
      0,
    )
  const ripple = wave(x, [20, 1 / 6], [20, 1 / 2])
  const north =
    -100 +
    2 * x +
    3 * y +
    0.2 * y * y +
    0.1 * x * y +
    0.2 * Math.sqrt(Math.abs(x)) +
    ripple +
    wave(y, [20, 1], [40, 3], [160, 12], [320, 30])
  const east =
    300 +
    x +
    2 * y +
    0.1 * x * x +
    0.1 * x * y +
    0.1 * Math.sqrt(Math.abs(x)) +
    ripple +
    wave(x, [20, 1], [40, 3], [150, 12], [300, 30])
  // Convert metres to degrees, on the ellipsoid that GCJ-02 is defined on.
  const axis = 6378245
  const eccentricity = 0.006693421622965943
  const angle = (latitude * Math.PI) / 180
  const bend = 1 - eccentricity * Math.sin(angle) ** 2
  return {
    latitude: latitude + (north * 180) / (((axis * (1 - eccentricity)) / bend ** 1.5) * Math.PI),
    longitude: longitude + (east * 180) / ((axis / Math.sqrt(bend)) * Math.cos(angle) * Math.PI),
  }
}

/** Returns the phone's position in the coordinates of Chinese maps. */
export const getMapLocation = async () => toMapPosition(await getLocation())
