import { expect, it } from 'vitest'
import { nextTick, ref } from 'vue'
import { createManualRequest, runOnPage } from '../../tests/hook'
import { emit, topPage } from '@/platform/pages'
import { useLoad } from './useLoad'

const showAgain = () => emit(topPage()!, 'show')

it.each([
  ['a record', 'resolve', { data: { id: 1 } }, 'content', ''],
  ['no record', 'resolve', { data: null }, 'empty', ''],
  ['no rows', 'resolve', { data: [] }, 'empty', ''],
  ['a refusal', 'reject', { code: 0, msg: '已下架' }, 'failed', '已下架'],
  ['an ended session', 'reject', { code: '401' }, 'signedOut', ''],
  ['a failure without words', 'reject', undefined, 'failed', ''],
] as const)(
  'sets the phase and the failure message for %s',
  async (_, end, reply, phase, problem) => {
    const { calls, request } = createManualRequest()
    const record = runOnPage(() => useLoad(request))
    expect(record.phase).toBe('loading')
    await calls[0][end](reply)
    expect([record.phase, record.failureMessage]).toEqual([phase, problem])
  },
)

it('shows the data of the latest choice, whichever response arrives last', async () => {
  const tab = ref('a')
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(() => request(tab.value), { reloadOn: tab }))
  tab.value = 'b'
  await nextTick()
  tab.value = 'c'
  await nextTick()
  expect(calls.map(call => call.parameters)).toEqual([['a'], ['b'], ['c']])
  await calls[1].reject()
  expect(record.phase).toBe('loading')
  await calls[2].resolve({ data: 'c' })
  await calls[0].resolve({ data: 'a' })
  expect([record.data, record.phase, record.loading]).toEqual(['c', 'content', false])
})

it('retries a failed load when the page shows again, and keeps its data if a reload fails', async () => {
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(request))
  await calls[0].reject()
  showAgain()
  await calls[1].resolve({ data: 'x' })
  showAgain()
  expect(calls).toHaveLength(2)
  const reloaded = record.reload()
  expect(record.phase).toBe('content')
  await calls[2].reject()
  expect([await reloaded, record.data, record.phase]).toEqual([false, 'x', 'content'])
})

it.each([
  [{ onShow: true }, [1, 2, 3, 4]],
  [{}, [1, 1, 1, 1]],
  [{ immediate: false }, [0, 0, 0, 0]],
])('reloads on the right page events with the options %o', async (options, times) => {
  const { calls, request } = createManualRequest()
  runOnPage(() => useLoad(request, options))
  const counts = [calls.length]
  await calls[0]?.resolve({ data: 'x' })
  for (const event of ['show', 'pullDownRefresh', 'outdated'] as const) {
    emit(topPage()!, event)
    counts.push(calls.length)
  }
  expect(counts).toEqual(times)
})
