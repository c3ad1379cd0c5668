import { optionsOf } from '@/components/seller/intake'

/** It has no licence, and no company's account. */
export const microMerchant = '03'
export const merchantTypeOptions = optionsOf({
  个体商户: '01',
  企业商户: '02',
  小微商户: microMerchant,
})
