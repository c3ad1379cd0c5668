import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'
import type { MemberLevel } from './site'

export interface LevelDetail extends MemberLevel {
  /** The growth value that it takes to get there. */
  growth: number
  benefits: { icon: string; title: string; desc: string }[]
}
/** The lowest level comes first; `growth` is what the member has gathered. */
export const getLevels = () =>
  requestClient.get<{ growth: number; levels: LevelDetail[] }>(endpoints.memberLevels)

/** A round of days; who misses one begins anew. */
export interface DailySign {
  is_signed_today: boolean
  /** Days in a row. */
  streak: number
  days: { point: number; is_signed: boolean }[]
  rules: string[]
}
export const getDailySign = () => requestClient.get<DailySign>(endpoints.dailySign)
/** The reply tells what today brought. */
export const signToday = () => requestClient.post<{ point: number }>(endpoints.dailySign)
