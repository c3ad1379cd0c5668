import type { Rule } from '@/utils/rules'

/**
 * Validates a discount: the percentage of the price that the customer pays, from 50 to 95. In the
 * messages, 最低 means the smallest discount (95 % of the price), and 最高 the largest one (50 %).
 */
export function discountRules(discount: string): Rule[] {
  const notANumber = '请输入完整信息'
  // The limits apply to the part before the decimal point: 95.5 counts as 95, and is accepted.
  const percentage = parseInt(discount, 10)
  if (Number.isNaN(percentage)) return [[false, notANumber]]
  // `parseInt` also accepts a number that is followed by other text, such as "80%".
  const isNumber = /^\s*\d+(\.\d+)?\s*$/.test(discount)
  return [
    [percentage <= 95, '最低95折'],
    [percentage >= 50, '最高50%'],
    [isNumber, notANumber],
  ]
}
