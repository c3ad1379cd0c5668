import { usePage } from '@/platform/page'
import { emit } from '@/platform/pages'
import { useMemberStore } from '@/stores/member'
import type { Loaded } from './useLoad'

/**
 * Returns the action of a retry button. An outage usually affects several requests, so this retries
 * everything on the page that has failed, not only `load`.
 */
export function useRetry() {
  const page = usePage()
  return (load: Pick<Loaded, 'retry'>) => {
    load.retry()
    emit(page, 'retry')
    const member = useMemberStore()
    if (!member.info) member.getMemberInfo()
  }
}
