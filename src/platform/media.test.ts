import { expect, it, onTestFinished, vi } from 'vitest'
import '../../tests/native'
import { pickFiles, videoDuration } from './media'
import { messageState } from './messages'

/** The file inputs that were clicked; the latest is the last one. */
const fileInputs: HTMLInputElement[] = []
vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
  fileInputs.push(this)
})

/** Simulates that the phone passes a photo to a file input. */
function deliverPhoto(fileInput: HTMLInputElement, name: string) {
  Object.defineProperty(fileInput, 'files', { value: [new File(['x'], name)] })
  fileInput.dispatchEvent(new Event('change'))
}

it('keeps the file input in the page and the tapped button busy until the photo arrives', async () => {
  let pickedFiles!: ReturnType<typeof pickFiles>
  const button = document.body.appendChild(document.createElement('button'))
  button.onclick = () => {
    pickedFiles = pickFiles()
  }
  button.click()
  const fileInput = fileInputs.at(-1)!
  expect(fileInput.isConnected).toBe(true)
  expect(button.ariaBusy).toBe('true')

  deliverPhoto(fileInput, 'me.jpg')
  expect((await pickedFiles).map(({ file }) => file.name)).toEqual(['me.jpg'])
  expect(fileInput.isConnected).toBe(false)
  expect(button.ariaBusy).toBeNull()
})

it('ends a second file picker without files when the photo of the first one arrives', async () => {
  const pickedFiles = pickFiles()
  const firstInput = fileInputs.at(-1)!
  // An iPhone ignores the second picker while it prepares the photo, and sends no event for it.
  const filesOfIgnoredPicker = pickFiles()
  deliverPhoto(firstInput, 'late.jpg')
  expect((await pickedFiles).map(({ file }) => file.name)).toEqual(['late.jpg'])
  expect(await filesOfIgnoredPicker).toEqual([])
  expect(document.querySelector('input')).toBeNull()
})

it('returns no duration if the web view reports neither metadata nor an error', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const duration = videoDuration('blob:fragmented')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await duration).toBeUndefined()
})

it.each([
  {
    reason: 'the permission was denied, which the phone reports as an immediate cancel',
    timeUntilCancel: 0,
    toast: { title: '无法使用相机，请在系统设置中允许，或从相册选择' },
  },
  { reason: 'the member has closed the camera', timeUntilCancel: 1500, toast: null },
])(
  'explains a cancelled camera only if its permission was denied: $reason',
  async ({ timeUntilCancel, toast }) => {
    messageState.toast = null
    vi.useFakeTimers({ toFake: ['performance'] })
    const pickedFiles = pickFiles({ camera: true })
    vi.advanceTimersByTime(timeUntilCancel)
    fileInputs.at(-1)!.dispatchEvent(new Event('cancel'))
    expect(await pickedFiles).toEqual([])
    expect(messageState).toMatchObject({ toast })
    vi.useRealTimers()
  },
)

it.each([
  { event: 'blur', toast: null },
  { event: 'focus', toast: { title: '无法使用相机，请在系统设置中允许，或从相册选择' } },
])(
  'explains in an older web view that the camera has not opened, unless the app has lost the focus: $event',
  async ({ event, toast }) => {
    // Older web views lack this property, by which `media` recognises them.
    Reflect.deleteProperty(URLSearchParams.prototype, 'size')
    vi.resetModules()
    const media = await import('./media')
    const messages = await import('./messages')
    vi.useFakeTimers()
    media.pickFiles({ camera: true })
    dispatchEvent(new Event(event))
    vi.advanceTimersByTime(2000)
    expect(messages.messageState).toMatchObject({ toast })
    vi.useRealTimers()
  },
)
