import { showToast } from '@/platform/messages'

/** The result of a check, and the message to show if it has failed. */
export type Rule = [passes: unknown, message: string]

/** Shows the message of the first failed check. Returns whether all have passed. */
export function check(...rules: Rule[]): boolean {
  const failedRule = rules.find(([passes]) => !passes)
  if (!failedRule) return true
  const [, message] = failedRule
  showToast(message)
  return false
}
