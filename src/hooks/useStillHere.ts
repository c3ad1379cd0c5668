import { usePage } from '@/platform/page'
import { topPage } from '@/platform/pages'

/**
 * Whether the member is still on the page, now or after some milliseconds: a step that comes late must not close or
 * replace the page that they have gone to.
 */
export function useStillHere() {
  const page = usePage()
  return async (delay = 0) => {
    if (delay) await new Promise(resolve => setTimeout(resolve, delay))
    return topPage() === page
  }
}
