import { usePagedList } from '@/hooks/usePagedList'
import { getPerformanceList, type PerformanceQuery } from '../api'

type Filter = Partial<PerformanceQuery>
const noFilter = {
  city_name: '',
  city_code: '',
  show_name: '',
  status: '',
  project_type: '',
} as const

/**
 * Paged list of shows. The search by name loads larger pages, sends their size as `limit`, and
 * starts only when a name has been entered.
 */
export const useShows = (filter: () => Filter | Promise<Filter>, { byName = false } = {}) =>
  usePagedList(async page => getPerformanceList({ ...noFilter, ...(await filter()), ...page }), {
    rows: ({ data }) => data?.records,
    total: ({ data }) => data?.total,
    key: show => show.detail?.id,
    parameterNames: { size: byName ? 'limit' : 'size' },
    size: byName ? 20 : 10,
    immediate: !byName,
  })
