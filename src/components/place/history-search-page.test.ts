import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import { getStorage, setStorage } from '@/platform/storage'
import { see, waitUntilGone, tap, type } from '../../../tests/app'
import { runOnPage, flushPromises } from '../../../tests/hook'
import HistorySearchPage from './history-search-page.vue'

/** Renders a search page that stores its terms in `history`, and whose slot shows "结果". */
function renderSearchPage(props: object) {
  return runOnPage(
    () => ({ onSearch: vi.fn() }),
    ({ onSearch }) =>
      h(HistorySearchPage, { storageKey: 'history', placeholder: '名称', onSearch, ...props }, () =>
        h('p', '结果'),
      ),
  )
}

const storedTerms = ['话剧', '相声']
it.each([
  {
    rule: 'new terms follow the stored ones',
    props: {},
    typedTerms: ['音乐', '话剧'],
    searchedTerms: ['音乐', '话剧'],
    history: [...storedTerms, '音乐'],
  },
  {
    rule: 'an empty term is refused',
    props: {},
    typedTerms: [''],
    searchedTerms: [],
    history: storedTerms,
  },
  {
    rule: 'new terms come first with `newestFirst`',
    props: { newestFirst: true },
    typedTerms: ['音乐', '相声'],
    searchedTerms: ['音乐', '相声'],
    history: ['相声', '音乐', '话剧'],
  },
  {
    rule: 'an empty term is accepted with `allowEmpty`',
    props: { allowEmpty: true },
    typedTerms: [''],
    searchedTerms: [''],
    history: [...storedTerms, ''],
  },
])(
  'searches for the typed terms, and stores each term once: $rule',
  async ({ props, typedTerms, searchedTerms, history }) => {
    setStorage('history', storedTerms)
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

/** Renders a page that searches when the field is left, and types "食品" into its field. */
async function typeIntoFieldThatSearchesOnBlur() {
  const { onSearch } = renderSearchPage({ searchesOnBlur: true })
  const field = document.querySelector('input')!
  field.focus()
  await type('名称', '食品')
  await flushPromises()
  return { onSearch, field }
}

it.each([
  { action: 'the member leaves the field', leave: (field: HTMLInputElement) => field.blur() },
  {
    action: 'the member submits the term, which also leaves the field',
    leave: (field: HTMLInputElement) => field.form!.requestSubmit(),
  },
])('searches once with `searchesOnBlur` if $action', async ({ leave }) => {
  const { onSearch, field } = await typeIntoFieldThatSearchesOnBlur()
  leave(field)
  await see('结果')
  expect(document.activeElement).not.toBe(field)
  expect(onSearch.mock.calls).toEqual([['食品']])
})

it('replaces the results by the history, with the new term, when the field is focused again', async () => {
  const { onSearch, field } = await typeIntoFieldThatSearchesOnBlur()
  field.blur()
  await see('结果')
  field.focus()
  await waitUntilGone('结果')
  await see('食品')
  expect(field.value).toBe('')

  // Leaving the empty field does not search again.
  field.blur()
  await flushPromises()
  expect(onSearch).toHaveBeenCalledOnce()
})
