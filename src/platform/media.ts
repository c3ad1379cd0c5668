import { watch } from 'vue'
import { interceptBack, pageStack } from './pages'
import { areTapsHeld, holdTaps } from './taps'

/** A picture, video or file that the member picked; `url` shows it until the app is left. */
export interface PickedFile {
  file: File
  url: string
}

/** Opens the phone's own picker: album, camera or files. An empty list when the member gave up. */
export function pickFiles({ accept = '', count = 1, camera = false } = {}): Promise<PickedFile[]> {
  return new Promise(resolve => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple: count > 1 })
    if (camera) input.setAttribute('capture', 'environment')
    input.onchange = () => resolve([...(input.files ?? [])].slice(0, count).map(file => ({ file, url: URL.createObjectURL(file) })))
    input.oncancel = () => resolve([])
    input.click()
  })
}
export const chooseImage = (options: { count?: number; camera?: boolean } = {}) => pickFiles({ accept: 'image/*', ...options })

/** How many seconds a picked video lasts; undefined when the phone cannot play it. */
export const videoLength = (url: string) =>
  new Promise<number | undefined>(resolve => {
    const video = document.createElement('video')
    video.preload = 'metadata'
    video.onloadedmetadata = () => resolve(video.duration)
    video.onerror = () => resolve(undefined)
    video.src = url
  })

/** How large a picture is, in pixels; nothing when it cannot be read. */
export async function imageSize(url: string) {
  const image = Object.assign(new Image(), { src: url })
  await image.decode().catch(() => {})
  return { width: image.naturalWidth, height: image.naturalHeight }
}

/** Shows pictures full screen; they close with the back key and with their page. */
export async function previewImage(urls: string[], current = 0) {
  // Vant's preview answers to touches alone, and closes 250 ms after a tap.
  holdTaps(1000)
  const [{ showImagePreview }] = await Promise.all([import('vant/es/image-preview'), import('vant/es/image-preview/style/index')])
  const preview = showImagePreview({
    images: urls,
    startPosition: current,
    teleport: '#app',
    closeOnPopstate: false,
    beforeClose: () => !areTapsHeld.value,
    onClose: () => (holdTaps(), release(), unwatch()),
  })
  const release = interceptBack(() => (preview?.close(), true))
  const unwatch = watch(pageStack, () => preview?.close())
}
