import { expect, it, vi } from 'vitest'
import { h, reactive, type Component } from 'vue'
import { uploadCompressedPicture, uploadFile, uploadOnboardingPicture } from '@/api/file'
import { useUploads } from '@/hooks/useUploads'
import { messageState } from '@/platform/messages'
import { connectSession, session } from '@/request/client'
import { accounts, signIn } from '../../../sandbox/state/members'
import { createManualRequest, leavePage, runOnPage, flushPromises } from '../../../tests/hook'
import ChoiceField from './choice-field.vue'
import DateField from './date-field.vue'
import PictureField from './picture-field.vue'
import TimeField from './time-field.vue'

// The tests have no browser history in which a popup could add an entry.
vi.mock('@/platform/pages', async original => ({
  ...(await original<object>()),
  interceptBack: () => () => {},
}))

/** Renders a form with one field for each settings object. */
function formOf(field: Component, ...settings: Record<string, unknown>[]) {
  const values = reactive(settings.map(({ modelValue = '' }) => modelValue))
  const draw = (props: Record<string, unknown>, at: number) =>
    h(field, {
      ...props,
      modelValue: values[at],
      'onUpdate:modelValue': (value: {}) => (values[at] = value),
    })
  return { values, ...runOnPage(useUploads, () => h('div', settings.map(draw))) }
}
async function press(name: string) {
  const all = [...document.querySelectorAll<HTMLElement>('button, .van-cell')]
  all
    .find(one => one.getAttribute('aria-label') === name || one.textContent!.includes(name))!
    .click()
  await flushPromises()
}
function pick(names: string[], tile = '添加照片') {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    Object.defineProperty(this, 'files', { value: names.map(name => new File(['picture'], name)) })
    this.onchange?.(new Event('change'))
  })
  return press(tile)
}
const stored = (url: string) => ({ data: { url } })

it('uploads files one by one, and blocks the form until a failed upload is retried or deleted', async () => {
  const { calls, request } = createManualRequest()
  const form = formOf(PictureField, { modelValue: ['old'], upload: request })
  await pick(['a', 'b', 'c'])
  expect(calls).toHaveLength(1)
  calls[0].parameters[2].onProgress(40)
  await flushPromises()
  expect(document.body.textContent).toContain('上传中 40%')
  expect(form.rule()).toEqual([false, '图片上传中，请稍候'])

  await calls[0].reject({ errMsg: 'request:fail timeout' })
  await calls[1].resolve({ data: [] })
  await calls[2].resolve(stored('c'))
  expect(form.rule()).toEqual([false, '有文件上传失败，请重试或删除'])
  await press('点击重试')
  await calls[3].resolve(stored('a'))
  expect(form.rule()[0]).toBe(false)
  await press('删除b')
  expect(form.rule()[0]).toBe(true)
  expect(form.values).toEqual([['old', 'c', 'a']])
})

it('continues with the next file when the running upload is deleted, and ignores its response', async () => {
  const { calls, request } = createManualRequest()
  const form = formOf(PictureField, { modelValue: 'x,y', upload: request })
  await pick(['a', 'b'])
  await press('删除a')
  await calls[1].resolve(stored('b'))
  await calls[0].resolve(stored('a'))
  expect(form.values).toEqual(['x,y,b'])
})

it.each([
  ['can be submitted after all uploads', true, (last: any) => last.resolve(stored('b'))],
  [
    'cannot be submitted if an upload fails',
    false,
    (last: any) => last.reject({ code: 0, msg: '图片过大' }),
  ],
  [
    'cannot be submitted after the member has left its page',
    false,
    (last: any) => (leavePage(), last.resolve(stored('b'))),
  ],
  [
    'cannot be submitted after it was closed',
    false,
    (_: any, form: { close(): void }) => form.close(),
  ],
])('a form that waits for its uploads %s', async (_, canGo, end) => {
  const { calls, request } = createManualRequest()
  const form = formOf(PictureField, { max: 1, upload: request }, { max: 1, upload: request })
  await pick(['a'])
  await pick(['b'])
  const finished = form.finish()
  await calls[0].resolve(stored('a'))
  await end(calls[1], form)
  expect(await finished).toBe(canGo)
})

