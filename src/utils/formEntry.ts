/** Kinds of fields that are stored as plain text; all others are stored as JSON. */
const plainKinds = ['FormNumber', 'FormIdentity']

/** Whether a value is empty. A list or record is empty if all its entries are. */
export const isBlank = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  value === '' ||
  (typeof value === 'object' && Object.values(value).every(isBlank))

/** Converts an entered value to the text that is sent to the server. */
export function serializeEntry(kind: string, value: unknown): string {
  if (isBlank(value)) return ''
  return plainKinds.includes(kind) ? String(value) : JSON.stringify(value)
}

/**
 * Parses a stored value. Only lists, records and quoted texts are JSON: an identity number that is
 * parsed as a number would lose its last digits.
 */
export function parseEntry(kind: string, stored: string): any {
  if (plainKinds.includes(kind) || !/^\s*["[{]/.test(stored)) return stored
  try {
    return JSON.parse(stored)
  } catch {
    return stored
  }
}

const formatters: Record<string, (value: any) => string> = {
  FormCheckbox: (options: string[]) => options.join('、'),
  FormDateScope: (range: string[]) => range.join(' 至 '),
  FormTimeScope: (range: string[]) => range.join(' 至 '),
  FormAddress: ({ area = '', address = '' }) => `${area} ${address}`.trim(),
  FormLocation: ({ name = '', address = '' }) => `${name} ${address}`.trim(),
}
/** Returns the text that displays an entry. */
export function entryText(kind: string, value: unknown): string {
  if (isBlank(value)) return ''
  if (typeof value !== 'object') return String(value)
  return formatters[kind]?.(value) ?? JSON.stringify(value)
}
