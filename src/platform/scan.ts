import { createApp, watch } from 'vue'
import { interceptBack, pageStack, topPage } from './pages'

/**
 * Reads a barcode or QR code with the camera or from a picture. Undefined if the member cancels or
 * another page opens.
 */
export async function scanCode(): Promise<string | undefined> {
  const page = topPage()
  const { default: scanView } = await import('./scan-view.vue')
  if (page !== topPage()) return
  return new Promise((resolve, reject) => {
    const container = document.createElement('div')
    function close() {
      stopIntercepting()
      stopWatching()
      view.unmount()
      container.remove()
    }
    function onDone(text?: string) {
      close()
      resolve(text)
    }
    function onFail(error: unknown) {
      close()
      reject(error)
    }
    const view = createApp(scanView, { onDone, onFail })
    const stopIntercepting = interceptBack(() => {
      onDone()
      return true
    })
    const stopWatching = watch(pageStack, () => onDone())
    document.querySelector('#app > div')!.append(container)
    view.mount(container)
  })
}
