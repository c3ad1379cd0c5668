import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { runOnPage } from '../../tests/hook'
import { useCountdown } from './useCountdown'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('shows the remaining seconds, even after the phone has slept, and calls `onEnd` once', () => {
  const onEnd = vi.fn()
  const { seconds, start } = runOnPage(() => useCountdown(onEnd))
  start(60)
  expect(seconds.value).toBe(60)
  vi.advanceTimersByTime(1000)
  expect(seconds.value).toBe(59)
  vi.setSystemTime(Date.now() + 30_000)
  vi.advanceTimersByTime(1000)
  expect([seconds.value, onEnd.mock.calls.length]).toEqual([28, 0])
  vi.advanceTimersByTime(60_000)
  expect([seconds.value, onEnd.mock.calls.length]).toEqual([0, 1])
})

it.each(['stop', 'close'] as const)('leaves no timer running after %s', end => {
  const onEnd = vi.fn()
  const countdown = runOnPage(() => useCountdown(onEnd))
  countdown.start(5)
  countdown[end]()
  vi.advanceTimersByTime(10_000)
  expect([onEnd.mock.calls.length, vi.getTimerCount()]).toEqual([0, 0])
})
