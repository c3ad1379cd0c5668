interface CacheEntry {
  value: unknown
  /** Milliseconds; null never expires. */
  expireAt: number | null
}

/** Cache entries are the only keys that hold "lc.": the pruning goes by it. */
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
    // A full storage only costs the saved request.
  }
}

export function cacheGet<T = any>(key: string): T | null {
  const entry = read(cacheKey(key))
  if (entry && !isExpired(entry)) return entry.value as T
  localStorage.removeItem(cacheKey(key))
  return null
}

/** A reply kept for a minute. */
export async function cached<T>(key: string, load: () => Promise<T>): Promise<T> {
  const kept = cacheGet<T>(key)
  if (kept) return kept
  const fresh = await load()
  cacheSet(key, fresh)
  return fresh
}

/** For a change that kept replies tell of: the next request of their kind goes out. */
export function dropCached(kind: string) {
  for (const key of Object.keys(localStorage))
    if (key.startsWith(cacheKey(kind))) localStorage.removeItem(key)
}

/** Drops what has expired, then what expires soonest, until `maxEntries` are left. */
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
