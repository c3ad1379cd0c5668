import { addressBarUrl, type Page } from './pages'
import { pageUrl, readUrl, withoutCredentials } from './urls'

/**
 * Changes the query, and optionally the path, with which a reload opens a page. The open page
 * itself does not change. Returns a function that restores the former address.
 */
export function setReloadUrl(
  page: Page,
  given: Record<string, unknown>,
  path = `/${page.route}`,
): () => void {
  const former = readUrl(page.url)
  const url = pageUrl(path, withoutCredentials(given))
  Object.assign(page, { url })
  // If the history entry of this page has not been written yet, it will get the new address anyway.
  const { state } = history
  const entry = state?.pages?.at(-1)
  if (entry && entry.key === page.key) {
    entry.url = url
    history.replaceState(state, '', addressBarUrl(url))
  }
  return () => setReloadUrl(page, former.query, former.path)
}
