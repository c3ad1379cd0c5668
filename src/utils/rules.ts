import { showToast } from '@/platform/messages'

/** Each check with what to tell when it fails. */
export type Rule = [passes: unknown, message: string]

/** Runs the checks in order; the first that fails is shown and stops. */
export function check(...rules: Rule[]): boolean {
  const failed = rules.find(([passes]) => !passes)
  if (failed) showToast(failed[1])
  return !failed
}
