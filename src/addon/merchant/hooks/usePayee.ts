import { ref } from 'vue'
import { useLoad } from '@/hooks/useLoad'
import { getLocalLifeMerchantInfo } from '../api/nearby'

/** The reply's `code` if the merchant does not accept payments. */
const paymentsNotAccepted = 20001

/**
 * Loads the merchant who receives the payment. The server provides the name, because a name in the
 * link could be false. `refusal` is the message to show if the merchant does not exist or does not
 * accept payments.
 */
export function usePayee(id: string) {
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
