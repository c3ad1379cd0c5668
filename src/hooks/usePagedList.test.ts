import { expect, expectTypeOf, it } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { scrollToEnd, see, tap } from '../../tests/app'
import { createManualRequest, runOnPage, flushPromises } from '../../tests/hook'
import PagedList from '@/components/page/paged-list.vue'
import { messageState, showToast } from '@/platform/messages'
import { emit, topPage } from '@/platform/pages'
import { connectSession, session } from '@/request/client'
import { usePagedList, type PagedListOptions } from './usePagedList'

interface Row {
  id: number
  name?: string
}
interface Reply {
  data: { data: Row[]; total?: number }
}
const rows = (from: number, to: number): Row[] =>
  Array.from({ length: to - from + 1 }, (_, index) => ({ id: from + index }))
const page = (from: number, to: number, total?: number): Reply => ({
  data: { data: rows(from, to), total },
})

const open = (
  load: (page: { page: number; limit: number }) => Promise<Reply>,
  options: Partial<PagedListOptions<Reply, Row>> = {},
) =>
  runOnPage(
    () => usePagedList<Reply, Row>(load, { key: 'id', ...options }),
    list =>
      h(
        PagedList,
        { list: list as any },
        { default: ({ row }: any) => h('li', row.name ?? row.id) },
      ),
  )
const shown = () => [...document.querySelectorAll('li')].map(row => row.textContent).join(' ')
const numbers = (from: number, to: number) =>
  rows(from, to)
    .map(({ id }) => id)
    .join(' ')

it('loads page after page to the end, retries a failed one, and shows no row twice', async () => {
  const { calls, request } = createManualRequest<Reply>()
  open(request)
  await calls[0].resolve(page(1, 10, 25))
  await scrollToEnd()
  await nextTick()
  await calls[1].reject()
  await tap('加载失败，点击重试')
  // A new row has moved all others by one position.
  await calls[2].resolve(page(10, 19, 26))
  await calls[3].resolve(page(20, 25, 26))
  await see('没有更多了')
  expect(calls.map(call => call.parameters[0])).toEqual(
    [1, 2, 2, 3].map(page => ({ page, limit: 10 })),
  )
  expect(shown()).toBe(numbers(1, 25))
})

it.each([
  ['a short page', [page(1, 10), page(11, 13)]],
  ['an empty page', [page(1, 10), page(11, 10)]],
  ['the total', [page(1, 10, 20), page(11, 20, 20)]],
])('recognises the end of the list by %s', async (_, replies) => {
  let calls = 0
  open(async () => replies[calls++])
  await scrollToEnd()
  await see('没有更多了')
  expect(calls).toBe(2)
})

it('skips rows that are null, but shows those without an id', async () => {
  const replies = [[{ id: 1 }, null, { name: 'a' }], [{ name: 'b' }]]
  let calls = 0
  open(async () => ({ data: { data: replies[calls++] as Row[], total: 11 } }))
  await scrollToEnd()
  await see('没有更多了')
  expect(shown()).toBe('1 a b')
})

it('restarts at once, and ignores the pending responses', async () => {
  const tab = ref('a')
  const { calls, request } = createManualRequest<Reply>()
  const list = open(given => request(tab.value, given.page), { restartOn: tab })
  await calls[0].resolve(page(1, 10, 30))
  list.loadMore()
  tab.value = 'b'
  await nextTick()
  expect([shown(), list.phase]).toEqual(['', 'loading'])
  await calls[1].resolve(page(11, 20, 30))
  expect(list.phase).toBe('loading')
  await calls[2].resolve(page(41, 50, 30))
  list.loadMore()
  expect([shown(), calls.map(call => call.parameters)]).toEqual([
    numbers(41, 50),
    [
      ['a', 1],
      ['a', 2],
      ['b', 1],
      ['b', 2],
    ],
  ])
})

it('refreshes the rows in place, and skips none after one has been removed', async () => {
  let stored = rows(1, 25)
  const list = open(async ({ page, limit }) => ({
    data: { data: stored.slice((page - 1) * limit, page * limit), total: stored.length },
  }))
  await flushPromises()
  await list.loadMore()
  stored = stored.map(row => (row.id === 15 ? { ...row, name: 'new' } : row))
  await list.refresh()
  expect(shown()).toBe(numbers(1, 20).replace('15', 'new'))
  list.remove(list.rows[2])
  stored.splice(2, 1)
  await scrollToEnd()
  await see('没有更多了')
  expect(shown()).toBe(numbers(1, 25).replace('15', 'new').replace('3 ', ''))
})

it.each([
  [{ onShow: true }, [2, 4, 6, 8, 10, 12]],
  [{}, [2, 2, 2, 4, 6, 6]],
  [{ onShow: false }, [2, 2, 2, 2, 2, 2]],
])(
  'refreshes the loaded rows on the right page events with the options %o',
  async (options, times) => {
    let token = ''
    connectSession({ ...session, token: () => token })
    let calls = 0
    const list = open(async ({ page: id }) => (calls++, { data: { data: [{ id }], total: 2 } }), {
      size: 1,
      ...options,
    })
    await flushPromises()
    await list.loadMore()
    const counts = [calls]
    const signIn = () => (token = 'new')
    for (const happen of [
      () => emit(topPage()!, 'show'),
      () => emit(topPage()!, 'outdated', false),
      () => emit(topPage()!, 'outdated', true),
      () => (signIn(), emit(topPage()!, 'show')),
      () => emit(topPage()!, 'show'),
    ]) {
      happen()
      await flushPromises()
      counts.push(calls)
    }
    expect(counts).toEqual(times)
  },
)

