import { onHide, onShow, usePage } from '@/platform/page'
import { getStorage, setStorage } from '@/platform/storage'
import { useDiyStore } from '@/stores/diy'

/**
 * Storage key of a list of routes: the pages on which `topFixedStatus` was "diy" when the member
 * left them.
 */
const storageKey = 'diyPageBlank'

/**
 * Saves the state of the top bar (`topFixedStatus`) when the member leaves this page, and restores
 * it when they return.
 */
export function useTopBarState() {
  const diy = useDiyStore()
  const { route } = usePage()
  const readRoutes = (): string[] => getStorage(storageKey) || []
  onShow(() => {
    diy.topFixedStatus = readRoutes().includes(route) ? 'diy' : 'home'
  })
  onHide(() => {
    const routes = new Set(readRoutes())
    routes.delete(route)
    if (diy.topFixedStatus === 'diy') routes.add(route)
    setStorage(storageKey, [...routes])
  })
}
