import { Hono } from 'hono'
import type { RegeoCode } from '../src/api/map'
import { api, ok, params } from './core'

/** The map web service, for one town. */
const places = [
  ['西湖文化广场', '浙江省杭州市拱墅区', '120.164,30.278'],
  ['岚栖创意园', '浙江省杭州市西湖区文三路 100 号', '120.130,30.275'],
  ['龙井山庄', '浙江省杭州市西湖区龙井路 9 号', '120.112,30.224'],
  ['城西银泰城', '浙江省杭州市拱墅区丰潭路 380 号', '120.107,30.299'],
]
export const map = new Hono()
map.get('/assistant/inputtips', async c => {
  const { keywords = '' } = await params(c)
  const found = places.filter(place => place.join('').includes(keywords))
  return c.json({ status: '1', info: 'OK', tips: found.map(([name, district, location]) => ({ name, district, location })) })
})
map.get('/geocode/regeo', c => {
  const regeocode: RegeoCode = {
    formatted_address: '浙江省杭州市西湖区文三路 100 号',
    addressComponent: { province: '浙江省', city: '杭州市', district: '西湖区', adcode: '330106' },
    pois: places.map(([name, address, location]) => ({ name, address, location })),
  }
  return c.json({ status: '1', info: 'OK', regeocode })
})
map.get('/geocode/geo', c => c.json({ status: '1', info: 'OK', geocodes: [{ location: places[1][2] }] }))

api.get('/area/address_by_latlng', c =>
  ok(c, { province: '浙江省', city: '杭州市', district: '西湖区', province_id: 330000, city_id: 330100, district_id: 330106, full_address: '浙江省杭州市西湖区' }))
