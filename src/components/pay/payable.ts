import type { PayInfo } from '@/api/payment'
import { translate } from '@/locale'
import { showToast } from '@/platform/messages'
import type { ApiReply } from '@/request/client'

/** A trade that the server tells nothing of was closed elsewhere: its page is out of date, as after any refusal. */
export async function payableTrade(request: Promise<ApiReply<PayInfo | null>>): Promise<PayInfo> {
  const reply = await request
  if (reply.data) return reply.data
  showToast(translate('pay.notObtainedInfo'))
  throw reply
}
