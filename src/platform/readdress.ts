import { address, type Page } from './pages'
import { pageUrl, readUrl, withoutCredentials } from './urls'

/**
 * Gives an open page the query, and where it has one the path, that a reload opens it with. The page itself stays as it is.
 * Answers what takes that back.
 */
export function readdress(
  page: Page,
  given: Record<string, unknown>,
  path = `/${page.route}`,
): () => void {
  const former = readUrl(page.url)
  const url = pageUrl(path, withoutCredentials(given))
  Object.assign(page, { url })
  // An entry that is yet to be written takes the new address by itself.
  const { state } = history
  const entry = state?.pages?.at(-1)
  if (entry && entry.key === page.key) {
    entry.url = url
    history.replaceState(state, '', address(url))
  }
  return () => readdress(page, former.query, former.path)
}
