import { usePage } from '@/platform/page'
import { emit } from '@/platform/pages'
import { useMemberStore } from '@/stores/member'
import type { Loaded } from './useLoad'

/** An outage takes more than the load that tells of it: its retry asks for all that the page lacks. */
export function useRetry() {
  const page = usePage()
  return (load: Pick<Loaded, 'retry'>) => {
    load.retry()
    emit(page, 'retry')
    const member = useMemberStore()
    if (!member.info) member.getMemberInfo()
  }
}
