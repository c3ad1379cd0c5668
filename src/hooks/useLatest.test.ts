import { expect, it } from 'vitest'
import { useLatest } from './useLatest'

it('passes on only the response or the failure of the newest request', async () => {
  const latest = useLatest()
  const later = <T>(value: T) => new Promise<T>(resolve => setTimeout(() => resolve(value), 5))
  const older = [latest(later('old')), latest(later('').then(() => Promise.reject('old failure')))]
  expect(await latest(Promise.resolve('new'))).toBe('new')
  expect(await Promise.all(older)).toEqual([undefined, undefined])
  await expect(latest(Promise.reject('failure'))).rejects.toBe('failure')
})
