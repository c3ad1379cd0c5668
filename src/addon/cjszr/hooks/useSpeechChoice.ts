import { usePage } from '@/platform/page'
import { pageStack, type Page } from '@/platform/pages'

export interface SpeechChoice {
  id: number
  /** Text of the speech. */
  name: string
  url: string
}
/** Page that receives the selected speech. */
interface Recipient {
  otherFun(choice: SpeechChoice): void
}
const recipients = new WeakMap<Page, Recipient>()

/**
 * Registers a callback for the current page. The callback receives the speech that the member
 * selects on the next page.
 */
export function useSpeechChoice(otherFun: Recipient['otherFun']) {
  recipients.set(usePage(), { otherFun })
}
/** Passes the selected speech to the previous page, from which the current one was opened. */
export function passSpeechToPreviousPage(choice: SpeechChoice) {
  const previousPage = pageStack.value.at(-2)!
  recipients.get(previousPage)?.otherFun(choice)
}
