import { getSupplyMerchantInfo } from '@/api/seller'
import type { PagePath } from '@/config/pages'
import { isRefusal } from '@/request/client'
import { openPage } from '@/utils/navigation'

export const licenceTypeText = (type: unknown) => (Number(type) === 1 ? '企业工商户' : '个体工商户')

/** Empty for a supplier without any: the server says what is missing once the form is sent. */
export const loadBusiness = async () => ({ data: { ...(await getSupplyMerchantInfo()).data } })

/** For the `catch` of a wallet's request: a refusal opens the page that gives its reason. */
export const explainOn = (url: PagePath) => async (failure: unknown) => {
  if (isRefusal(failure)) await openPage({ url, param: { audit_remark: failure.msg ?? '' } })
  throw failure
}
