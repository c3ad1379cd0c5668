import { sendOnce, useSubmit, type Outcome } from '@/hooks/useSubmit'

interface Making<Reply> extends Outcome {
  /** Whether the form is complete; otherwise shows what is missing. */
  isReady(): unknown
  send(): Promise<Reply>
  /**
   * Runs after the request has succeeded. The button stays busy until this has ended, so it should
   * include leaving the page.
   */
  onMade(reply: Reply): unknown
}

/**
 * Submits a job that costs points. However often the member taps, only one job is created and
 * charged.
 */
export const useMaking = <Reply>({ isReady, send, onMade, ...outcome }: Making<Reply>) =>
  useSubmit(async () => {
    if (await isReady()) await onMade(await sendOnce(send, outcome))
  })
