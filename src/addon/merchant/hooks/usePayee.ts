import { ref } from 'vue'
import { useLoad } from '@/hooks/useLoad'
import { getLocalLifeMerchantInfo } from '../api/nearby'

/** Whom the member pays: the server's name for them, whatever a link says. */
export function usePayee(id: string) {
  /** Why nobody can be paid here. */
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
