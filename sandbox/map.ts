import type { DistanceChoice, getGasStationDistanceMap, MapTip, RegeoCode } from '../src/api/map'
import { answer, readParams, server } from './answer'
import { areasIn } from './app/areas'

// ---- map service: places in three cities, and made-up coordinates for other addresses ----

interface Town {
  province: string
  /** An empty list for cities such as 上海 that are provinces themselves. */
  city: string | []
  district: string
  adcode: string
  street: string
  location: string
  places: { name: string; address: string; location: string }[]
}
const place = (name: string, address: string, location: string) => ({ name, address, location })
export const towns: Town[] = [
  {
    province: '浙江省',
    city: '杭州市',
    district: '西湖区',
    adcode: '330106',
    street: '文三路',
    location: '120.130,30.275',
    places: [
      place('西湖文化广场', '中山北路 581 号', '120.164,30.278'),
      place('岚栖创意园', '文三路 100 号', '120.130,30.275'),
      place('龙井山庄', '龙井路 9 号', '120.112,30.224'),
      place('城西银泰城', '丰潭路 380 号', '120.107,30.299'),
    ],
  },
  {
    province: '上海市',
    city: [],
    district: '黄浦区',
    adcode: '310101',
    street: '南京东路',
    location: '121.475,31.232',
    places: [
      place('人民广场', '人民大道 120 号', '121.475,31.232'),
      place('豫园', '福佑路 168 号', '121.492,31.227'),
      place('外滩观景台', '中山东一路', '121.490,31.240'),
    ],
  },
  {
    province: '四川省',
    city: '成都市',
    district: '锦江区',
    adcode: '510104',
    street: '春熙路',
    location: '104.081,30.655',
    places: [
      place('春熙路步行街', '春熙路', '104.081,30.655'),
      place('太古里', '中纱帽街 8 号', '104.083,30.653'),
      place('合江亭', '滨江东路 100 号', '104.090,30.643'),
    ],
  },
]
const nameOf = ({ province, city, district }: Town) =>
  province + (city.length ? city : '') + district
/**
 * The map service returns missing fields as empty lists. Streets have no address; provinces have
 * neither address nor district.
 */
const streetOf = ({ street, location }: Town) => ({ name: street, address: [] as [], location })
const provinceOf = ({ province, location }: Town): MapTip => ({
  name: province,
  district: [],
  address: [],
  location,
})

/** Returns the distance in metres. */
export function distanceBetween(from: string, to: string): number {
  const [lng1, lat1, lng2, lat2] = [...from.split(','), ...to.split(',')].map(
    degrees => (Number(degrees) * Math.PI) / 180,
  )
  const haversine =
    Math.sin((lat1 - lat2) / 2) ** 2 +
    Math.cos(lat1) * Math.cos(lat2) * Math.sin((lng1 - lng2) / 2) ** 2
  return Math.round(12742000 * Math.asin(Math.sqrt(haversine)))
}
/** Returns the nearest of the three cities, so that the app can be tried out anywhere. */
export const nearestTown = (location = '') =>
  towns.toSorted(
    (a, b) => distanceBetween(location, a.location) - distanceBetween(location, b.location),
  )[0]

/** Returns made-up coordinates in the middle of China, derived from the address. */
function madeUpLocation(address: string) {
  let hash = 7
  for (const character of address) hash = (hash * 31 + character.codePointAt(0)!) % 9973
  const longitude = 105 + hash / 1000
  const latitude = 25 + (hash % 997) / 100
  return `${longitude.toFixed(3)},${latitude.toFixed(3)}`
}

server.get('/v3/assistant/inputtips', async c => {
  const { keywords = '' } = await readParams(c)
  // Metro and bus lines have no coordinates.
  const bus = { name: '地铁 2 号线', district: '浙江省杭州市', address: [], location: [] }
  const placesIn = (town: Town) =>
    [streetOf(town), ...town.places].map(place => ({ ...place, district: nameOf(town) }))
  const tips = [...towns.flatMap(town => [provinceOf(town), ...placesIn(town)]), bus]
  return c.json({
    status: '1',
    info: 'OK',
    tips: tips.filter(
      ({ name, district, address }) =>
        `${district}${address}${name}`.includes(keywords) ||
        (district.length > 0 && keywords.startsWith(`${district}`)),
    ),
  })
})
server.get('/v3/geocode/regeo', async c => {
  const town = nearestTown((await readParams(c)).location)
  const { province, city, district, adcode, places, street } = town
  const regeocode: RegeoCode = {
    formatted_address: `${nameOf(town)}${street} 100 号`,
    addressComponent: { province, city, district, adcode },
    pois: [
      streetOf(town),
      ...places.map(place => ({ ...place, address: `${nameOf(town)}${place.address}` })),
    ],
  }
  return c.json({ status: '1', info: 'OK', regeocode })
})
server.get('/v3/geocode/geo', async c => {
  const { address = '' } = await readParams(c)
  const town = towns.find(({ city, province }) => address.includes(city.length ? city : province))
  // Addresses in 绍兴 are never found, to try out a failed search.
  const isKnown = areasIn(0).some(({ name }) => address.includes(name)) && !address.includes('绍兴')
  const location = town?.location ?? (isKnown && madeUpLocation(address))
  return c.json(
    location
      ? { status: '1', info: 'OK', geocodes: [{ location }] }
      : { status: '0', info: 'ENGINE_RESPONSE_DATA_ERROR' },
  )
})

const distances: DistanceChoice[] = [1, 3, 5, 10].map(value => ({ name: `${value}km`, value }))
answer<typeof getGasStationDistanceMap>('GET /cps/gas_station/distance_map', () => distances, {
  visitor: true,
})
