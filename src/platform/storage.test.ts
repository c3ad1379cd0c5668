import { expect, it, vi } from 'vitest'
import { clearStorage, getStorage, removeStorage, setStorage } from './storage'

it('keeps what a full phone has no room for until the app closes, in place of the former value', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setStorage('movieInfo', 'former')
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
  setStorage('movieInfo', { price: 99 })
  setStorage('goods_id', 7)
  expect([getStorage('movieInfo'), getStorage('goods_id'), room.length]).toEqual([{ price: 99 }, 7, 0])
  removeStorage('goods_id')
  expect(getStorage('goods_id')).toBe('')

  vi.stubGlobal('localStorage', room)
  setStorage('goods_id', 8)
  clearStorage({ except: ['goods_id'] })
  expect([getStorage('movieInfo'), getStorage('goods_id'), room.length]).toEqual(['', 8, 1])
})
