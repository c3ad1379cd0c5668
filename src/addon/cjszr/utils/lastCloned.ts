import { getStorage, setStorage } from '@/platform/storage'
import { hasNoResponse } from '@/request/client'

/**
 * For avatars and for voices: the model that the member last used for cloning, and the time. The
 * assets page initially shows the tab of this model.
 */
export type LastCloned = Partial<Record<'avatar' | 'voice', { model: string; time: number }>>
export const lastCloned = () => getStorage('clonedModels') || {}

/**
 * Stores the model of a clone request as the last one used, without waiting for the response. If
 * the server rejects the request, restores the previous value.
 */
export function rememberClone<Reply>(
  kind: keyof LastCloned,
  model: string,
  request: Promise<Reply>,
): Promise<Reply> {
  const previous = lastCloned()
  setStorage('clonedModels', { ...previous, [kind]: { model, time: Date.now() } })
  return request.catch(failure => {
    if (!hasNoResponse(failure)) setStorage('clonedModels', previous)
    throw failure
  })
}
