import { getConsultationUrl, type CpsPayOrder } from '@/api/cps'
import type { PagePath } from '@/config/pages'
import { openInSameTab } from '@/platform/outside'
import { navigateBack } from '@/platform/pages'
import { setStorage } from '@/platform/storage'
import type { CheckstandMold } from '@/utils/checkstand'
import { openPage } from '@/utils/navigation'
import { openPaymentCode } from '@/utils/paymentCode'

/** Page that shows a paid order, by service. */
const orderPages: Partial<Record<CheckstandMold, PagePath>> = {
  locallife: '/addon/merchant/pages/result/result',
  ticket: '/addon/scenic_area/pages/myOrder/index',
  expressage: '/addon/express_delivery/pages/my_order/index',
  dryCleaningShop: '/addon/cps/pages/order/index',
  freshFlower: '/addon/cps/pages/order/index',
  phoneCredit: '/addon/phone_credit/pages/order/index',
  performance: '/addon/performance/pages/order/index',
  cheer: '/addon/cheer/pages/orderList/index',
  cake: '/addon/cake/pages/order/index',
  housewifery: '/addon/housewifery/pages/orderList/index',
  movie: '/addon/movie/pages/order/index',
  teethClean: '/addon/teethClean/pages/order/index',
  live: '/addon/cps/pages/living_payment/order/index',
}
/** Query parameter `channel` of the order page that two services share, by service. */
const channels: Record<string, string> = {
  dryCleaningShop: 'dry-cleaned',
  freshFlower: 'fresh-flower',
}

/** Delay before the consultation opens, in milliseconds. */
const consultationDelay = 2000
/**
 * Opens the partner's consultation page after a delay, unless the member leaves the checkstand
 * during the delay.
 */
async function openConsultation(isActivePage: (delay: number) => Promise<boolean>) {
  const hasStayed = await isActivePage(consultationDelay)
  if (!hasStayed) return
  const { data } = await getConsultationUrl()
  if (Number(data.code) === 1) await openInSameTab(data.data)
}

/** Opens the page that follows a payment at the checkstand. */
export async function payResultRoute(
  mold: string,
  { orderNo, resultPageUrl }: CpsPayOrder,
  isActivePage: (delay: number) => Promise<boolean>,
) {
  if (mold === 'sinopec') return openPaymentCode(orderNo)
  if (mold === 'cps_chunyu') return openConsultation(isActivePage)
  if (mold === 'finance') {
    setStorage('financeTypePage', '0')
    return navigateBack()
  }
  if (Object.hasOwn(orderPages, mold))
    return openPage({
      url: orderPages[mold as CheckstandMold]!,
      param: { channel: channels[mold] },
    })
  return openPage({ url: '/addon/cps/pages/cps/index', param: { url: resultPageUrl } })
}
