import { expect, it, vi } from 'vitest'
import { clearStorage } from './clearStorage'
import { getStorage, removeStorage, setStorage } from './storage'

it('keeps what a full phone has no room for until the app closes, in place of the former value', async () => {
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
  // The tab has room of its own, which outlasts a reload.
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
  ['is loaded anew', () => {}, ['own', 'own']],
  ['comes back after the phone has ended it', leave, ['other', 'other']],
  ['is a new one', () => (leave(), history.replaceState(null, '')), ['', '']],
  ['has used it up', ({ removeStorage }) => removeStorage('movieInfo', 'live_data'), ['', '']],
  [
    'has given the phone away',
    async () => (localStorage.clear(), (await import('./clearStorage')).clearStorage()),
    ['', ''],
  ],
  [
    "finds the other tab's member signed in",
    () => (localStorage['app:wapToken'] = '"next"'),
    ['own', ''],
  ],
  // The last one: it stays a phone.
  [
    "is a phone's app, which has no other",
    () => (leave(), vi.doMock('./system', () => ({ isPhone: true }))),
    ['other', 'other'],
  ],
])('gives a tab what its own pages have handed on, when it %s', async (_, happen, expected) => {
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
})
