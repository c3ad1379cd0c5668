import { expect, it } from 'vitest'
import { nextTick, ref } from 'vue'
import { createManualRequest, runOnPage } from '../../tests/hook'
import { emit, topPage } from '@/platform/pages'
import { useLoad } from './useLoad'

const showPageAgain = () => emit(topPage()!, 'show')

it.each([
  ['a record', 'resolve', { data: { id: 1 } }, { phase: 'content', failureMessage: '' }],
  ['no record', 'resolve', { data: null }, { phase: 'empty', failureMessage: '' }],
  ['no rows', 'resolve', { data: [] }, { phase: 'empty', failureMessage: '' }],
  [
    'a refusal',
    'reject',
    { code: 0, msg: '已下架' },
    { phase: 'failed', failureMessage: '已下架' },
  ],
  ['an ended session', 'reject', { code: '401' }, { phase: 'signedOut', failureMessage: '' }],
  ['a failure without a reason', 'reject', undefined, { phase: 'failed', failureMessage: '' }],
] as const)('sets the phase and the failure message for %s', async (_, end, reply, expected) => {
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(request))
  expect(record.phase).toBe('loading')
  await calls[0][end](reply)
  expect(record).toMatchObject(expected)
})

it('shows the data of the latest choice, whichever response arrives last', async () => {
  const tab = ref('a')
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(() => request(tab.value), { reloadOn: tab }))
  tab.value = 'b'
  await nextTick()
  tab.value = 'c'
  await nextTick()
  const [requestA, requestB, requestC] = calls
  expect(calls.map(call => call.parameters)).toEqual([['a'], ['b'], ['c']])

  // A stale failure is ignored as well.
  await requestB.reject()
  expect(record.phase).toBe('loading')
  await requestC.resolve({ data: 'c' })
  await requestA.resolve({ data: 'a' })
  expect(record).toMatchObject({ data: 'c', phase: 'content', loading: false })
})

it('retries only a failed load when the page shows again, and keeps its data if a reload fails', async () => {
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(request))
  await calls[0].reject()
  showPageAgain()
  expect(calls).toHaveLength(2)
  await calls[1].resolve({ data: 'x' })
  showPageAgain()
  expect(calls).toHaveLength(2)

  const reloaded = record.reload()
  expect(record.phase).toBe('content')
  await calls[2].reject()
  expect(await reloaded).toBe(false)
  expect(record).toMatchObject({ data: 'x', phase: 'content' })
})

it.each([
  {
    name: 'on each one with `onShow: true`',
    options: { onShow: true },
    requests: { onStart: 1, afterShow: 2, afterPullDown: 3, afterOutdated: 4 },
  },
  {
    name: 'on none by default',
    options: {},
    requests: { onStart: 1, afterShow: 1, afterPullDown: 1, afterOutdated: 1 },
  },
  {
    name: 'on none with `immediate: false`, which also skips the first load',
    options: { immediate: false },
    requests: { onStart: 0, afterShow: 0, afterPullDown: 0, afterOutdated: 0 },
  },
])('reloads only on the configured page events: $name', async ({ options, requests }) => {
  const { calls, request } = createManualRequest()
  runOnPage(() => useLoad(request, options))
  const onStart = calls.length
  await calls[0]?.resolve({ data: 'x' })
  const countRequestsAfter = (event: 'show' | 'pullDownRefresh' | 'outdated') => {
    emit(topPage()!, event)
    return calls.length
  }
  expect({
    onStart,
    afterShow: countRequestsAfter('show'),
    afterPullDown: countRequestsAfter('pullDownRefresh'),
    afterOutdated: countRequestsAfter('outdated'),
  }).toEqual(requests)
})
