import { merchantClient } from '@/request/partner'
import type { blankForm } from '../utils/intakeForm'

/** With an `id` it changes that record. */
export const saveLocalLifeMerchant = (merchant: typeof blankForm & { id?: number }) =>
  merchantClient.post('/saas_local_life/merchant/addEdit', merchant)

/** Has the server send the signing SMS. */
export const contractSign = (id: number) =>
  merchantClient.post('/saas_local_life/merchant/contractSign', { id }, { showErrorMessage: false })
