import { requestClient } from '@/request/client'

export interface Area {
  id: number
  name: string
}
export interface AreaChoice {
  province?: Area
  city?: Area
  district?: Area
}
/** Lists the regions below the selected one, or the provinces if nothing is selected. */
export type AreaSource = (above: AreaChoice) => Promise<(Area & { isTaken?: boolean })[]>

export const getAreaChildren = (pid: number | string = 0) =>
  requestClient.get<Area[]>(`area/list_by_pid/${pid}`)
export const getAreaByCode = (id: number | string) =>
  requestClient.get<AreaChoice>(`area/code/${id}`)
