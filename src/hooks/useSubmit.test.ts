import { beforeEach, expect, it, vi } from 'vitest'
import { answeredByHand } from '../../tests/hook'
import { setLoginBack } from '@/utils/navigation'
import { useSubmit } from './useSubmit'

vi.mock('@/utils/navigation', () => ({ setLoginBack: vi.fn() }))
beforeEach(() => vi.mocked(setLoginBack).mockClear())

it.each([
  ['success', 'answer', { code: 1 }, 0],
  ['refusal', 'refuse', { code: 0 }, 0],
  ['ended session, which leads to the sign-in', 'refuse', { code: '401' }, 1],
] as const)('runs once until it has ended, and then again: %s', async (_, end, reply, signIns) => {
  const { asked, ask } = answeredByHand()
  const { submit, busy } = useSubmit(ask)
  const first = submit('a')
  submit('b')
  expect([asked.map(run => run.with), busy.value]).toEqual([[['a']], true])
  await asked[0][end](reply)
  await first
  expect([busy.value, vi.mocked(setLoginBack).mock.calls.length]).toEqual([false, signIns])
  submit('c')
  expect(asked).toHaveLength(2)
})

it('does not swallow a bug', async () => {
  const { submit, busy } = useSubmit(() => JSON.parse('{'))
  await expect(submit()).rejects.toThrow(SyntaxError)
  expect(busy.value).toBe(false)
})
