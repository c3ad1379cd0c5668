import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'
import type { MemberLevel } from './site'

export interface LevelDetail extends MemberLevel {
  /** The growth points required for the level. */
  growth: number
  benefits: { icon: string; title: string; desc: string }[]
}
/** Loads the levels, lowest first. `growth` is the member's current number of growth points. */
export const getLevels = () =>
  requestClient.get<{ growth: number; levels: LevelDetail[] }>(endpoints.memberLevels)

/** Daily check-in over a fixed number of days. Missing a day restarts the streak. */
export interface DailySign {
  is_signed_today: boolean
  /** Number of consecutive days. */
  streak: number
  days: { point: number; is_signed: boolean }[]
  rules: string[]
}
export const getDailySign = () => requestClient.get<DailySign>(endpoints.dailySign)
/** Checks in for today and returns the points earned. */
export const signToday = () => requestClient.post<{ point: number }>(endpoints.dailySign)
