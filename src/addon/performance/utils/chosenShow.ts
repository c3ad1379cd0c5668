import { getStorage } from '@/platform/storage'
import { getPerformanceInfo, type PerformanceDetail } from '../api'

/** What the show's page leaves for the order form. */
export interface CreateInfo {
  time: string
  price: number | string
  enterRule?: string
}

/** The show that a list has left in the storage; a link that names another one asks the server for it. */
export async function chosenShow(id?: string): Promise<{ data: PerformanceDetail | undefined }> {
  const kept = getStorage('performanceDetail') || undefined
  return !id || String(kept?.id) === id ? { data: kept } : getPerformanceInfo(id)
}