it('retries a failed page when the screen shows again, and a failed refresh when the network is back', async () => {
  const { calls, request } = createManualRequest<Reply>()
  const list = open(request)
  await calls[0].reject({ code: 401 })
  emit(topPage()!, 'show')
  await calls[1].resolve(page(1, 10, 30))
  await scrollToEnd()
  await calls[2].reject()
  emit(topPage()!, 'show')
  await calls[3].resolve(page(11, 20, 20))
  expect(shown()).toBe(numbers(1, 20))
  list.refresh()
  await calls[4].reject()
  for (const _ of ['back', 'and again']) emit(topPage()!, 'retry')
  await calls[5].resolve(page(3, 22, 20))
  expect(shown()).toBe(numbers(3, 22))
  expect(calls).toHaveLength(6)
})

it.each([
  ['one of 16 rows is removed', 16, [3], []],
  ['all loaded rows are removed', 45, rows(1, 20).map(({ id }) => id), []],
  ['a new row moves the last one to the next page', 20, [], [{ id: 0 }]],
])('can load every row after a refresh if %s', async (_, count, gone: number[], added: Row[]) => {
  let stored = rows(1, count)
  const list = open(async ({ page, limit }) => ({
    data: { data: stored.slice((page - 1) * limit, page * limit), total: stored.length },
  }))
  await flushPromises()
  await list.loadMore()
  stored = [...added, ...stored.filter(({ id }) => !gone.includes(id))]
  list.remove(...gone.map(id => ({ id })))
  await list.refresh()
  await scrollToEnd()
  await see('没有更多了')
  expect(list.rows).toEqual(stored)
})

const asText = (total: number) => String(total) as unknown as number
it.each<[string, number, (limit: number) => number, (total: number) => number | undefined, number]>(
  [
    ['as many rows as requested', 245, limit => limit, asText, 3],
    ['as many rows as requested, without a total', 245, limit => limit, () => undefined, 3],
    ['a short list with a total', 35, limit => limit, asText, 1],
    ['a short list without a total', 35, limit => limit, () => undefined, 1 + 4],
    ['at most 50 rows', 245, limit => Math.min(limit, 50), asText, 3 + 24],
    ['pages of a fixed size', 245, () => 60, asText, 6],
  ],
)(
  'refreshes with as few requests as possible if the server sends %s',
  async (_, count, sizeOf, totalOf, requests) => {
    let stored = rows(1, count)
    let calls = 0
    const list = open(async ({ page, limit }) => {
      calls++
      const size = sizeOf(limit)
      return {
        data: { data: stored.slice((page - 1) * size, page * size), total: totalOf(stored.length) },
      }
    })
    await flushPromises()
    for (let page = 2; page <= 24; page++) await list.loadMore()
    stored = [{ id: 0 }, ...stored.filter(({ id }) => id !== 15 && id !== 30)]
    calls = 0
    await list.refresh()
    expect(calls).toBe(requests)
    await scrollToEnd()
    await see('没有更多了')
    expect(list.rows).toEqual(stored)
  },
)

type List = ReturnType<typeof open>
it.each<[string, (list: List) => unknown, Reply | undefined, string]>([
  ['a restart', list => list.restart(), page(41, 42, 2), '41 42'],
  ['a newer refresh', list => list.refresh(), page(41, 42, 2), '41 42'],
  ['the next page', list => list.loadMore(), page(11, 20, 30), numbers(1, 20)],
  ['a removal', list => list.remove({ id: 1 }), undefined, numbers(2, 10)],
])('does not let a stale refresh undo %s', async (_, act, reply, expected) => {
  const { calls, request } = createManualRequest<Reply>()
  const list = open(request)
  await calls[0].resolve(page(1, 10, 30))
  list.refresh()
  act(list)
  if (reply) await calls[2].resolve(reply)
  await calls[1].resolve(page(1, 10, 30))
  expect(shown()).toBe(expected)
})

it('shows the newer of two refreshes, but keeps a row that the member has changed meanwhile', async () => {
  const { calls, request } = createManualRequest<Reply>()
  const list = open(request)
  await calls[0].resolve(page(1, 2))
  list.refresh()
  list.refresh()
  await calls[1].resolve(page(1, 2))
  list.rows[0].name = 'liked'
  await calls[2].resolve({ data: { data: [{ id: 1 }, { id: 2, name: 'closed' }] } })
  expect(shown()).toBe('liked closed')
})

it('shows a refusal only once, with its message and a button to go back', async () => {
  const { calls, request } = createManualRequest<Reply>()
  open(request)
  showToast('活动已结束')
  await calls[0].reject({ code: 0, msg: '活动已结束' })
  await see('活动已结束')
  await see('返回')
  expect(messageState.toast).toBeNull()
  expect(document.body.textContent).not.toContain('加载失败')
})

it('passes the paging parameters to `load` under the configured names', async () => {
  const { calls, request } = createManualRequest<Reply>()
  runOnPage(() =>
    usePagedList(
      page => {
        expectTypeOf({ ...page }).toEqualTypeOf<{ page: number; page_size: number }>()
        return request(page)
      },
      { key: 'id', parameterNames: { size: 'page_size' } },
    ),
  )
  expect(calls[0].parameters).toEqual([{ page: 1, page_size: 10 }])
})
