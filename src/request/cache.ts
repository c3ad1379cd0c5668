interface CacheEntry {
  value: unknown
  /** Unix time in milliseconds; null if the entry never expires. */
  expireAt: number | null
}

/**
 * Storage key of a cache entry. `pruneLocalCache` finds the entries by "lc.", so no other storage
 * key may contain it.
 */
export const cacheKey = (key: string) => `lc.${key}`

function read(stored: string): CacheEntry | undefined {
  try {
    return JSON.parse(localStorage.getItem(stored) || 'null') ?? undefined
  } catch {
    return undefined
  }
}

const isExpired = (entry: CacheEntry) => entry.expireAt !== null && entry.expireAt < Date.now()

export function cacheSet(key: string, value: unknown, ttl = 60000) {
  try {
    localStorage.setItem(
      cacheKey(key),
      JSON.stringify({ value, expireAt: ttl > 0 ? Date.now() + ttl : null }),
    )
  } catch {
    // The storage is full: continue without caching, at the cost of one more request next time.
  }
}

export function cacheGet<T = any>(key: string): T | null {
  const entry = read(cacheKey(key))
  if (entry && !isExpired(entry)) return entry.value as T
  localStorage.removeItem(cacheKey(key))
  return null
}

/**
 * Returns the cached reply. If there is none, or it is older than a minute, loads and caches it.
 */
export async function cached<T>(key: string, load: () => Promise<T>): Promise<T> {
  const kept = cacheGet<T>(key)
  if (kept) return kept
  const fresh = await load()
  cacheSet(key, fresh)
  return fresh
}

/**
 * Removes the cached replies whose key starts with `kind`. Call this after a change that makes them
 * stale.
 */
export function dropCached(kind: string) {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(cacheKey(kind))) localStorage.removeItem(key)
}

/**
 * Removes the expired cache entries. If more than `maxEntries` are left, also removes those without
 * an expiry, then those that expire soonest.
 */
export function pruneLocalCache({ maxEntries = 500 } = {}) {
  if (maxEntries <= 0) return
  const kept: { key: string; expireAt: number }[] = []
  for (const key of Object.keys(localStorage).filter(name => name.includes('lc.'))) {
    const entry = read(key)
    if (!entry || isExpired(entry)) localStorage.removeItem(key)
    else kept.push({ key, expireAt: entry.expireAt ?? 0 })
  }
  kept.sort((a, b) => a.expireAt - b.expireAt)
  for (const { key } of kept.slice(0, Math.max(0, kept.length - maxEntries)))
    localStorage.removeItem(key)
}
