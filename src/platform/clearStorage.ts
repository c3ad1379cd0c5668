import { removeStoredKey, rewriteStorageKey, storedKeys, type StorageKey } from './storage'

/** Deletes all data that the app has stored, including caches, except the given keys. */
export function clearStorage({ except = [] as StorageKey[] } = {}) {
  const kept = except.map(rewriteStorageKey)
  for (const key of storedKeys())
    if (/^(app:|lc\.)/.test(key) && !kept.includes(key)) removeStoredKey(key)
}
