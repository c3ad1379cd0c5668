import { expect, it, vi } from 'vitest'
import { getLocation, toMapPosition } from './position'

const plugin = vi.hoisted(() => ({ getCurrentPosition: vi.fn() }))
vi.mock('@capacitor/geolocation', () => ({ Geolocation: plugin }))
vi.mock('./system', () => ({ isPhone: true }))

const here = { latitude: 30, longitude: 120 }
/** Like the browser's own object, it only inherits its properties: spreading it copies nothing. */
const coords = Object.create(here)
it.each([
  ['Google Play Services not available', here],
  ['Location permission request was denied.', 'refused'],
])(
  'falls back to the position of the web view, unless the member has denied the permission: %s',
  async (message, outcome) => {
    plugin.getCurrentPosition.mockRejectedValue(new Error(message))
    const geolocation = {
      getCurrentPosition: (tell: (position: object) => void) => tell({ coords }),
    }
    Object.defineProperty(navigator, 'geolocation', { value: geolocation, configurable: true })
    expect(await getLocation().catch(() => 'refused')).toEqual(outcome)
  },
)

it.each([
  ['Shanghai', [31.1774276, 121.5272106], [31.17530398364597, 121.531541859215]],
  ['Beijing', [39.911954, 116.377817], [39.91334545536069, 116.38404722455657]],
  ['Paris, which no Chinese map shifts', [48.8566, 2.3522], [48.8566, 2.3522]],
])('converts a GPS position for Chinese maps: %s', (_, [latitude, longitude], [north, east]) => {
  const shown = toMapPosition({ latitude, longitude })
  expect(shown.latitude).toBeCloseTo(north, 6)
  expect(shown.longitude).toBeCloseTo(east, 6)
})
