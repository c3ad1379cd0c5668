import { sendOnce, useSubmit, type Outcome } from '@/hooks/useSubmit'

interface Making<Reply> extends Outcome {
  /** Tells what is missing, if anything is. */
  isReady(): unknown
  send(): Promise<Reply>
  /** The button stays busy until it is done: where the page is to be left, the leaving belongs to it. */
  onMade(reply: Reply): unknown
}

/** What the server makes for points: however often the member taps, it is ordered and paid once. */
export const useMaking = <Reply>({ isReady, send, onMade, ...outcome }: Making<Reply>) =>
  useSubmit(async () => {
    if (await isReady()) await onMade(await sendOnce(send, outcome))
  })
