import { merchantClient } from '@/request/partner'
import type { blankForm } from '../utils/intakeForm'

/** Creates a merchant record, or updates the one with the given `id`. */
export const saveLocalLifeMerchant = (merchant: typeof blankForm & { id?: number }) =>
  merchantClient.post('/saas_local_life/merchant/addEdit', merchant)

/** Sends the member an SMS for signing the contract online. */
export const contractSign = (id: number) =>
  merchantClient.post('/saas_local_life/merchant/contractSign', { id }, { showErrorMessage: false })
