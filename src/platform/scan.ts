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
    const host = document.createElement('div')
    const close = () => {
      release()
      unwatch()
      view.unmount()
      host.remove()
    }
    const onDone = (text?: string) => (close(), resolve(text))
    const view = createApp(scanView, {
      onDone,
      onFail: (error: unknown) => (close(), reject(error)),
    })
    const release = interceptBack(() => (onDone(), true))
    const unwatch = watch(pageStack, () => onDone())
    document.querySelector('#app > div')!.append(host)
    view.mount(host)
  })
}
