import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import { onShow } from '@/platform/page'
import { holdTaps } from '@/platform/taps'

/**
 * For a screen that sends the member elsewhere to pay: it alone acts on the return, and once. The phone may end the app
 * meanwhile: `awaitOutcome` readdresses the page to what shows the payment's outcome, and answers what takes that back.
 */
export function useOutsidePayment(onReturn: () => unknown, awaitOutcome: () => () => void) {
  let isAway = false
  let takeBack: (() => void) | undefined
  /** Called before anything outside opens. */
  const expect = () => (takeBack ??= awaitOutcome())
  function forget() {
    isAway = false
    takeBack = void takeBack?.()
  }
  /** Nothing came of it. Of a payment that is still open elsewhere that proves nothing. */
  function fail(message?: string) {
    if (!isAway) forget()
    if (message) showToast(message)
  }
  onShow(() => {
    if (!isAway) return
    isAway = false
    onReturn()
  })
  return {
    expect,
    /** `open` answers whether the place to pay at could be opened (undefined where the member declined); `failure` is said if not. */
    async leave(open: () => Promise<boolean | undefined>, failure = translate('pay.payFail')) {
      expect()
      const isOpened = await open()
      // The button is free again, and the other window not there yet.
      holdTaps()
      if (isOpened) isAway = true
      else fail(isOpened === false ? failure : undefined)
    },
    fail,
    forget,
  }
}
