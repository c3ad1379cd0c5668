import { usePagedList } from '@/hooks/usePagedList'
import { getPerformanceList, type PerformanceQuery } from '../api'

type Filter = Partial<PerformanceQuery>
const all = { city_name: '', city_code: '', show_name: '', status: '', project_type: '' } as const

/** The search by name asks for longer pages under another name, and only once a name is there. */
export const useShows = (filter: () => Filter | Promise<Filter>, { byName = false } = {}) =>
  usePagedList(async page => getPerformanceList({ ...all, ...(await filter()), ...page }), {
    rows: ({ data }) => data?.records,
    total: ({ data }) => data?.total,
    key: show => show.detail?.id,
    names: { size: byName ? 'limit' : 'size' },
    size: byName ? 20 : 10,
    immediate: !byName,
  })
