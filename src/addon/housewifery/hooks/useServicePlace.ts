import { usePlace } from '@/hooks/usePlace'
import { usePage } from '@/platform/page'

/** A picked place counts only with both its name and its position. */
export function useServicePlace() {
  const { name, location } = usePage().query
  return usePlace(name && location ? { name, location } : {})
}
