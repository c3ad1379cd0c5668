import { getSupplyMerchantInfo } from '@/api/seller'
import type { PagePath } from '@/config/pages'
import { isRefusal } from '@/request/client'
import { openPage } from '@/utils/navigation'

export const licenceTypeText = (type: unknown) => (Number(type) === 1 ? '企业工商户' : '个体工商户')

/**
 * Loads the supplier's business data. If the server has none, returns an empty record, so that the
 * page shows its form anyway.
 */
export async function loadBusiness() {
  const { data } = await getSupplyMerchantInfo()
  return { data: { ...data } }
}

/** Returns a `catch` handler that opens the page `url` with the reason if a request was refused. */
export const showRefusalOn = (url: PagePath) => async (failure: unknown) => {
  if (isRefusal(failure)) await openPage({ url, param: { audit_remark: failure.msg ?? '' } })
  throw failure
}
