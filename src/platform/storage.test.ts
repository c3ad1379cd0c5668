import { expect, it, vi } from 'vitest'
import { clearStorage, getStorage, removeStorage, setStorage } from './storage'

it('keeps what a full phone has no room for until the app closes, in place of the former value', () => {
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
        return name === 'setItem' ? refuse : typeof member === 'function' ? member.bind(room) : member
      },
    }),
  )
  setStorage('openPayments', { price: 99 })
  setStorage('wap_member_id', 7)
  expect([getStorage('openPayments'), getStorage('wap_member_id'), room.length]).toEqual([{ price: 99 }, 7, 0])
  removeStorage('wap_member_id')
  expect(getStorage('wap_member_id')).toBe('')

  vi.stubGlobal('localStorage', room)
  setStorage('wap_member_id', 8)
  clearStorage({ except: ['wap_member_id'] })
  expect([getStorage('openPayments'), getStorage('wap_member_id'), room.length]).toEqual(['', 8, 1])
})
