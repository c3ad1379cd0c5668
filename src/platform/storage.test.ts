import { expect, it, vi } from 'vitest'
import { clearStorage } from './clearStorage'
import { getStorage, removeStorage, setStorage } from './storage'

/** Makes the phone's storage refuse new values. Returns the storage. */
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
  return phoneStorage
}

it('keeps a new value in memory if the storage is full, and deletes the old stored value', () => {
  setStorage('openPayments', { old: 1 })
  const phoneStorage = fillStorage()
  setStorage('openPayments', { new: 2 })
  setStorage('wap_member_id', 7)
  expect(getStorage('openPayments')).toEqual({ new: 2 })
  expect(getStorage('wap_member_id')).toBe(7)
  expect(phoneStorage).toHaveLength(0)

  removeStorage('wap_member_id')
  expect(getStorage('wap_member_id')).toBe('')

  // Deleting all data also deletes the values in memory.
  vi.stubGlobal('localStorage', phoneStorage)
  setStorage('wap_member_id', 8)
  clearStorage({ except: ['wap_member_id'] })
  expect(getStorage('openPayments')).toBe('')
  expect(getStorage('wap_member_id')).toBe(8)
  expect(phoneStorage).toHaveLength(1)
})

it('restores a value of a browser tab after a reload, even if the shared storage is full', async () => {
  const phoneStorage = fillStorage()
  setStorage('movieInfo', 'chosen')
  vi.resetModules()
  const reloadedStorage = await import('./storage')
  expect(reloadedStorage.getStorage('movieInfo')).toBe('chosen')
  vi.stubGlobal('localStorage', phoneStorage)
})

type StorageModule = typeof import('./storage')
const endTab = () => sessionStorage.clear()
it.each<{ tab: string; change(storage: StorageModule): unknown; values: string[] }>([
  { tab: 'is reloaded', change: () => {}, values: ['own', 'own'] },
  {
    tab: 'is restored after the phone has ended it',
    change: endTab,
    values: ['other', 'other'],
  },
  {
    tab: 'is new',
    change() {
      endTab()
      history.replaceState(null, '')
    },
    values: ['', ''],
  },
  {
    tab: 'has deleted the values',
    change: ({ removeStorage }) => removeStorage('movieInfo', 'live_data'),
    values: ['', ''],
  },
  {
    tab: 'has deleted all stored data',
    async change() {
      localStorage.clear()
      const storageOfTab = await import('./clearStorage')
      storageOfTab.clearStorage()
    },
    values: ['', ''],
  },
  {
    tab: 'finds another member signed in by the other tab, to whom `live_data` does not belong',
    change() {
      localStorage['app:wapToken'] = '"next"'
    },
    values: ['own', ''],
  },
  // Must be the last case, because the platform stays mocked.
  {
    tab: 'is the phone app, which has no tabs',
    change() {
      endTab()
      vi.doMock('./system', () => ({ isPhone: true }))
    },
    values: ['other', 'other'],
  },
])(
  'reads the values of the current tab, those of another tab or none, depending on the tab: it $tab',
  async ({ change, values }) => {
    const loadTab = (): Promise<StorageModule> => {
      vi.resetModules()
      return import('./storage')
    }
    const keys = ['movieInfo', 'live_data'] as const
    history.replaceState({}, '')
    const storage = await loadTab()
    storage.setStorage('wapToken', 'own')
    for (const key of keys) storage.setStorage(key as 'movieInfo', 'own')
    await change(storage)

    // Another tab stores its values at the same time.
    for (const key of keys) localStorage[`app:${key}`] = '"other"'
    const { getStorage } = await loadTab()
    expect(keys.map(key => getStorage(key))).toEqual(values)
  },
)
