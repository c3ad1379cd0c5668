// Apart from `useLoad`, so that the home tab starts with a paged list alone.
import { needsMember } from '@/request/client'

/** What a screen or a part of it shows of something that is loaded; `load-state` draws the first four. */
export type Phase = 'loading' | 'signedOut' | 'failed' | 'empty' | 'content'

export interface Loaded {
  phase: Phase
  /** Why the server refused, in its own words. */
  problem?: string
  /** What the load was rejected with. */
  failure?: unknown
  /** Asks again. */
  retry(): unknown
}

const isMissing = (data: unknown) =>
  data === undefined || data === null || data === '' || (Array.isArray(data) && !data.length)

/** What stood on the screen stays there while it is loaded again, and when that fails. */
export function phaseOf(content: unknown, isLoading: boolean, failure: unknown): Phase {
  if (!isMissing(content)) return 'content'
  if (isLoading) return 'loading'
  if (!failure) return 'empty'
  return needsMember(failure) ? 'signedOut' : 'failed'
}

export const problemOf = (failure: unknown) => (failure as { msg?: string } | undefined)?.msg ?? ''

/** A bug is told in the log; a refused request has been told to the member. */
export const logBug = (failure: unknown) =>
  void (failure instanceof Error && console.error(failure))
