import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import { onShow } from '@/platform/page'
import { holdTaps } from '@/platform/taps'

/** For a screen that sends the member elsewhere to pay: it alone acts on the return, and once. */
export function useOutsidePayment(onReturn: () => unknown) {
  let isAway = false
  const forget = () => (isAway = false)
  onShow(() => {
    if (!isAway) return
    forget()
    onReturn()
  })
  return {
    /** Told whether the place to pay at could be opened (undefined where the member declined), and what to say if not. */
    leave(isOpened: boolean | undefined, failure = translate('pay.payFail')) {
      isAway = !!isOpened
      // The button is free again, and the other window not there yet.
      holdTaps()
      if (isOpened === false) showToast(failure)
    },
    forget,
  }
}
