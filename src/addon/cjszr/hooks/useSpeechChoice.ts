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

/** Runs `otherFun` with the speech that the member selects on the speech page opened from here. */
export function useSpeechChoice(otherFun: Recipient['otherFun']) {
  recipients.set(usePage(), { otherFun })
}
/** Passes the selected speech to the page that has opened the current one. */
export function passSpeechToPageBelow(choice: SpeechChoice) {
  const pageBelow = pageStack.value.at(-2)!
  recipients.get(pageBelow)?.otherFun(choice)
}
