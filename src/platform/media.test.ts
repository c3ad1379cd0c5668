import { expect, it, vi } from 'vitest'
import '../../tests/native'
import { pickFiles } from './media'
import { messageState } from './messages'

/** The file inputs that were clicked; the latest is the last one. */
const fileInputs: HTMLInputElement[] = []
vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
  fileInputs.push(this)
})

it('keeps a file picker until its photo arrives, and then resolves another pending picker without files', async () => {
  let pickedFiles!: ReturnType<typeof pickFiles>
  const button = document.body.appendChild(document.createElement('button'))
  button.onclick = () => {
    pickedFiles = pickFiles()
  }
  button.click()
  const fileInput = fileInputs.at(-1)!
  expect(fileInput.isConnected).toBe(true)
  expect(button.ariaBusy).toBe('true')

  // An iPhone ignores the second picker while it prepares the photo, and sends no event for it.
  const filesOfIgnoredPicker = pickFiles()
  Object.defineProperty(fileInput, 'files', { value: [new File(['x'], 'late.jpg')] })
  fileInput.dispatchEvent(new Event('change'))
  expect((await pickedFiles).map(({ file }) => file.name)).toEqual(['late.jpg'])
  expect(await filesOfIgnoredPicker).toEqual([])
  expect(document.querySelector('input')).toBeNull()
  expect(button.ariaBusy).toBeNull()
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
