import { usePage } from '@/platform/page'
import { topPage } from '@/platform/pages'

/**
 * Returns a function that checks whether the member is still on this page, optionally after a delay
 * in milliseconds. Call it before a delayed step that closes or replaces the page. If the member
 * has moved to another page, the step would close that page instead.
 */
export function useIsActivePage() {
  const page = usePage()
  return async (delay = 0) => {
    if (delay) await new Promise(resolve => setTimeout(resolve, delay))
    return topPage() === page
  }
}