it('keeps an image if its text recognition fails, and ignores the result for deleted images and edited fields', async () => {
  const { calls, request } = createManualRequest()
  const filled = { name: '', number: '' }
  const upload = async ({ name }: File) => {
    if (name === 'c') filled.number = '330106'
    return stored(name)
  }
  const form = formOf(PictureField, {
    max: 1,
    keepsLast: true,
    upload,
    recognise: request,
    form: filled,
  })
  await pick(['a'])
  await press('删除')
  await calls[0].resolve({ name: '张三' })
  expect([form.values, filled.name]).toEqual([['a'], ''])

  await pick(['b'])
  await calls[1].reject({ code: 0, msg: '识别失败' })
  expect([form.values, await form.finish()]).toEqual([['b'], true])

  await press('删除')
  await pick(['c'])
  expect(form.rule()[0]).toBe(false)
  await calls[2].resolve({ name: '李四', number: '110101' })
  expect(filled).toEqual({ name: '李四', number: '330106' })
})

it('discards an uploaded image if the list has become full in the meantime', async () => {
  const { calls, request } = createManualRequest()
  const settings = reactive({ modelValue: ['storyboard', 'b'], max: 3, upload: request })
  const form = formOf(PictureField, settings)
  await pick(['c'])
  settings.max = 1
  await calls[0].resolve(stored('c'))
  expect([form.values, messageState.toast?.title]).toEqual([
    [['storyboard', 'b']],
    '最多允许上传1张图片',
  ])
})

it('previews the local file, or the uploaded one if the browser cannot display the local file', async () => {
  formOf(PictureField, { upload: async ({ name }: File) => stored(name) })
  await pick(['a'])
  const picture = document.querySelector('button img') as HTMLImageElement
  expect(picture.src).toMatch(/^blob:/)
  picture.dispatchEvent(new Event('error'))
  await flushPromises()
  expect(picture.src).toMatch(/^http.*\/a$/)
})

it('does not delete or add locked images', async () => {
  const form = formOf(PictureField, { modelValue: 'a', locked: true, lockedText: '不允许修改' })
  await press('删除')
  expect(JSON.stringify(messageState.toast)).toContain('不允许修改')
  expect(form.values).toEqual(['a'])
  expect(document.body.textContent).not.toContain('添加照片')
})

it.each([uploadOnboardingPicture, uploadCompressedPicture])(
  "uploads a seller's image with the partner token (%#)",
  async upload => {
    const token = signIn(accounts.members[0])
    connectSession({ ...session, token: () => 'of another member', partnerToken: () => token })
    const sent = vi.spyOn(globalThis, 'fetch')
    expect((await upload(new File(['picture'], 'shop.png'))).data.url).toContain('shop.png')
    expect(sent.mock.lastCall![1]!.headers).toMatchObject({ Token: token })
  },
)

it('allows more than a minute for the upload of a large photo', async ({ onTestFinished }) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise(resolve =>
        setTimeout(resolve, 120000, Response.json({ code: 1, ...stored('a') })),
      ),
  )
  const reply = uploadFile(Object.defineProperty(new File([], 'a'), 'size', { value: 4e6 }))
  await vi.advanceTimersByTimeAsync(120000)
  expect((await reply).data.url).toBe('a')
})

it.each([
  [{ modelValue: '09:05:00' }, ['确认'], /^09:05$/],
  [{ withDate: true }, ['下一步', '确认'], /^\d{4}-\d\d-\d\d \d\d:\d\d$/],
])('selects a time with the options %o', async (settings, taps, time) => {
  const form = formOf(TimeField, { label: '时间', ...settings })
  for (const name of ['时间', ...taps]) await press(name)
  expect(form.values[0]).toMatch(time)
})

it.for(['', '2026-12-31'])(
  'preselects the first available date, even in the next year, if the value is "%s"',
  async (modelValue, { onTestFinished }) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T12:00') })
    onTestFinished(() => void vi.useRealTimers())
    const form = formOf(DateField, { label: '日期', modelValue, minDate: new Date(2027, 0, 1) })
    for (const name of ['日期', '确认']) await press(name)
    expect(form.values).toEqual(['2027-01-01'])
  },
)

it('rejects times of today that have passed', async ({ onTestFinished }) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-05-01T15:20') })
  onTestFinished(() => void vi.useRealTimers())
  const settings = reactive({ label: '时间', modelValue: '09:00', date: '2026-05-02' })
  const form = formOf(TimeField, settings)
  settings.date = '2026-05-01'
  await flushPromises()
  expect(form.values).toEqual([''])
  await press('时间')
  expect(document.querySelector('.van-picker-column__item')!.textContent).toBe('15')
})

it.each([ChoiceField, DateField, TimeField] as Component[])(
  'does not open the picker of a locked row (%#)',
  async field => {
    formOf(field, { label: '类型', options: [], locked: true })
    await press('类型')
    expect(document.querySelector('.van-picker')).toBeNull()
  },
)
