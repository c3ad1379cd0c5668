import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { runOnPage } from '../../tests/hook'
import { useCountdown } from './useCountdown'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const waitSeconds = (seconds: number) => vi.advanceTimersByTime(seconds * 1000)
/** The clock goes on while the phone sleeps, but no timer fires. */
const sleepSeconds = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000)

it('shows the remaining seconds, even after the phone has slept, and calls `onEnd` once', () => {
  const onEnd = vi.fn()
  const { seconds, start } = runOnPage(() => useCountdown(onEnd))
  start(60)
  expect(seconds.value).toBe(60)
  waitSeconds(1)
  expect(seconds.value).toBe(59)

  sleepSeconds(30)
  waitSeconds(1)
  expect(seconds.value).toBe(60 - 1 - 30 - 1)
  expect(onEnd).not.toHaveBeenCalled()

  waitSeconds(60)
  expect(seconds.value).toBe(0)
  expect(onEnd).toHaveBeenCalledOnce()
})

it.each(['stop', 'close'] as const)('leaves no timer running after `%s`', end => {
  const onEnd = vi.fn()
  const countdown = runOnPage(() => useCountdown(onEnd))
  countdown.start(5)
  countdown[end]()
  expect(vi.getTimerCount()).toBe(0)
  waitSeconds(10)
  expect(onEnd).not.toHaveBeenCalled()
})
