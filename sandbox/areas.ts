/*
 * Indexes the area data of Vant once at load and serves it in two ways: the children of an area,
 * and the names that belong to a code.
 */
import { areaList } from '@vant/area-data'
import type { Area } from '../src/api/area'
import { api, ok } from './core'

const lists: [Record<string, string>, string][] = [[areaList.province_list, '0000'], [areaList.city_list, '00'], [areaList.county_list, '']]
/**
 * The trailing zeros tell the level: 330106 belongs to 330100, that to 330000, and that to 0.
 */
const parent = (id: string) => (id.endsWith('0000') ? '0' : id.endsWith('00') ? `${id.slice(0, 2)}0000` : `${id.slice(0, 4)}00`)

// These cities have towns instead of districts.
const isTown = (id: string) => /^(4419|4420|4604)(?!00)/.test(id)

const children = new Map<string, Area[]>()
const byId = new Map<string, Area>()
for (const [list] of lists) {
  for (const [id, name] of Object.entries(list)) {
    // Skips entries such as 441901 but keeps the city 441900 itself, which therefore gets an empty
    // list of children.
    if (isTown(id)) continue
    const area = { id: Number(id), name }
    byId.set(id, area)
    children.set(parent(id), [...(children.get(parent(id)) ?? []), area])
  }
}

api.get('/area/list_by_pid/:id', c => ok(c, children.get(c.req.param('id')) ?? []))
api.get('/area/code/:id', c => {
  const id = c.req.param('id')
  // 330106 yields 330000, 330100 and itself. The city code 330100 has no district.
  return ok(c, { province: byId.get(`${id.slice(0, 2)}0000`), city: byId.get(`${id.slice(0, 4)}00`), district: id.endsWith('00') ? undefined : byId.get(id) })
})
