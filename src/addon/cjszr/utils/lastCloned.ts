import { getStorage, setStorage } from '@/platform/storage'
import { isUnanswered } from '@/request/client'

/** The model that the member has cloned with last, and when: the assets open there. */
export type LastCloned = Partial<Record<'avatar' | 'voice', { model: string; time: number }>>
export const lastCloned = () => getStorage('clonedModels') || {}

/** Remembers the model of a clone that is being sent, unless the server refuses it. */
export function rememberClone<Reply>(
  kind: keyof LastCloned,
  model: string,
  sent: Promise<Reply>,
): Promise<Reply> {
  const before = lastCloned()
  setStorage('clonedModels', { ...before, [kind]: { model, time: Date.now() } })
  return sent.catch(failure => {
    if (!isUnanswered(failure)) setStorage('clonedModels', before)
    throw failure
  })
}
