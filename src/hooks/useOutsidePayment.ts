import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import { onShow } from '@/platform/page'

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
    /** Told whether the place to pay at could be opened. */
    leave(isOpened: boolean) {
      isAway = isOpened
      if (!isOpened) showToast(translate('pay.payFail'))
    },
    forget,
  }
}
