import { onHide, onShow, usePage } from '@/platform/page'
import { getStorage, setStorage } from '@/platform/storage'
import { useDiyStore } from '@/stores/diy'

const key = 'diyPageBlank'

/** Restores the state in which the member left the top bar of this designed page. */
export function useTopBarState() {
  const diy = useDiyStore()
  const { route } = usePage()
  const stored = () => getStorage(key) || []
  onShow(() => (diy.topFixedStatus = stored().includes(route) ? 'diy' : 'home'))
  onHide(() => {
    const others = [...new Set(stored())].filter(one => one !== route)
    setStorage(key, diy.topFixedStatus === 'diy' ? [...others, route] : others)
  })
}
