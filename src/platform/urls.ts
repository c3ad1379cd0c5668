import { credentialKeys } from '@/config/settings'

/** Query parameters. Any of them may be missing from a link. */
export type Query = Record<string, string | undefined>

const decode = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

export function parseQuery(text: string): Query {
  const query: Query = {}
  for (const part of text.split('&')) {
    if (!part) continue
    const at = part.indexOf('=')
    const value = at < 0 ? '' : decode(part.slice(at + 1))
    // Some links contain an address that is encoded twice.
    query[decode(at < 0 ? part : part.slice(0, at))] = /^https?%3A/i.test(value)
      ? decode(value)
      : value
  }
  return query
}

export function readUrl(url: string): { path: string; query: Query } {
  const [path, ...rest] = url.split('?')
  return { path, query: parseQuery(rest.join('?')) }
}

/** Builds the address of a page. Only this function encodes queries: pages pass a record. */
export function pageUrl(path: string, param?: Record<string, unknown>): string {
  const pairs = Object.entries(param ?? {})
    .filter(([, value]) => value !== undefined && value !== null)
    .map(
      ([key, value]) =>
        `${encodeURIComponent(key)}=${encodeURIComponent(typeof value === 'object' ? JSON.stringify(value) : String(value))}`,
    )
  return pairs.length ? path + (path.includes('?') ? '&' : '?') + pairs.join('&') : path
}

// ---- credentials in links ----

// Credentials from a link must not be in the browser's history, which outlasts a sign-out. They are
// stored separately, for a reload and for the browser's back and forward buttons.
const credentialsKey = 'credentials'
/** Returns the stored credentials, by the key of the page that the link has opened. */
export const credentials = (): Record<string, Query> =>
  JSON.parse(sessionStorage.getItem(credentialsKey) ?? '{}')
export const forgetCredentials = () => sessionStorage.removeItem(credentialsKey)
/**
 * Returns the tokens from links opened in this window, and from earlier sign-ins of the same
 * member.
 */
export const storedTokens = (): string[] =>
  Object.values(credentials()).flatMap(given =>
    Object.entries(given).flatMap(([name, value]) => (value && /token$/i.test(name) ? value : [])),
  )
export function storeCredentials({ key, query }: { key: string; query: Query }) {
  const given = Object.entries(query).filter(([name]) => isCredential(name))
  if (given.length)
    sessionStorage.setItem(
      credentialsKey,
      JSON.stringify({ ...credentials(), [key]: Object.fromEntries(given) }),
    )
}

const isCredential = (name: string) => credentialKeys.includes(name.toLowerCase())
/** Removes credentials from a query that is reported, shared, logged or stored. */
export const withoutCredentials = <Value>(query: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(query).filter(([name]) => !isCredential(name)))
/** Removes credentials from an address, so that anybody may see it. */
export function publicUrl(url: string) {
  const { path, query } = readUrl(url)
  return pageUrl(path, withoutCredentials(query))
}
