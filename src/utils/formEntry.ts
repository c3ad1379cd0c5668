/** Kinds that are stored as they were typed; all others are stored as JSON. */
const plainKinds = ['FormNumber', 'FormIdentity']

/** Whether nothing was entered, also in a list or record of entries. */
export const isBlank = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  value === '' ||
  (typeof value === 'object' && Object.values(value).every(isBlank))

export function toStored(kind: string, value: unknown): string {
  if (isBlank(value)) return ''
  return plainKinds.includes(kind) ? String(value) : JSON.stringify(value)
}

/** Only lists, records and quoted texts are JSON: read as a number, an identity number would lose its last digits. */
export function fromStored(kind: string, stored: string): any {
  if (plainKinds.includes(kind) || !/^\s*["[{]/.test(stored)) return stored
  try {
    return JSON.parse(stored)
  } catch {
    return stored
  }
}

const texts: Record<string, (value: any) => string> = {
  FormCheckbox: (chosen: string[]) => chosen.join('、'),
  FormDateScope: (range: string[]) => range.join(' 至 '),
  FormTimeScope: (range: string[]) => range.join(' 至 '),
  FormAddress: ({ area = '', address = '' }) => `${area} ${address}`.trim(),
  FormLocation: ({ name = '', address = '' }) => `${name} ${address}`.trim(),
}
/** An entry in words. */
export function entryText(kind: string, value: unknown): string {
  if (isBlank(value)) return ''
  return typeof value === 'object' ? (texts[kind]?.(value) ?? JSON.stringify(value)) : String(value)
}
