import { expect, it, onTestFinished, vi } from 'vitest'
import { clearStorage } from './clearStorage'
import { getStorage, removeStorage, setStorage } from './storage'

/**
 * Makes the phone's storage refuse new values, until the test ends or calls `freeSpace`. Returns
 * the storage.
 */
function fillStorage() {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const phoneStorage = localStorage
  const refuse = () => {
    throw new DOMException('', 'QuotaExceededError')
  }
  const fullStorage = new Proxy(phoneStorage, {
    get(_, name) {
      if (name === 'setItem') return refuse
      const member = Reflect.get(phoneStorage, name)
      return typeof member === 'function' ? member.bind(phoneStorage) : member
    },
  })
  vi.stubGlobal('localStorage', fullStorage)
  const freeSpace = () => void vi.stubGlobal('localStorage', phoneStorage)
  onTestFinished(freeSpace)
  return { phoneStorage, freeSpace }
}

it('keeps a new value in memory if the storage is full, and deletes the old stored value', () => {
  onTestFinished(() => removeStorage('openPayments'))
  setStorage('openPayments', { old: 1 })
  const { phoneStorage } = fillStorage()
  setStorage('openPayments', { new: 2 })
  expect(getStorage('openPayments')).toEqual({ new: 2 })
  expect(phoneStorage.getItem('app:openPayments')).toBeNull()
})

it('removes a value that is only in memory, because the storage was full', () => {
  fillStorage()
  setStorage('wap_member_id', 7)
  expect(getStorage('wap_member_id')).toBe(7)
  removeStorage('wap_member_id')
  expect(getStorage('wap_member_id')).toBe('')
})

it('deletes the values in memory with all other data, except the given keys', () => {
  // Values that are set while the phone's storage is full stay in memory.
  const { phoneStorage, freeSpace } = fillStorage()
  setStorage('openPayments', { note: 1 })
  freeSpace()

  setStorage('wap_member_id', 8)
  clearStorage({ except: ['wap_member_id'] })
  expect(getStorage('openPayments')).toBe('')
  expect(getStorage('wap_member_id')).toBe(8)
  expect(Object.keys(phoneStorage)).toEqual(['app:wap_member_id'])
})

it('restores a value of a browser tab after a reload, even if the shared storage is full', async () => {
  fillStorage()
  setStorage('movieInfo', 'chosen')
  vi.resetModules()
  const reloadedStorage = await import('./storage')
  expect(reloadedStorage.getStorage('movieInfo')).toBe('chosen')
})

type StorageModule = typeof import('./storage')
const endTab = () => sessionStorage.clear()
// Each browser tab has its own `movieInfo` and `live_data`. `live_data` is also deleted when
// another member signs in.
const ownValues = { movieInfo: 'own', live_data: 'own' }
const valuesOfOtherTab = { movieInfo: 'other', live_data: 'other' }
const noValues = { movieInfo: '', live_data: '' }
interface TabCase {
  found: string
  tab: string
  /** Simulates what happens to the tab after it has stored its values. */
  change(storage: StorageModule): unknown
  values: object
}
it.each<TabCase>([
  { found: 'its own values', tab: 'was reloaded', change: () => {}, values: ownValues },
  {
    found: 'the values stored last by any tab',
    tab: 'is restored after the phone has ended it',
    change: endTab,
    values: valuesOfOtherTab,
  },
  {
    found: 'no values',
    tab: 'is new',
    change() {
      endTab()
      history.replaceState(null, '')
    },
    values: noValues,
  },
  {
    found: 'no values',
    tab: 'has deleted them',
    change: ({ removeStorage }) => removeStorage('movieInfo', 'live_data'),
    values: noValues,
  },
  {
    found: 'no values',
    tab: 'has deleted all stored data',
    async change() {
      localStorage.clear()
      const storageOfTab = await import('./clearStorage')
      storageOfTab.clearStorage()
    },
    values: noValues,
  },
  {
    found: 'only values that belong to no member',
    tab: 'finds another member signed in by another tab',
    change() {
      localStorage['app:wapToken'] = '"next"'
    },
    values: { movieInfo: 'own', live_data: '' },
  },
  // Must be the last case, because the platform stays mocked.
  {
    found: 'the values stored last',
    tab: 'is the phone app, which has no tabs',
    change() {
      endTab()
      vi.doMock('./system', () => ({ isPhone: true }))
    },
    values: valuesOfOtherTab,
  },
])('a browser tab reads $found if it $tab', async ({ change, values }) => {
  const loadTab = (): Promise<StorageModule> => {
    vi.resetModules()
    return import('./storage')
  }
  history.replaceState({}, '')
  const storage = await loadTab()
  storage.setStorage('wapToken', 'own')
  storage.setStorage('movieInfo', 'own')
  storage.setStorage('live_data', 'own' as never)
  await change(storage)

  // Another tab has also stored values.
  for (const key of Object.keys(values)) localStorage[`app:${key}`] = '"other"'
  const { getStorage } = await loadTab()
  expect({ movieInfo: getStorage('movieInfo'), live_data: getStorage('live_data') }).toEqual(values)
})
