import type { GasStation, getGasStationList } from '../src/api/cps'
import { answer } from './answer'
import { distanceBetween, towns } from './map'
import { picture } from './pictures'

// ---- fuel stations around three towns ----

const oilList: GasStation['oilList'] = [
  { oilId: 92, oilName: '92#', oilGunNoList: [1, 2, 5, 6] },
  { oilId: 95, oilName: '95#', oilGunNoList: [3, 4, 7] },
  { oilId: 98, oilName: '98#', oilGunNoList: [8] },
]
const brands = ['畅行', '青禾', '远驰', '通途', '顺达', '星程', '安捷', '长风']
export const stations = towns.flatMap((town, townAt) =>
  brands.map((brand, at) => {
    const [longitude, latitude] = town.location.split(',').map(Number)
    return {
      id: townAt * 100 + at + 1,
      stationId: `YZ${townAt + 1}0${at + 1}`,
      stationName: `${brand}加油站（${town.street}站）`,
      address: `${town.district}${town.street} ${120 + at * 86} 号`,
      logo: at % 4 === 3 ? '' : picture('icon', ['🚗', '🛢️', '🚙'][at % 4]),
      min_price: (7.12 + ((at * 7) % 10) * 0.05).toFixed(2),
      longitude: (longitude + (at + 1) * 0.008 * (at % 2 ? 1 : -1)).toFixed(3),
      latitude: (latitude + at * 0.006).toFixed(3),
      oilList: oilList.slice(0, at % 2 ? 2 : 3),
    }
  }),
)

answer<typeof getGasStationList>(
  'GET /cps/gas_station/station_list',
  ({ params: { longitude, latitude, stationId, stationName = '', oilId, filterDistance }, page }) => {
    const from = longitude && latitude ? `${longitude},${latitude}` : towns[0].location
    return page(
      stations
        .map(one => ({ ...one, distance: Math.round(distanceBetween(from, `${one.longitude},${one.latitude}`) / 100) / 10 }))
        .filter(one => (stationId ? one.stationId === stationId : one.stationName.includes(stationName)))
        .filter(one => !oilId || one.oilList.some(oil => String(oil.oilId) === oilId))
        .filter(one => !filterDistance || one.distance <= Number(filterDistance))
        .sort((a, b) => a.distance - b.distance),
    )
  },
  { visitor: true },
)
