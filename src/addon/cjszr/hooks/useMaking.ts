import { useSubmit } from '@/hooks/useSubmit'
import { hideLoading, showLoading } from '@/platform/messages'

interface Making<Reply> {
  /** Tells what is missing, if anything is. */
  isReady(): unknown
  /** Covers the page meanwhile. */
  waiting: string
  send(): Promise<Reply>
  /** The button stays busy until it is done: where the page is to be left, the leaving belongs to it. */
  onMade(reply: Reply): unknown
}

/** What the server makes for points: however often the member taps, it is ordered and paid once. */
export const useMaking = <Reply>({ isReady, waiting, send, onMade }: Making<Reply>) =>
  useSubmit(async () => {
    if (!(await isReady())) return
    showLoading(waiting)
    await onMade(await send().finally(hideLoading))
  })
