import { getSupplyMerchantInfo } from '@/api/seller'
import type { PagePath } from '@/config/pages'
import { isRefusal } from '@/request/client'
import { openPage } from '@/utils/navigation'

export const licenceTypeText = (type: unknown) => (Number(type) === 1 ? '企业工商户' : '个体工商户')

/**
 * Loads the supplier's business data. The data may be incomplete, because the server reports
 * missing fields when the form is sent.
 */
export async function loadBusiness() {
  const { data } = await getSupplyMerchantInfo()
  return { data: { ...data } }
}

/**
 * Creates a `catch` handler for wallet requests. After a refusal, it opens the page that shows the
 * reason.
 */
export const showRefusalOn = (url: PagePath) => async (failure: unknown) => {
  if (isRefusal(failure)) await openPage({ url, param: { audit_remark: failure.msg ?? '' } })
  throw failure
}
