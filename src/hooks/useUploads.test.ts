import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { createManualRequest, runOnPage, flushPromises } from '../../tests/hook'
import { messageState } from '@/platform/messages'
import { useUploadQueue, useUploads } from './useUploads'

const setLoginBack = vi.hoisted(() => vi.fn())
vi.mock('@/utils/navigation', () => ({ setLoginBack }))

/** A form with one field, in which three files have been picked. */
function pickThree() {
  const { calls, request } = createManualRequest()
  const stored: string[] = []
  let queue!: ReturnType<typeof useUploadQueue>
  const field = defineComponent(() => {
    queue = useUploadQueue(request, path => stored.push(path))
    return () => null
  })
  const form = runOnPage(useUploads, () => h(field))
  queue.add(['a', 'b', 'c'].map(name => ({ file: new File([name], name), url: `blob:${name}` })))
  const store = (at: number) => calls[at].resolve({ data: { url: calls[at].parameters[0].name } })
  return { calls, stored, queue, form, store }
}

it('uploads one file at a time; a failed one blocks the form until it is retried', async () => {
  const { calls, stored, queue, form, store } = pickThree()
  expect(calls).toHaveLength(1)
  const finished = form.finish()
  await calls[0].reject({ errMsg: 'request:fail' })
  await store(1)
  await store(2)
  expect([await finished, messageState.toast?.title, stored]).toEqual([
    false,
    '有文件上传失败，请重试或删除',
    ['b', 'c'],
  ])
  queue.retry(queue.pending[0])
  expect(form.rule()).toEqual([false, '图片上传中，请稍候'])
  await store(3)
  expect([await form.finish(), stored]).toEqual([true, ['b', 'c', 'a']])
})

it('opens the sign-in if the upload requires it, but not for a file that was removed', async () => {
  const { calls, queue } = pickThree()
  const refusal = { code: 401, msg: '请先登录' }
  queue.drop(queue.pending[0])
  await calls[0].reject(refusal)
  expect(setLoginBack).not.toHaveBeenCalled()
  await calls[1].reject(refusal)
  expect(setLoginBack).toHaveBeenCalledOnce()
})

it('does not store a file that was removed during the upload', async () => {
  const { stored, queue, store } = pickThree()
  queue.drop(queue.pending[0])
  await flushPromises()
  for (const at of [0, 1, 2]) await store(at)
  expect(stored).toEqual(['b', 'c'])
})
