import { ref } from 'vue'
import { useLoad } from '@/hooks/useLoad'
import { getLocalLifeMerchantInfo } from '../api/nearby'

/** The reply's `code` if the merchant does not accept payments. */
const paymentsNotAccepted = 20001

/**
 * Loads the merchant who is paid from the server, because the name in a link could be false.
 * `refusal` is the message to show if there is no such merchant, or if they cannot be paid.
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
