import { ref, watch } from 'vue'
import { isPhone } from './system'

/** Whether there is a network; where nobody can tell, there is. */
export const online = ref(navigator.onLine)

async function follow() {
  if (isPhone) {
    const { Network } = await import('@capacitor/network')
    // Android says `connected: false` of every line that its maker's server has not confirmed yet, and says it again and again.
    await Network.addListener(
      'networkStatusChange',
      ({ connectionType }) => (online.value = connectionType !== 'none'),
    )
  } else {
    addEventListener('online', () => (online.value = true))
    addEventListener('offline', () => (online.value = false))
  }
}
follow()

/** Told when the line goes, and when it is back. */
export const onNetworkChange = (handler: (online: boolean) => void) => watch(online, handler)
