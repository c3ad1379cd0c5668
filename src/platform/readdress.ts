import { pageUrl, withoutCredentials, type Page } from './pages'

/** Gives an open page the query that a reload opens it with. The page itself stays as it is. */
export function readdress(page: Page, given: Record<string, unknown>) {
  const param = withoutCredentials(given)
  const url = pageUrl(`/${page.route}`, param)
  Object.assign(page, { url })
  // An entry that is yet to be written takes the new address by itself.
  const { state } = history
  const entry = state?.pages?.at(-1)
  if (entry?.key !== page.key) return
  entry.url = url
  history.replaceState(state, '', pageUrl(location.pathname, param))
}
