import { usePage } from '@/platform/page'
import { pageStack, type Page } from '@/platform/pages'

export interface SpeechChoice {
  id: number
  /** What it says. */
  name: string
  url: string
}
interface Chooser {
  otherFun(choice: SpeechChoice): void
}
const choosers = new WeakMap<Page, Chooser>()

/** The screen for speeches hands its choice to the page below it, if that page has asked for one here. */
export const useSpeechChoice = (otherFun: Chooser['otherFun']) =>
  void choosers.set(usePage(), { otherFun })
export const giveSpeech = (choice: SpeechChoice) =>
  choosers.get(pageStack.value.at(-2)!)?.otherFun(choice)
