import type { Rule } from '@/utils/rules'

/** Validates a discount: the percentage of the price that the customer pays, from 50 to 95. */
export function discountRules(discount: string): Rule[] {
  const notANumber = '请输入完整信息'
  const percentage = parseInt(discount, 10)
  if (Number.isNaN(percentage)) return [[false, notANumber]]
  const isNumber = /^\s*\d+(\.\d+)?\s*$/.test(discount)
  return [
    [percentage <= 95, '最低95折'],
    [percentage >= 50, '最高50%'],
    [isNumber, notANumber],
  ]
}
