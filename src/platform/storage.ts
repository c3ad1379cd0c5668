import type { StorageKey } from './storage-keys'

export type { StorageKey }

/** The app's own keys stand apart from whatever else lives on the same address. */
const prefix = 'app:'
export const rewriteStorageKey = (key: string) => (key.startsWith(prefix) ? key : prefix + key)

/** Keeps the kind of a value (text, number, flag, record, list); a missing key reads as an empty text. */
export function getStorage<T = any>(key: StorageKey): T {
  const text = localStorage.getItem(rewriteStorageKey(key))
  if (text === null) return '' as T
  try {
    return JSON.parse(text)
  } catch {
    return text as T
  }
}

/** Done when it returns; false when the phone has no room left. */
export function setStorage(key: StorageKey, value: unknown): boolean {
  try {
    localStorage.setItem(rewriteStorageKey(key), JSON.stringify(value ?? ''))
    return true
  } catch (error) {
    console.warn(`storage: ${key}`, error)
    return false
  }
}

export function removeStorage(...keys: StorageKey[]) {
  for (const key of keys) localStorage.removeItem(rewriteStorageKey(key))
}

/** Takes away all that the app has stored, caches included, but for the named keys. */
export function clearStorage({ except = [] as StorageKey[] } = {}) {
  const kept = except.map(rewriteStorageKey)
  for (const key of Object.keys(localStorage)) if (/^(app:|lc\.)/.test(key) && !kept.includes(key)) localStorage.removeItem(key)
}
