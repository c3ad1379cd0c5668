import type { Bank } from '../../src/api/sellerBanks'
import { areaName } from '../app/areas'

export const banks: Bank[] = Object.entries({
  102: '中国工商银行',
  103: '中国农业银行',
  104: '中国银行',
  105: '中国建设银行',
  301: '交通银行',
  302: '中信银行',
  308: '招商银行',
  403: '中国邮政储蓄银行',
}).map(([code, name]) => ({ code, name }))

/**
 * Returns the branches of all banks in a city, the same four for each bank. A branch code starts
 * with the code of its bank.
 */
export function branchesIn(cityId: unknown): Bank[] {
  const cityName = areaName(cityId)
  if (!cityName) return []
  const branchNames = ['分行营业部', '人民路支行', '建国路支行', '高新技术产业开发区支行']
  return banks.flatMap(bank =>
    branchNames.map((branchName, index) => ({
      code: `${bank.code}${cityId}00${index + 1}`,
      name: `${bank.name}${cityName}${branchName}`,
    })),
  )
}
/**
 * Branches for lists that are requested without a city: those in Hangzhou, Beijing, Shanghai and
 * Shenzhen.
 */
export const branches = [330100, 110100, 310100, 440300].flatMap(branchesIn)
