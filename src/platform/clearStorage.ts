import { remove, rewriteStorageKey, storedKeys, type StorageKey } from './storage'

/** Takes away all that the app has stored, caches included, but for the named keys. */
export function clearStorage({ except = [] as StorageKey[] } = {}) {
  const kept = except.map(rewriteStorageKey)
  for (const key of storedKeys()) if (/^(app:|lc\.)/.test(key) && !kept.includes(key)) remove(key)
}
