import { merchantClient } from '@/request/partner'

/** Has the server send the signing SMS. */
export const contractSign = (id: number) =>
  merchantClient.post('/saas_local_life/merchant/contractSign', { id }, { showErrorMessage: false })
