import type { PayInfo } from '@/api/payment'
import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import type { ApiReply } from '@/request/client'

/**
 * Returns the payment details of a trade. A response without data means that the trade has been
 * closed since the page loaded. The function then rejects as if the server had refused the request,
 * so that `useSubmit` reloads the page's data.
 */
export async function payableTrade(request: Promise<ApiReply<PayInfo | null>>): Promise<PayInfo> {
  const reply = await request
  if (reply.data) return reply.data
  showToast(translate('pay.notObtainedInfo'))
  throw reply
}
