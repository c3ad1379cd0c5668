import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createManualRequest, runOnPage } from '../../tests/hook'
import { useJob } from './useJob'

interface Job {
  status: number
}
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }))
afterEach(() => void vi.useRealTimers())
const later = () => vi.advanceTimersByTimeAsync(2000)

function start(onRefused?: () => void) {
  const { calls, request } = createManualRequest<{ data: Job }>()
  const onEnd = vi.fn()
  const screen = runOnPage(() =>
    useJob(request, { isRunning: ({ status }) => !status, onEnd, onRefused }),
  )
  const answer = (at: number, status: number) =>
    Promise.all([calls[at].resolve({ data: { status } }), vi.advanceTimersByTimeAsync(0)])
  return { ...screen, calls, answer, onEnd }
}

it('polls at once and 2 s after each response, until the job has ended', async () => {
  const { follow, job, calls, answer, onEnd } = start()
  follow(7)
  await later()
  expect(calls.map(call => call.parameters)).toEqual([[7]])
  await answer(0, 0)
  expect(calls).toHaveLength(1)
  await later()
  await answer(1, 1)
  await later()
  expect(calls).toHaveLength(2)
  expect(job.value).toEqual({ status: 1 })
  expect(onEnd.mock.calls).toEqual([[{ status: 1 }]])
})

it('ignores the responses for a job that was replaced by another one', async () => {
  const { follow, forget, job, calls, answer, onEnd } = start()
  follow(1)
  follow(2)
  await answer(0, 1)
  expect(job.value).toBeUndefined()
  await answer(1, 0)
  expect(job.value).toEqual({ status: 0 })
  forget()
  await later()
  expect([job.value, calls.length, onEnd.mock.calls.length]).toEqual([undefined, 2, 0])
})

it.each([0, 1])(
  'stops polling when its page closes, even if the last request returns status %i',
  async status => {
    const { follow, calls, answer, onEnd, close } = start()
    follow(1)
    close()
    await answer(0, status)
    await later()
    expect([calls.length, onEnd.mock.calls.length]).toEqual([1, 0])
  },
)

it.each([
  [{ code: 0 }, undefined, 2],
  [{ code: 0 }, () => {}, 1],
  [{ errMsg: 'request:fail' }, () => {}, 2],
])(
  'polls again after a failure, unless `onRefused` handles a refusal: %j',
  async (failure, onRefused, queries) => {
    const { follow, calls, close } = start(onRefused)
    follow(1)
    await Promise.all([calls[0].reject(failure), later()])
    await later()
    expect(calls).toHaveLength(queries)
    close()
    await later()
    expect(calls).toHaveLength(queries)
  },
)
