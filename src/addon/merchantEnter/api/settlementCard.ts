import type { SettlementCardInfo } from '@/api/seller'
import { merchantClient } from '@/request/partner'

export type SettlementCardForm = Omit<SettlementCardInfo, 'id' | 'bank_account_yan'>

export const bindBankCard = (card: SettlementCardForm) =>
  merchantClient.post('/saas_merchant/bindBankCard', card, { showSuccessMessage: true })
export const unBindCard = (id: number) =>
  merchantClient.post('/saas_merchant/unBindCard', { id }, { showSuccessMessage: true })
