import type { Rule } from '@/utils/rules'

/** Validates a discount: the percentage of the price that the customer pays, from 50 to 95. */
export function discountRules(discount: string): Rule[] {
  const percentage = parseInt(discount, 10)
  const isNumber = /^\s*\d+(\.\d+)?\s*$/.test(discount)
  // Text without a number passes the first two rules, and gets the message of the last one.
  return [
    [!(percentage > 95), '最低95折'],
    [!(percentage < 50), '最高50%'],
    [isNumber, '请输入完整信息'],
  ]
}
