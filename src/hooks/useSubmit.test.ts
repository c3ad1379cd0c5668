import { beforeEach, expect, it, vi } from 'vitest'
import { createManualRequest, leavePage, runOnPage, flushPromises } from '../../tests/hook'
import { messageState } from '@/platform/messages'
import { onOutdated, onShow } from '@/platform/page'
import { connectSession, session } from '@/request/client'
import { setLoginBack } from '@/utils/navigation'
import { sendOnce, useSubmit } from './useSubmit'

vi.mock('@/utils/navigation', () => ({ setLoginBack: vi.fn() }))
let token = ''
connectSession({ ...session, token: () => token })
beforeEach(() => vi.mocked(setLoginBack).mockClear())

it.each([
  ['success', 'resolve', { code: 1 }, 0, 0],
  ['refusal, which brings the page up to date', 'reject', { code: 0 }, 0, 1],
  ['no answer, which does so too', 'reject', { errMsg: 'request:fail' }, 0, 1],
  ['what the member declined to send', 'reject', { declined: '订单' }, 0, 0],
  ['ended session, which leads to the sign-in', 'reject', { code: '401' }, 1, 0],
] as const)(
  'ignores further calls until the run has ended: %s',
  async (_, end, reply, signIns, updates) => {
    const { calls, request } = createManualRequest()
    const [update, onNoResponse] = [vi.fn(), vi.fn()]
    const { submit, busy } = runOnPage(
      () => (onOutdated(update), useSubmit(request, { onNoResponse })),
    )
    const first = submit('a')
    submit('b')
    expect([calls.map(call => call.parameters), busy.value]).toEqual([[['a']], true])
    await calls[0][end](reply)
    await first
    expect([
      busy.value,
      vi.mocked(setLoginBack).mock.calls.length,
      update.mock.calls.length,
    ]).toEqual([false, signIns, updates])
    expect(onNoResponse).toHaveBeenCalledTimes('errMsg' in reply ? 1 : 0)
    submit('c')
    expect(calls).toHaveLength(2)
  },
)

it.each([
  ['signs in on its page', () => (token = 'new'), 1],
  ['signs out there', () => (token = ''), 0],
  ['signs in and opens another page', () => ((token = 'new'), leavePage()), 0],
])(
  'emits "show" only if the member signs in and stays on the page: a member who %s',
  async (_, run, returns) => {
    token = 'old'
    const show = vi.fn()
    const { submit } = runOnPage(() => (onShow(show), useSubmit(run)))
    show.mockClear()
    await submit()
    expect(show).toHaveBeenCalledTimes(returns)
  },
)

it('keeps the tapped button pressed until the end, even if a nested run ends earlier', async () => {
  const { calls, request } = createManualRequest()
  const inner = useSubmit(() => Promise.resolve())
  const { submit } = useSubmit(async () => (await inner.submit(), await request()))
  const button = document.body.appendChild(document.createElement('button'))
  button.innerHTML = '<b>查看物流</b>'
  button.onclick = () => void submit()
  button.querySelector('b')!.click()
  await flushPromises()
  expect(button.ariaBusy).toBe('true')
  await calls[0].resolve({ code: 1 })
  expect(button.ariaBusy).toBe(null)
  // Without a tap, `submit` does not show any button as pressed.
  submit()
  await flushPromises()
  expect(button.ariaBusy).toBe(null)
})

it('does not swallow a bug', async () => {
  const { submit, busy } = useSubmit(() => JSON.parse('{'))
  await expect(submit()).rejects.toThrow(SyntaxError)
  expect(busy.value).toBe(false)
})

it.each([
  [
    'tells the member that the request succeeded, and refreshes the page',
    () => {},
    '提现申请已提交成功，请勿重复提交。请查看余额。',
    1,
  ],
  ['shows nothing if the member has left the page', leavePage, undefined, 0],
])('a bug after a successful request %s', async (_, next, told, updates) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const update = vi.fn()
  const { submit } = runOnPage(() => {
    onOutdated(update)
    return useSubmit(async () => {
      const { data } = await sendOnce<{ data: any }>(async () => ({ data: null }), {
        label: '提现申请',
        checkAt: '请查看余额。',
      })
      next()
      return data.id
    })
  })
  const run = submit()
  await flushPromises()
  expect(messageState.modal?.content).toBe(told)
  messageState.modal?.answer('confirm')
  await run
  expect(update).toHaveBeenCalledTimes(updates)
  expect(log).toHaveBeenCalled()
})
