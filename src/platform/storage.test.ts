import { expect, it, vi } from 'vitest'
import { clearStorage } from './clearStorage'
import { getStorage, removeStorage, setStorage } from './storage'

it('keeps a new value in memory if the storage is full, and deletes the old stored value', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setStorage('openPayments', { former: 1 })
  const room = localStorage
  const refuse = () => {
    throw new DOMException('', 'QuotaExceededError')
  }
  vi.stubGlobal(
    'localStorage',
    new Proxy(room, {
      get(_, name) {
        const member = Reflect.get(room, name)
        return name === 'setItem'
          ? refuse
          : typeof member === 'function'
            ? member.bind(room)
            : member
      },
    }),
  )
  setStorage('openPayments', { price: 99 })
  setStorage('wap_member_id', 7)
  expect([getStorage('openPayments'), getStorage('wap_member_id'), room.length]).toEqual([
    { price: 99 },
    7,
    0,
  ])
  removeStorage('wap_member_id')
  expect(getStorage('wap_member_id')).toBe('')
  // Values of a browser tab are also written to `sessionStorage`, which survives a reload.
  setStorage('movieInfo', 'chosen')
  vi.resetModules()
  expect((await import('./storage')).getStorage('movieInfo')).toBe('chosen')

  vi.stubGlobal('localStorage', room)
  setStorage('wap_member_id', 8)
  clearStorage({ except: ['wap_member_id'] })
  expect([getStorage('openPayments'), getStorage('wap_member_id'), room.length]).toEqual(['', 8, 1])
})

type Storage = typeof import('./storage')
const leave = () => sessionStorage.clear()
it.each<[string, (storage: Storage) => unknown, string[]]>([
  ['is reloaded', () => {}, ['own', 'own']],
  ['is restored after the phone has ended it', leave, ['other', 'other']],
  ['is new', () => (leave(), history.replaceState(null, '')), ['', '']],
  ['has deleted it', ({ removeStorage }) => removeStorage('movieInfo', 'live_data'), ['', '']],
  [
    'has deleted all stored data',
    async () => (localStorage.clear(), (await import('./clearStorage')).clearStorage()),
    ['', ''],
  ],
  [
    'finds another member signed in by the other tab',
    () => (localStorage['app:wapToken'] = '"next"'),
    ['own', ''],
  ],
  // Must be the last case, because the platform stays mocked.
  [
    'is the phone app, which has no tabs',
    () => (leave(), vi.doMock('./system', () => ({ isPhone: true }))),
    ['other', 'other'],
  ],
])(
  'reads either the values of the current tab, those of another tab or none when the tab %s',
  async (_, happen, expected) => {
    const load = (): Promise<Storage> => (vi.resetModules(), import('./storage'))
    const keys = ['movieInfo', 'live_data'] as const
    history.replaceState({}, '')
    const storage = await load()
    storage.setStorage('wapToken', 'own')
    for (const key of keys) storage.setStorage(key as 'movieInfo', 'own')
    await happen(storage)
    for (const key of keys) localStorage[`app:${key}`] = '"other"'
    const { getStorage } = await load()
    expect(keys.map(key => getStorage(key))).toEqual(expected)
  },
)
