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
 * Loads a paged list of shows. With `byName`, the pages are larger, their size is sent as `limit`,
 * and the list loads only when the member has entered a name.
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
