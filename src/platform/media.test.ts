import { expect, it, vi } from 'vitest'
import '../../tests/native'
import { pickFiles } from './media'
import { messageState } from './messages'

/** File inputs that were clicked, the latest first. */
const fields: HTMLInputElement[] = []
vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
  fields.unshift(this)
})

it('keeps a file picker until its photo arrives, and then resolves another pending picker without files', async () => {
  let picked!: ReturnType<typeof pickFiles>
  const button = document.body.appendChild(document.createElement('button'))
  button.onclick = () => (picked = pickFiles())
  button.click()
  const [field] = fields
  const other = pickFiles()
  expect([field.isConnected, button.ariaBusy]).toEqual([true, 'true'])
  Object.defineProperty(field, 'files', { value: [new File(['x'], 'late.jpg')] })
  field.dispatchEvent(new Event('change'))
  expect([(await picked)[0].file.name, await other]).toEqual(['late.jpg', []])
  expect([document.querySelector('input'), button.ariaBusy]).toEqual([null, null])
})

it.each([
  [
    'denied, which the phone reports as an immediate cancel',
    0,
    '无法使用相机，请在系统设置中允许，或从相册选择',
  ],
  ['closed', 1500, undefined],
])(
  'explains a cancelled camera only if its permission was denied: %s',
  async (_, time, message) => {
    messageState.toast = null
    vi.useFakeTimers({ toFake: ['performance'] })
    const picked = pickFiles({ camera: true })
    vi.advanceTimersByTime(time)
    fields[0].dispatchEvent(new Event('cancel'))
    expect(await picked).toEqual([])
    expect(messageState).toMatchObject({ toast: message ? { title: message } : null })
  },
)
