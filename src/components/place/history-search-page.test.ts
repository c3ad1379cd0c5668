import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { getStorage, setStorage } from '@/platform/storage'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { runOnPage, flushPromises } from '../../../tests/hook'
import HistorySearchPage from './history-search-page.vue'

function draw(options: object) {
  setStorage('history', ['话剧', '相声'])
  return runOnPage(
    () => ({ onSearch: vi.fn() }),
    ({ onSearch }) =>
      h(
        HistorySearchPage,
        { storageKey: 'history', placeholder: '名称', onSearch, ...options },
        () => h('p', '结果'),
      ),
  )
}

it.each([
  [{}, ['音乐', '话剧', ''], ['话剧', '相声', '音乐'], 2],
  [{ newestFirst: true }, ['音乐', '相声'], ['相声', '音乐', '话剧'], 2],
  [{ allowEmpty: true }, [''], ['话剧', '相声', ''], 1],
])('stores each search term once with the options %o', async (options, typed, stored, searches) => {
  const { onSearch } = draw(options)
  for (const words of typed) {
    await type('名称', words)
    await flushPromises()
    await tap(document.querySelector('header .text-primary')!)
  }
  expect(getStorage('history')).toEqual(stored)
  expect(onSearch).toHaveBeenCalledTimes(searches)
})

it.each([
  ['leaving the field', (field: HTMLInputElement) => field.blur()],
  [
    'submitting, which also leaves the field',
    (field: HTMLInputElement) => field.form!.requestSubmit(),
  ],
])('shows the history on focus and searches once on %s', async (_, leave) => {
  const { onSearch } = draw({ searchesOnBlur: true, heading: '类目查询' })
  const field = document.querySelector('input')!
  field.focus()
  await type('名称', '食品')
  await flushPromises()
  leave(field)
  await see('结果')
  expect(document.activeElement).not.toBe(field)
  field.focus()
  await see('食品')
  field.blur()
  await waitUntilGone('结果')
  expect(field.value).toBe('')
  expect(onSearch.mock.calls).toEqual([['食品']])
})
