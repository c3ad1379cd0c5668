import { ref } from 'vue'
import { useLoad } from '@/hooks/useLoad'
import { getLocalLifeMerchantInfo } from '../api/nearby'

/** Code of the reply if the merchant does not accept payments. */
const paymentsNotAccepted = 20001

/**
 * Loads the merchant who is paid. The name comes from the server, because a link could contain a
 * false one.
 */
export function usePayee(id: string) {
  /** Reason why this merchant cannot be paid. */
  const refusal = ref('商家不存在')
  const payee = useLoad(async () => {
    if (!id) return { data: undefined }
    return getLocalLifeMerchantInfo(id).catch(failure => {
      if (Number(failure.code) !== paymentsNotAccepted) throw failure
      refusal.value = failure.msg
      return { data: undefined }
    })
  })
  return { payee, refusal }
}
