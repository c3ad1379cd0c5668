import { optionsOf } from '@/components/seller/intake'

/** Micro merchant, without a business licence or a company bank account. */
export const microMerchant = '03'
export const merchantTypeOptions = optionsOf({
  个体商户: '01',
  企业商户: '02',
  小微商户: microMerchant,
})
