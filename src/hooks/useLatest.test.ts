import { expect, it } from 'vitest'
import { useLatest } from './useLatest'

it('passes on only the response or the failure of the newest request', async () => {
  const latest = useLatest()
  const delay = () => new Promise(resolve => setTimeout(resolve, 5))
  const slowResponse = delay().then(() => 'old')
  const slowFailure = delay().then(() => Promise.reject('old failure'))
  const staleResults = Promise.all([latest(slowResponse), latest(slowFailure)])
  expect(await latest(Promise.resolve('new'))).toBe('new')
  expect(await staleResults).toEqual([undefined, undefined])

  await expect(latest(Promise.reject('new failure'))).rejects.toBe('new failure')
})
