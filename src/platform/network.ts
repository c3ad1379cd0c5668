import { ref, watch } from 'vue'
import { isPhone } from './system'

/** Whether there is a network connection; true if unknown. */
export const online = ref(navigator.onLine)

async function watchConnection() {
  if (!isPhone) {
    addEventListener('online', () => (online.value = true))
    addEventListener('offline', () => (online.value = false))
    return
  }
  const { Network } = await import('@capacitor/network')
  // Use the connection type: Android repeatedly reports `connected: false` until the manufacturer's
  // server has confirmed the connection.
  await Network.addListener('networkStatusChange', ({ connectionType }) => {
    online.value = connectionType !== 'none'
  })
}
watchConnection()

/** Calls the handler when the connection is lost, and when it is restored. */
export const onNetworkChange = (handler: (online: boolean) => void) => watch(online, handler)
