import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createManualRequest, runOnPage } from '../../tests/hook'
import { useJob } from './useJob'

interface Job {
  status: number
}
const running: Job = { status: 0 }
const done: Job = { status: 1 }

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout'] }))
afterEach(() => void vi.useRealTimers())
const waitForPollInterval = () => vi.advanceTimersByTimeAsync(2000)

function openJobPage(onRefused?: () => void) {
  const { calls, request } = createManualRequest<{ data: Job }>()
  const onEnd = vi.fn()
  const page = runOnPage(() =>
    useJob(request, { isRunning: job => job.status === running.status, onEnd, onRefused }),
  )
  // `resolve` and `reject` only finish after a timer of 0 ms, so advance the mocked timers.
  const answerRequest = (index: number, data: Job) =>
    Promise.all([calls[index].resolve({ data }), vi.advanceTimersByTimeAsync(0)])
  const failRequest = (index: number, failure: object) =>
    Promise.all([calls[index].reject(failure), vi.advanceTimersByTimeAsync(0)])
  return { ...page, requests: calls, answerRequest, failRequest, onEnd }
}

it('polls at once and 2 s after each response, until the job has ended', async () => {
  const { follow, job, requests, answerRequest, onEnd } = openJobPage()
  const jobId = 7
  follow(jobId)
  expect(requests.map(request => request.parameters)).toEqual([[jobId]])

  // The interval begins with the response, not with the request.
  await waitForPollInterval()
  expect(requests).toHaveLength(1)
  await answerRequest(0, running)
  await vi.advanceTimersByTimeAsync(1999)
  expect(requests).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(requests).toHaveLength(2)

  await answerRequest(1, done)
  await waitForPollInterval()
  expect(requests).toHaveLength(2)
  expect(job.value).toEqual(done)
  expect(onEnd).toHaveBeenCalledExactlyOnceWith(done)
})

it('ignores the response for a job that another job has replaced', async () => {
  const { follow, job, answerRequest, onEnd } = openJobPage()
  const [replacedJob, newJob] = [1, 2]
  follow(replacedJob)
  follow(newJob)
  await answerRequest(0, done)
  expect(job.value).toBeUndefined()
  expect(onEnd).not.toHaveBeenCalled()
  await answerRequest(1, running)
  expect(job.value).toEqual(running)
})

it('clears the job and stops polling after `forget`', async () => {
  const { follow, forget, job, requests, answerRequest, onEnd } = openJobPage()
  follow(1)
  await answerRequest(0, running)
  forget()
  await waitForPollInterval()
  expect(job.value).toBeUndefined()
  expect(requests).toHaveLength(1)
  expect(onEnd).not.toHaveBeenCalled()
})

it.each([
  { lastResponse: 'running', job: running },
  { lastResponse: 'done', job: done },
])(
  'stops polling when its page closes, whatever the last response: $lastResponse',
  async ({ job }) => {
    const { follow, requests, answerRequest, onEnd, close } = openJobPage()
    follow(1)
    close()
    await answerRequest(0, job)
    await waitForPollInterval()
    expect(requests).toHaveLength(1)
    expect(onEnd).not.toHaveBeenCalled()
  },
)

const refusal = { code: 0 }
const noResponse = { errMsg: 'request:fail' }
it.each([
  { name: 'a refusal without `onRefused`', failure: refusal, handlesRefusal: false, polls: true },
  { name: 'a refusal with `onRefused`', failure: refusal, handlesRefusal: true, polls: false },
  { name: 'no response', failure: noResponse, handlesRefusal: true, polls: true },
])(
  'polls again after a failure, unless `onRefused` handles a refusal: $name',
  async ({ failure, handlesRefusal, polls }) => {
    const onRefused = vi.fn()
    const { follow, requests, failRequest } = openJobPage(handlesRefusal ? onRefused : undefined)
    follow(1)
    await failRequest(0, failure)
    await waitForPollInterval()
    expect(requests).toHaveLength(polls ? 2 : 1)
    expect(onRefused).toHaveBeenCalledTimes(polls ? 0 : 1)
  },
)

it('does not poll again after a failure if its page has closed', async () => {
  const { follow, requests, failRequest, close } = openJobPage()
  follow(1)
  close()
  await failRequest(0, noResponse)
  await waitForPollInterval()
  expect(requests).toHaveLength(1)
})
