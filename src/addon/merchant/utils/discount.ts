import type { Rule } from '@/utils/rules'

/** The share of the price that the customer pays, in whole percent: from 5折 to 95折. */
export function discountRules(discount: string): Rule[] {
  const share = parseInt(discount, 10)
  return [
    [!(share > 95), '最低95折'],
    [!(share < 50), '最高50%'],
    [/^\s*\d+(\.\d+)?\s*$/.test(discount), '请输入完整信息'],
  ]
}
