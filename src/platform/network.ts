import { ref } from 'vue'
import { isPhone } from './system'

export async function onNetworkChange(handler: (online: boolean) => void) {
  if (isPhone) {
    const { Network } = await import('@capacitor/network')
    await Network.addListener('networkStatusChange', status => handler(status.connected))
  } else {
    addEventListener('online', () => handler(true))
    addEventListener('offline', () => handler(false))
  }
}

/** Whether there is a network; where nobody can tell, there is. */
export const online = ref(navigator.onLine)
onNetworkChange(isOnline => (online.value = isOnline))
