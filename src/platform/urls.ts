import { credentialKeys } from '@/config/settings'

/** A link may lack any key. */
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
    // Some links come with a whole address encoded twice.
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

/** The one place where a query is written: pages hand over a record. */
export function pageUrl(path: string, param?: Record<string, unknown>): string {
  const pairs = Object.entries(param ?? {})
    .filter(([, value]) => value !== undefined && value !== null)
    .map(
      ([key, value]) =>
        `${encodeURIComponent(key)}=${encodeURIComponent(typeof value === 'object' ? JSON.stringify(value) : String(value))}`,
    )
  return pairs.length ? path + (path.includes('?') ? '&' : '?') + pairs.join('&') : path
}

// ---- what lets somebody in ----

// The browser's history outlasts a sign-out: what a link brought for its page lies apart, for a reload and for both keys.
const credentialsKey = 'credentials'
/** By the key of the page that each link has opened. */
export const credentials = (): Record<string, Query> =>
  JSON.parse(sessionStorage.getItem(credentialsKey) ?? '{}')
export const forgetCredentials = () => sessionStorage.removeItem(credentialsKey)
/** Of the links that this window has opened, and of earlier sign-ins of its member. */
export const keptTokens = (): string[] =>
  Object.values(credentials()).flatMap(given =>
    Object.entries(given).flatMap(([name, value]) => (value && /token$/i.test(name) ? value : [])),
  )
export function keepCredentials({ key, query }: { key: string; query: Query }) {
  const given = Object.entries(query).filter(([name]) => isCredential(name))
  if (given.length)
    sessionStorage.setItem(
      credentialsKey,
      JSON.stringify({ ...credentials(), [key]: Object.fromEntries(given) }),
    )
}

const isCredential = (name: string) => credentialKeys.includes(name.toLowerCase())
/** A query without what lets somebody in: for reports, links, logs and what is stored. */
export const withoutCredentials = <Value>(query: Record<string, Value>): Record<string, Value> =>
  Object.fromEntries(Object.entries(query).filter(([name]) => !isCredential(name)))
/** An address as everybody may see it. */
export function shownUrl(url: string) {
  const { path, query } = readUrl(url)
  return pageUrl(path, withoutCredentials(query))
}
