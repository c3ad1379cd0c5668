import { areaList } from '@vant/area-data'
import type * as api from '../../src/api/area'
import type { getAreaByLatlng } from '../../src/api/map'
import { answer } from '../answer'

const lists: Record<string, string>[] = [
  areaList.province_list,
  areaList.city_list,
  areaList.county_list,
]
/** Returns the ID of the area above: 330106 (district) → 330100 (city) → 330000 (province) → 0. */
function parentId(id: string) {
  if (id.endsWith('0000')) return '0'
  return id.endsWith('00') ? `${id.slice(0, 2)}0000` : `${id.slice(0, 4)}00`
}

// Some cities have towns instead of districts. The towns are left out of the area lists.
const isTown = (id: string) => /^(4419|4420|4604)(?!00)/.test(id)

const children = new Map<string, api.Area[]>()
const byId = new Map<string, api.Area>()
for (const list of lists) {
  for (const [id, name] of Object.entries(list)) {
    if (isTown(id)) continue
    const area = { id: Number(id), name }
    byId.set(id, area)
    const siblings = children.get(parentId(id)) ?? []
    children.set(parentId(id), [...siblings, area])
  }
}

export const areaName = (id: unknown) => byId.get(String(id))?.name ?? ''
export const areaNames = (region: {
  province_id?: unknown
  city_id?: unknown
  area_id?: unknown
}) => ({
  province_name: areaName(region.province_id),
  city_name: areaName(region.city_id),
  area_name: areaName(region.area_id),
})
/** Returns the areas directly below the given one; 0 returns the provinces. */
export const areasIn = (id: unknown) => children.get(String(id)) ?? []

answer<typeof api.getAreaChildren>(
  'GET /area/list_by_pid/:id',
  ({ params }) => areasIn(params.id),
  { visitor: true },
)
answer<typeof api.getAreaByCode>(
  'GET /area/code/:id',
  ({ params: { id } }) => ({
    province: byId.get(`${id.slice(0, 2)}0000`),
    city: byId.get(`${id.slice(0, 4)}00`),
    district: id.endsWith('00') ? undefined : byId.get(id),
  }),
  { visitor: true },
)
answer<typeof getAreaByLatlng>(
  'GET /area/address_by_latlng',
  () => ({
    province: '浙江省',
    city: '杭州市',
    district: '西湖区',
    province_id: 330000,
    city_id: 330100,
    district_id: 330106,
    full_address: '浙江省杭州市西湖区',
  }),
  { visitor: true },
)
