import { getStorage, setStorage } from '@/platform/storage'
import { plainCity, whereAmI } from '@/utils/whereAmI'

let search: Promise<void> | undefined
async function find() {
  const found = await whereAmI().catch(() => undefined)
  // The member may have picked a city meanwhile.
  if (found?.city && !getStorage('live_city')) setStorage('live_city', plainCity(found.city))
}
export const locateCity = () => (search = find())

/**
 * Returns the city for paying bills: the picked one, otherwise the phone's location; empty if
 * neither is known.
 */
export async function billCity() {
  // Wait no more than 2 s: the member may never answer the phone's location prompt.
  if (!getStorage('live_city'))
    await Promise.race([search, new Promise(resolve => setTimeout(resolve, 2000))])
  return getStorage('live_city')
}
