import { expect, it, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { answeredByHand, onScreen, settle } from '../../tests/hook'
import { layer } from '@/platform/messages'
import { useUploadQueue, useUploads } from './useUploads'

const setLoginBack = vi.hoisted(() => vi.fn())
vi.mock('@/utils/navigation', () => ({ setLoginBack }))

/** A form with one field, in which three files have been picked. */
function pickThree() {
  const { asked, ask } = answeredByHand()
  const stored: string[] = []
  let queue!: ReturnType<typeof useUploadQueue>
  const field = defineComponent(() => {
    queue = useUploadQueue(ask, path => stored.push(path))
    return () => null
  })
  const form = onScreen(useUploads, () => h(field))
  queue.add(['a', 'b', 'c'].map(name => ({ file: new File([name], name), url: `blob:${name}` })))
  const store = (at: number) => asked[at].answer({ data: { url: asked[at].with[0].name } })
  return { asked, stored, queue, form, store }
}

it('uploads one file at a time; a failed one blocks the form until it is retried', async () => {
  const { asked, stored, queue, form, store } = pickThree()
  expect(asked).toHaveLength(1)
  const finished = form.finish()
  await asked[0].refuse({ errMsg: 'request:fail' })
  await store(1)
  await store(2)
  expect([await finished, layer.toast?.title, stored]).toEqual([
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
  const { asked, queue } = pickThree()
  const refusal = { code: 401, msg: '请先登录' }
  queue.drop(queue.pending[0])
  await asked[0].refuse(refusal)
  expect(setLoginBack).not.toHaveBeenCalled()
  await asked[1].refuse(refusal)
  expect(setLoginBack).toHaveBeenCalledOnce()
})

it('does not store a file that was removed during the upload', async () => {
  const { stored, queue, store } = pickThree()
  queue.drop(queue.pending[0])
  await settle()
  for (const at of [0, 1, 2]) await store(at)
  expect(stored).toEqual(['b', 'c'])
})
