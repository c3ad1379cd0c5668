import { onHide, onShow, usePage } from '@/platform/page'
import { getStorage, setStorage } from '@/platform/storage'
import { useDiyStore } from '@/stores/diy'

/** Storage key of the routes whose top bar was in the state "diy" when the member left the page. */
const storageKey = 'diyPageBlank'

/** Restores the state in which the member left the top bar of this designed page. */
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
