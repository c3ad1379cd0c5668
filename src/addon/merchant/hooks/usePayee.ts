import { ref } from 'vue'
import { useLoad } from '@/hooks/useLoad'
import { getLocalLifeMerchantInfo } from '../api/nearby'

/**
 * Loads the merchant who is paid. The name comes from the server, because a link could contain a
 * false one.
 */
export function usePayee(id: string) {
  /** Reason why this merchant cannot be paid. */
  const refusal = ref('商家不存在')
  const payee = useLoad(async () => {
    if (!id) return { data: undefined }
    return getLocalLifeMerchantInfo(id).catch(reply => {
      if (Number(reply.code) !== 20001) throw reply
      refusal.value = reply.msg
      return { data: undefined }
    })
  })
  return { payee, refusal }
}
