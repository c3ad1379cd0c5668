import type { Held, StorageKey } from '@/config/storage-keys'

export type { StorageKey }

/** The app's own keys stand apart from whatever else lives on the same address. */
const prefix = 'app:'
export const rewriteStorageKey = (key: string) => (key.startsWith(prefix) ? key : prefix + key)

/** What the phone had no room for, by its stored key: it lasts until the app closes. */
const homeless = new Map<string, string>()

/** Keeps the kind of a value (text, number, flag, record, list); a missing key reads as an empty text. */
export function getStorage<Key extends StorageKey>(key: Key): Held[Key] | '' {
  const stored = rewriteStorageKey(key)
  const text = homeless.get(stored) ?? localStorage.getItem(stored)
  if (text === null) return ''
  try {
    return JSON.parse(text)
  } catch {
    return text as Held[Key]
  }
}

const remove = (stored: string) => {
  homeless.delete(stored)
  localStorage.removeItem(stored)
}

/** On a full phone the value counts until the app closes; the former one never comes back. */
export function setStorage<Key extends StorageKey>(key: Key, value: Held[Key] | null | undefined) {
  const stored = rewriteStorageKey(key)
  const text = JSON.stringify(value ?? '')
  try {
    localStorage.setItem(stored, text)
    homeless.delete(stored)
  } catch (error) {
    console.warn(`storage: ${key}`, error)
    remove(stored)
    homeless.set(stored, text)
  }
}

const storedKeys = () => [...Object.keys(localStorage), ...homeless.keys()]

/** A name that ends in "_" takes along all that begin with it. */
export function removeStorage(...keys: StorageKey[]) {
  for (const key of keys.map(rewriteStorageKey)) {
    remove(key)
    if (key.endsWith('_'))
      storedKeys()
        .filter(stored => stored.startsWith(key))
        .forEach(remove)
  }
}

/** Takes away all that the app has stored, caches included, but for the named keys. */
export function clearStorage({ except = [] as StorageKey[] } = {}) {
  const kept = except.map(rewriteStorageKey)
  for (const key of storedKeys()) if (/^(app:|lc\.)/.test(key) && !kept.includes(key)) remove(key)
}
