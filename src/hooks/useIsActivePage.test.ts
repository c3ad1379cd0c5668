import { expect, it } from 'vitest'
import { leavePage, runOnPage } from '../../tests/hook'
import { useIsActivePage } from './useIsActivePage'

it('returns after the delay whether the page is still active', async () => {
  const { isStillHere } = runOnPage(() => ({ isStillHere: useIsActivePage() }))
  expect(await isStillHere(5)).toBe(true)
  const later = isStillHere(5)
  leavePage()
  expect([await later, await isStillHere()]).toEqual([false, false])
})
