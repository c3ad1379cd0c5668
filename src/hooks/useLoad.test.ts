import { expect, it } from 'vitest'
import { nextTick, ref } from 'vue'
import { answeredByHand, onScreen } from '../../tests/hook'
import { emit, topPage } from '@/platform/pages'
import { useLoad } from './useLoad'

const showAgain = () => emit(topPage()!, 'show')

it.each([
  ['a record', 'answer', { data: { id: 1 } }, 'content', ''],
  ['no record', 'answer', { data: null }, 'empty', ''],
  ['no rows', 'answer', { data: [] }, 'empty', ''],
  ['a refusal', 'refuse', { code: 0, msg: '已下架' }, 'failed', '已下架'],
  ['an ended session', 'refuse', { code: '401' }, 'signedOut', ''],
  ['a failure without words', 'refuse', undefined, 'failed', ''],
] as const)('has its own phase and message for %s', async (_, end, reply, phase, problem) => {
  const { asked, ask } = answeredByHand()
  const record = onScreen(() => useLoad(ask))
  expect(record.phase).toBe('loading')
  await asked[0][end](reply)
  expect([record.phase, record.problem]).toEqual([phase, problem])
})

it('shows the data of the latest choice, whichever response arrives last', async () => {
  const tab = ref('a')
  const { asked, ask } = answeredByHand()
  const record = onScreen(() => useLoad(() => ask(tab.value), { reloadOn: tab }))
  tab.value = 'b'
  await nextTick()
  tab.value = 'c'
  await nextTick()
  expect(asked.map(request => request.with)).toEqual([['a'], ['b'], ['c']])
  await asked[1].refuse()
  expect(record.phase).toBe('loading')
  await asked[2].answer({ data: 'c' })
  await asked[0].answer({ data: 'a' })
  expect([record.data, record.phase, record.loading]).toEqual(['c', 'content', false])
})

it('retries a failed load when the page shows again, and keeps its data if a reload fails', async () => {
  const { asked, ask } = answeredByHand()
  const record = onScreen(() => useLoad(ask))
  await asked[0].refuse()
  showAgain()
  await asked[1].answer({ data: 'x' })
  showAgain()
  expect(asked).toHaveLength(2)
  const reloaded = record.reload()
  expect(record.phase).toBe('content')
  await asked[2].refuse()
  expect([await reloaded, record.data, record.phase]).toEqual([false, 'x', 'content'])
})

it.each([
  [{ onShow: true }, [1, 2, 3, 4]],
  [{}, [1, 1, 1, 1]],
  [{ immediate: false }, [0, 0, 0, 0]],
])('reloads on the right page events with the options %o', async (options, times) => {
  const { asked, ask } = answeredByHand()
  onScreen(() => useLoad(ask, options))
  const counts = [asked.length]
  await asked[0]?.answer({ data: 'x' })
  for (const event of ['show', 'pullDownRefresh', 'outdated'] as const) {
    emit(topPage()!, event)
    counts.push(asked.length)
  }
  expect(counts).toEqual(times)
})
