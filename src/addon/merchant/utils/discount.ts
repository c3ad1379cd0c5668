import type { Rule } from '@/utils/rules'

/** Validates a discount: the percentage of the price that the customer pays, from 50 to 95. */
export function discountRules(discount: string): Rule[] {
  const percentage = parseInt(discount, 10)
  // If the text contains no number, `percentage` is NaN and both are false, so the last rule's
  // message is shown.
  const isTooHigh = percentage > 95
  const isTooLow = percentage < 50
  const isNumber = /^\s*\d+(\.\d+)?\s*$/.test(discount)
  return [
    [!isTooHigh, '最低95折'],
    [!isTooLow, '最高50%'],
    [isNumber, '请输入完整信息'],
  ]
}
