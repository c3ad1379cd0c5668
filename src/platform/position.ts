import { until } from '@vueuse/core'
import { askingPage, livePages, startPullDownRefresh, topPage } from './pages'
import { isPhone } from './system'

export interface Position {
  latitude: number
  longitude: number
}

/** Without the rest, and as a record: the browser's own object has nothing that could be spread. */
const place = ({ latitude, longitude }: Position): Position => ({ latitude, longitude })

/** A page that is refreshed for a late answer gets this very one: another search could be late again. */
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

/** What the browser asks the member, until they answer. */
let question: Promise<Position> | undefined
/** How long a page waits for that: the browser's own `timeout` begins with the yes. Once one has waited in vain, no other does. */
let patience = 5000

/** An unanswered question counts as a no. After a late yes the page that went on without its place is refreshed, as by a pull-down. */
function askMember(): Promise<Position> {
  const page = askingPage()
  const answer = (question ??= askWebView().finally(() => {
    question = undefined
    patience = 5000
  }))
  async function refresh() {
    // Nobody returns to a page that is closed.
    if (!page || !livePages().includes(page)) return
    // Who has gone on finds it on their return. Who reads further down is left in peace.
    await until(topPage).toBe(page)
    if (!page.scroller?.scrollTop) startPullDownRefresh(page)
  }
  return new Promise((resolve, reject) => {
    const end = setTimeout(async () => {
      // The answer may be a yes already, and the place on its way.
      const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => {})
      if (permission?.state === 'granted') return
      patience = 0
      reject(new Error())
      answer.then(refresh, () => {})
    }, patience)
    answer.then(resolve, reject).finally(() => clearTimeout(end))
  })
}

/** Where the phone is; rejects when the member refuses or no position can be had. */
export async function getLocation(): Promise<Position> {
  if (!isPhone) return askMember()
  const { Geolocation } = await import('@capacitor/geolocation')
  try {
    // Otherwise Android asks for a rough position only, which may be two kilometres off.
    return place(
      (await Geolocation.getCurrentPosition({ enableHighAccuracy: true, timeout: 10000 })).coords,
    )
  } catch (failure) {
    // The plug-in needs Google's services, which many phones lack: the web view's own position takes over. A no stays a no.
    if (/denied/i.test((failure as Error).message)) throw failure
    return askWebView()
  }
}

/** Chinese maps shift every point by some hundred metres: WGS-84, as satellites give it, becomes GCJ-02. */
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
  // Metres to degrees on the ellipsoid that the shift is defined on.
  const axis = 6378245
  const eccentricity = 0.006693421622965943
  const angle = (latitude * Math.PI) / 180
  const bend = 1 - eccentricity * Math.sin(angle) ** 2
  return {
    latitude: latitude + (north * 180) / (((axis * (1 - eccentricity)) / bend ** 1.5) * Math.PI),
    longitude: longitude + (east * 180) / ((axis / Math.sqrt(bend)) * Math.cos(angle) * Math.PI),
  }
}

/** Where the phone is on a Chinese map. */
export const getMapLocation = async () => toMapPosition(await getLocation())
