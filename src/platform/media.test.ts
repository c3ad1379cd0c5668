import { expect, it, vi } from 'vitest'
import '../../tests/native'
import { pickFiles } from './media'
import { layer } from './messages'

/** The fields for files that the phone is asked to fill. */
const fields: HTMLInputElement[] = []
vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
  fields.unshift(this)
})

it('keeps a picker until its photo comes, however late, and leaves nobody waiting who asked for another one meanwhile', async () => {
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
    'barred, which the phone calls given up at once',
    0,
    '无法使用相机，请在系统设置中允许，或从相册选择',
  ],
  ['closed', 1500, undefined],
])('tells only whoever has barred the camera: %s', async (_, time, message) => {
  layer.toast = null
  vi.useFakeTimers({ toFake: ['performance'] })
  const picked = pickFiles({ camera: true })
  vi.advanceTimersByTime(time)
  fields[0].dispatchEvent(new Event('cancel'))
  expect(await picked).toEqual([])
  expect(layer).toMatchObject({ toast: message ? { title: message } : null })
})
