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
 * Paged list of shows. `byName` is for a search page: the list does not load until the member has
 * entered a name, and its pages are larger, with their size in the parameter `limit`.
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
