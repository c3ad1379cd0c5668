import { usePage } from '@/platform/page'
import { pageStack, type Page } from '@/platform/pages'

export interface SpeechChoice {
  id: number
  /** Text of the speech. */
  name: string
  url: string
}
interface Chooser {
  otherFun(choice: SpeechChoice): void
}
const choosers = new WeakMap<Page, Chooser>()

/**
 * Lets the current page receive the speech that the member chooses on the speech page opened above
 * it.
 */
export const useSpeechChoice = (otherFun: Chooser['otherFun']) =>
  void choosers.set(usePage(), { otherFun })
export const giveSpeech = (choice: SpeechChoice) =>
  choosers.get(pageStack.value.at(-2)!)?.otherFun(choice)
