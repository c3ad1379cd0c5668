import { removeStoredKey, rewriteStorageKey, storedKeys, type StorageKey } from './storage'

/** Deletes all data that the app has stored, including caches, except the given keys. */
export function clearStorage({ except = [] as StorageKey[] } = {}) {
  const keptKeys = except.map(rewriteStorageKey)
  for (const storedKey of storedKeys()) {
    const isOwnKey = /^(app:|lc\.)/.test(storedKey)
    if (isOwnKey && !keptKeys.includes(storedKey)) removeStoredKey(storedKey)
  }
}
