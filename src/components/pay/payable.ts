import type { PayInfo } from '@/api/payment'
import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import type { ApiReply } from '@/request/client'

/**
 * Returns the payment details of a trade. If the response has no data, the trade was closed
 * elsewhere. The function then rejects as if the server had refused the request, so that the page
 * reloads its outdated data.
 */
export async function payableTrade(request: Promise<ApiReply<PayInfo | null>>): Promise<PayInfo> {
  const reply = await request
  if (reply.data) return reply.data
  showToast(translate('pay.notObtainedInfo'))
  throw reply
}
