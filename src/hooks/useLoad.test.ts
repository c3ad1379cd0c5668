import { expect, it } from 'vitest'
import { nextTick, ref } from 'vue'
import { createManualRequest, runOnPage } from '../../tests/hook'
import { emit, topPage } from '@/platform/pages'
import { useLoad } from './useLoad'

const showPageAgain = () => emit(topPage()!, 'show')

it.each([
  { response: 'a record', data: { id: 1 }, phase: 'content' },
  { response: 'no record', data: null, phase: 'empty' },
  { response: 'no rows', data: [], phase: 'empty' },
])('is in phase "$phase" after a response with $response', async ({ data, phase }) => {
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(request))
  expect(record.phase).toBe('loading')
  await calls[0].resolve({ data })
  expect(record).toMatchObject({ phase, failureMessage: '' })
})

it.each([
  {
    reason: 'a refusal',
    failure: { code: 0, msg: '已下架' },
    expected: { phase: 'failed', failureMessage: '已下架' },
  },
  {
    reason: 'an ended session',
    failure: { code: '401' },
    expected: { phase: 'signedOut', failureMessage: '' },
  },
  {
    reason: 'an unknown reason',
    failure: undefined,
    expected: { phase: 'failed', failureMessage: '' },
  },
])(
  'sets the phase and the failure message after a request that failed for $reason',
  async ({ failure, expected }) => {
    const { calls, request } = createManualRequest()
    const record = runOnPage(() => useLoad(request))
    expect(record.phase).toBe('loading')
    await calls[0].reject(failure)
    expect(record).toMatchObject(expected)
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
  const [requestA, requestB, requestC] = calls
  expect(calls.map(call => call.parameters)).toEqual([['a'], ['b'], ['c']])

  // A stale failure is ignored as well.
  await requestB.reject()
  expect(record.phase).toBe('loading')
  await requestC.resolve({ data: 'c' })
  await requestA.resolve({ data: 'a' })
  expect(record).toMatchObject({ data: 'c', phase: 'content', loading: false })
})

it('repeats a load when the page shows again, but only if the load has failed', async () => {
  const { calls, request } = createManualRequest()
  runOnPage(() => useLoad(request))
  await calls[0].reject()
  showPageAgain()
  expect(calls).toHaveLength(2)
  await calls[1].resolve({ data: 'x' })
  showPageAgain()
  expect(calls).toHaveLength(2)
})

it('keeps showing its data during a reload and after the reload has failed', async () => {
  const { calls, request } = createManualRequest()
  const record = runOnPage(() => useLoad(request))
  await calls[0].resolve({ data: 'x' })
  const reloaded = record.reload()
  expect(record.phase).toBe('content')
  await calls[1].reject()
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
