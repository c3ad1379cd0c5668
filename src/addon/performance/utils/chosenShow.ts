import { getStorage } from '@/platform/storage'
import { getPerformanceInfo, type PerformanceDetail } from '../api'

/** Data that the show's page stores for the order form. */
export interface CreateInfo {
  time: string
  price: number | string
  enterRule?: string
}

/**
 * Returns the stored show, which the member opened from a list. If `id` is the ID of another show,
 * loads the other show instead.
 */
export async function loadChosenShow(
  id?: string,
): Promise<{ data: PerformanceDetail | undefined }> {
  const storedShow = getStorage('performanceDetail') || undefined
  const isStored = !id || String(storedShow?.id) === id
  return isStored ? { data: storedShow } : getPerformanceInfo(id)
}
