import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import { onShow } from '@/platform/page'
import { removeStorage } from '@/platform/storage'

/** For a screen that sends the member elsewhere to pay: it alone acts on the return, and once. */
export function useOutsidePayment(onReturn: () => unknown) {
  let isAway = false
  function forget() {
    isAway = false
    // The pay-in-browser page leaves its trade there.
    removeStorage('paymenting')
  }
  onShow(() => {
    if (!isAway) return
    forget()
    onReturn()
  })
  return {
    /** Told whether the place to pay at could be opened. */
    leave(isOpened: boolean) {
      isAway = isOpened
      if (!isOpened) showToast(translate('pay.payFail'))
    },
    forget,
  }
}
