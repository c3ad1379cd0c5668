import { usePage } from '@/platform/page'
import { pageStack, type Page } from '@/platform/pages'

export interface SpeechChoice {
  id: number
  /** Text of the speech. */
  name: string
  url: string
}
/** Page that receives the chosen speech. */
interface Recipient {
  otherFun(choice: SpeechChoice): void
}
const recipients = new WeakMap<Page, Recipient>()

/**
 * Lets the current page receive the speech that the member chooses on the speech page opened above
 * it.
 */
export function useSpeechChoice(otherFun: Recipient['otherFun']) {
  recipients.set(usePage(), { otherFun })
}
/** Hands the chosen speech to the page below the current one. */
export function passSpeechToPageBelow(choice: SpeechChoice) {
  const pageBelow = pageStack.value.at(-2)!
  recipients.get(pageBelow)?.otherFun(choice)
}
