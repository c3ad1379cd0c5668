import { expect, it } from 'vitest'
import { toMapPosition } from './position'

it.each([
  ['Shanghai', [31.1774276, 121.5272106], [31.17530398364597, 121.531541859215]],
  ['Beijing', [39.911954, 116.377817], [39.91334545536069, 116.38404722455657]],
  ['Paris, which no Chinese map shifts', [48.8566, 2.3522], [48.8566, 2.3522]],
])('puts a satellite position on the map: %s', (_, [latitude, longitude], [north, east]) => {
  const shown = toMapPosition({ latitude, longitude })
  expect(shown.latitude).toBeCloseTo(north, 6)
  expect(shown.longitude).toBeCloseTo(east, 6)
})
