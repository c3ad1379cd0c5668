import type { Rule } from '@/utils/rules'

/** Validates a discount: the percentage of the price that the customer pays, from 50 to 95. */
export function discountRules(discount: string): Rule[] {
  const share = parseInt(discount, 10)
  return [
    [!(share > 95), '最低95折'],
    [!(share < 50), '最高50%'],
    [/^\s*\d+(\.\d+)?\s*$/.test(discount), '请输入完整信息'],
  ]
}
