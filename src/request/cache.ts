interface CacheEntry {
  value: unknown
  /** Unix time in milliseconds; null if the entry never expires. */
  expireAt: number | null
}

const oneMinute = 60000
const prefix = 'lc.'

/**
 * Storage key of a cache entry. `pruneLocalCache` finds the entries by "lc.", so no other storage
 * key may contain it.
 */
export const cacheKey = (key: string) => `${prefix}${key}`

function readEntry(storageKey: string): CacheEntry | undefined {
  try {
    return JSON.parse(localStorage.getItem(storageKey) || 'null') ?? undefined
  } catch {
    return undefined
  }
}

const isExpired = (entry: CacheEntry) => entry.expireAt !== null && entry.expireAt < Date.now()

/** Caches a value for `ttl` milliseconds, or without an expiry if `ttl` is 0. */
export function cacheSet(key: string, value: unknown, ttl = oneMinute) {
  const entry: CacheEntry = { value, expireAt: ttl > 0 ? Date.now() + ttl : null }
  try {
    localStorage.setItem(cacheKey(key), JSON.stringify(entry))
  } catch {
    // The storage is full: continue without caching, at the cost of one more request next time.
  }
}

/** Returns the cached value, or null if it is missing or has expired. Removes an expired entry. */
export function cacheGet<T = any>(key: string): T | null {
  const entry = readEntry(cacheKey(key))
  if (entry && !isExpired(entry)) return entry.value as T
  localStorage.removeItem(cacheKey(key))
  return null
}

/** Number of `removeCached` calls. A reply that was requested before such a call may be stale. */
let removalCount = 0

/**
 * Returns the cached reply. If there is none, or it is older than a minute, loads and caches it.
 */
export async function loadCached<T>(key: string, load: () => Promise<T>): Promise<T> {
  const cachedReply = cacheGet<T>(key)
  if (cachedReply) return cachedReply
  const countBefore = removalCount
  const reply = await load()
  // If `removeCached` was called during the request, the reply may be stale: do not cache it.
  if (removalCount === countBefore) cacheSet(key, reply)
  return reply
}

/**
 * Removes the cached replies whose key starts with `keyPrefix`. Call this after a change that makes
 * them stale.
 */
export function removeCached(keyPrefix: string) {
  removalCount++
  for (const storageKey of Object.keys(localStorage)) {
    if (storageKey.startsWith(cacheKey(keyPrefix))) localStorage.removeItem(storageKey)
  }
}

/**
 * Removes the expired cache entries. Then removes others until at most `maxEntries` are left: first
 * those without an expiry, then those that expire soonest.
 */
export function pruneLocalCache({ maxEntries = 500 } = {}) {
  if (maxEntries <= 0) return
  const valid: { storageKey: string; expireAt: number }[] = []
  for (const storageKey of Object.keys(localStorage)) {
    if (!storageKey.includes(prefix)) continue
    const entry = readEntry(storageKey)
    if (!entry || isExpired(entry)) localStorage.removeItem(storageKey)
    else valid.push({ storageKey, expireAt: entry.expireAt ?? 0 })
  }
  valid.sort((a, b) => a.expireAt - b.expireAt)
  const excess = valid.slice(0, Math.max(0, valid.length - maxEntries))
  for (const { storageKey } of excess) localStorage.removeItem(storageKey)
}
