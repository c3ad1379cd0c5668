import { expect, it } from 'vitest'
import { leavePage, onScreen } from '../../tests/hook'
import { useStillHere } from './useStillHere'

it('answers after the delay, for the page that asked', async () => {
  const { isStillHere } = onScreen(() => ({ isStillHere: useStillHere() }))
  expect(await isStillHere(5)).toBe(true)
  const later = isStillHere(5)
  leavePage()
  expect([await later, await isStillHere()]).toEqual([false, false])
})
