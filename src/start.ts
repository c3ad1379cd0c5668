import { createPinia } from 'pinia'
import { createApp, type App } from 'vue'
import AppRoot from './App.vue'
import { pageTable } from './config/pages'
import { findRoute, resolveTitle } from './config/routes'
import { loadScreen, loadSkeletons } from './config/screens'
import { hostOrigins } from './config/settings'
import { launch } from './launch'
import { messageStore } from './locale'
import { showToast } from './platform/messages'
import { trackFirstScreen, firstScreenShown } from './platform/page'
import { startPages } from './platform/pages'
import { getStorage, removeStorage } from './platform/storage'
import { readUrl } from './platform/urls'
import { toPagePath, requiresSignIn, prepareSignIn } from './utils/navigation'

/** Logs an unexpected error. If the member has just tapped something, also shows that it failed. */
function handleUnexpectedError(error: unknown) {
  // Failed requests do not reject with an `Error`, and the API client has already reported them.
  if (!(error instanceof Error)) return
  console.error(error)
  if (navigator.userActivation?.isActive) showToast('操作失败，请稍后重试')
}

/**
 * Detects clickjacking: a foreign site could place the app in an invisible frame, so that a tap on
 * the site confirms a payment. Not every browser respects the server's frame headers.
 */
const isFramedByStranger = () =>
  [...(location.ancestorOrigins ?? [])].some(origin => !hostOrigins.includes(origin))

/** Creates the app, opens the page of the current URL and renders it. */
export async function start(): Promise<App> {
  if (isFramedByStranger()) {
    const { renderLink } = await import('./framed')
    return renderLink()
  }
  const app = createApp(AppRoot).use(createPinia())
  app.config.errorHandler = handleUnexpectedError
  addEventListener('unhandledrejection', event => {
    event.preventDefault()
    handleUnexpectedError(event.reason)
  })
  let savedPages: string[] = []
  if (getStorage('openPages')) {
    const { takeStoredPages } = await import('./platform/launch')
    savedPages = takeStoredPages()
  }
  // In a new window, delete the stored page that a sign-in returns to. The member abandoned that
  // sign-in by closing its window, and somebody else may be using the app now.
  const isNewWindow = !savedPages.length && !history.state
  if (isNewWindow && !location.pathname.includes('/auth/')) removeStorage('loginBack')
  launch()
  const page = await startPages({
    base: import.meta.env.BASE_URL,
    formerUrls: savedPages,
    home: `/${pageTable.tabBar.list[0].pagePath}`,
    find: findRoute,
    load: loadScreen,
    title: text => resolveTitle(text, messageStore.language),
    isBarred: requiresSignIn,
    replacementFor(url) {
      const { path, query } = readUrl(url)
      return prepareSignIn({ url: toPagePath(path), param: query })
    },
  })
  // While the page's code loads, index.html shows the app's name. Keep it until skeletons can
  // replace it.
  if (!page.component) await loadSkeletons().catch(() => {})
  app.mount('#app')
  trackFirstScreen()
  // Load the page list and the code shared by most pages before the first tap.
  firstScreenShown.then(async () => {
    const [{ loadNextPages }] = await Promise.all([import('./config/page-files'), loadSkeletons()])
    // Ignore errors: opening a page loads its missing files again.
    loadNextPages().catch(() => {})
  })
  return app
}
