import { getStorage, setStorage } from '@/platform/storage'
import { plainCity, whereAmI } from '@/utils/whereAmI'

let search: Promise<void> | undefined
async function find() {
  const found = await whereAmI().catch(() => undefined)
  // The member may have picked one meanwhile.
  if (found?.city && !getStorage('live_city')) setStorage('live_city', plainCity(found.city))
}
export const locateCity = () => (search = find())

/** The city whose bills are paid: the picked one, else the phone's. Empty where neither is known. */
export async function billCity() {
  // Nobody may ever answer the phone's question about its place.
  if (!getStorage('live_city'))
    await Promise.race([search, new Promise(resolve => setTimeout(resolve, 2000))])
  return getStorage('live_city')
}
