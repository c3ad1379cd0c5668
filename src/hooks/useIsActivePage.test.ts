import { expect, it } from 'vitest'
import { leavePage, runOnPage } from '../../tests/hook'
import { useIsActivePage } from './useIsActivePage'

it('returns whether the page is still active, after an optional delay', async () => {
  const { isActivePage } = runOnPage(() => ({ isActivePage: useIsActivePage() }))
  const delay = 5
  expect(await isActivePage(delay)).toBe(true)
  const isActiveAfterDelay = isActivePage(delay)
  leavePage()
  expect(await isActiveAfterDelay).toBe(false)
  expect(await isActivePage()).toBe(false)
})
