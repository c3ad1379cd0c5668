export const isMobile = (text: string) => /^1[3-9]\d{9}$/.test(text)

/** As identity cards have it: with a dot between the parts of some names, and with rare characters. */
export const isChineseName = (text: string) => /^\p{Script=Han}+(·\p{Script=Han}+)*$/u.test(text)

/** 18 places, the last of them a check digit. */
export function isIdentityNumber(text: string): boolean {
  if (!/^\d{17}[\dX]$/i.test(text)) return false
  const sum = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2].reduce(
    (total, weight, at) => total + weight * Number(text[at]),
    0,
  )
  return '10X98765432'[sum % 11] === text[17].toUpperCase()
}

/** 138****8000 */
export const maskMobile = (mobile = '') => String(mobile).replace(/^(\d{3})\d+(\d{4})$/, '$1****$2')

/** Whose account a question is about. A nickname could be the words of a stranger. */
export const memberWith = (mobile?: string | null) =>
  mobile ? `会员 ${maskMobile(mobile)}` : '其他会员'

/** Server data only: what JSON cannot hold is lost. */
export const deepClone = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** What a text holds as JSON; undefined where it is none. */
export function readJson<Value = any>(text = ''): Value | undefined {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
