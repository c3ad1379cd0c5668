import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { getStorage, setStorage } from '@/platform/storage'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { runOnPage, flushPromises } from '../../../tests/hook'
import HistorySearchPage from './history-search-page.vue'

/** Renders a search page whose history contains "话剧" and "相声", and whose slot shows "结果". */
function renderSearchPage(props: object) {
  setStorage('history', ['话剧', '相声'])
  return runOnPage(
    () => ({ onSearch: vi.fn() }),
    ({ onSearch }) =>
      h(HistorySearchPage, { storageKey: 'history', placeholder: '名称', onSearch, ...props }, () =>
        h('p', '结果'),
      ),
  )
}

it.each([
  {
    rule: 'new terms follow the stored ones, and an empty term is refused',
    props: {},
    typedTerms: ['音乐', '话剧', ''],
    searchedTerms: ['音乐', '话剧'],
    history: ['话剧', '相声', '音乐'],
  },
  {
    rule: 'new terms come first with `newestFirst`',
    props: { newestFirst: true },
    typedTerms: ['音乐', '相声'],
    searchedTerms: ['音乐', '相声'],
    history: ['相声', '音乐', '话剧'],
  },
  {
    rule: 'an empty term counts with `allowEmpty`',
    props: { allowEmpty: true },
    typedTerms: [''],
    searchedTerms: [''],
    history: ['话剧', '相声', ''],
  },
])(
  'searches for the typed terms, and stores each term once: $rule',
  async ({ props, typedTerms, searchedTerms, history }) => {
    const { onSearch } = renderSearchPage(props)
    for (const term of typedTerms) {
      await type('名称', term)
      await flushPromises()
      const searchButton = document.querySelector('header .text-primary')!
      await tap(searchButton)
    }
    expect(onSearch.mock.calls).toEqual(searchedTerms.map(term => [term]))
    expect(getStorage('history')).toEqual(history)
  },
)

it.each([
  { action: 'leaving the field', leave: (field: HTMLInputElement) => field.blur() },
  {
    action: 'submitting, which also leaves the field',
    leave: (field: HTMLInputElement) => field.form!.requestSubmit(),
  },
])(
  'with `searchesOnBlur`, searches once on leaving the field, and shows the history when it is focused: $action',
  async ({ leave }) => {
    const { onSearch } = renderSearchPage({ searchesOnBlur: true, heading: '类目查询' })
    const field = document.querySelector('input')!
    field.focus()
    await type('名称', '食品')
    await flushPromises()
    leave(field)
    await see('结果')
    expect(document.activeElement).not.toBe(field)
    expect(onSearch.mock.calls).toEqual([['食品']])

    // The history replaces the results, and contains the new term.
    field.focus()
    await waitUntilGone('结果')
    await see('食品')
    expect(field.value).toBe('')

    // An empty field does not search.
    field.blur()
    await flushPromises()
    expect(onSearch).toHaveBeenCalledOnce()
  },
)
