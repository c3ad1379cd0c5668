import { createPinia } from 'pinia'
import { createApp, type App } from 'vue'
import AppRoot from './App.vue'
import { pageTable } from './config/pages'
import { findRoute, resolveTitle } from './config/routes'
import { loadScreen, loadShapes } from './config/screens'
import { hostOrigins } from './config/settings'
import { launch } from './launch'
import { messageStore } from './locale'
import { showToast } from './platform/messages'
import { awaitFirstScreen, firstScreen } from './platform/page'
import { startPages } from './platform/pages'
import { getStorage, removeStorage } from './platform/storage'
import { readUrl } from './platform/urls'
import { givenPath, isBarred, signInFor } from './utils/navigation'

/** A bug is logged, and the member who has just tapped something learns that it did not work. */
function onUnexpected(error: unknown) {
  // A refused request has been told already.
  if (!(error instanceof Error)) return
  console.error(error)
  if (navigator.userActivation?.isActive) showToast('操作失败，请稍后重试')
}

/** In an invisible frame, taps that are meant for the page below it would pay. Not every browser heeds what the server says of frames. */
const isFramedByStranger = () =>
  [...(location.ancestorOrigins ?? [])].some(origin => !hostOrigins.includes(origin))

/** Creates the app, opens the page that the address names, and draws it. */
export async function start(): Promise<App> {
  if (isFramedByStranger()) return (await import('./framed')).drawLink()
  const app = createApp(AppRoot).use(createPinia())
  app.config.errorHandler = onUnexpected
  addEventListener('unhandledrejection', event => {
    event.preventDefault()
    onUnexpected(event.reason)
  })
  const former = getStorage('openPages') ? (await import('./platform/launch')).takeOpenPages() : []
  // A sign-in that was closed with its window says nothing of whoever opens the app next.
  if (!former.length && !history.state && !location.pathname.includes('/auth/'))
    removeStorage('loginBack')
  launch()
  const page = await startPages({
    base: import.meta.env.BASE_URL,
    former,
    home: `/${pageTable.tabBar.list[0].pagePath}`,
    find: findRoute,
    load: loadScreen,
    title: text => resolveTitle(text, messageStore.language),
    isBarred,
    insteadOf(url) {
      const { path, query } = readUrl(url)
      return signInFor({ url: givenPath(path), param: query })
    },
  })
  // Until the grey shapes can stand in for a page that is on its way, the app's name does.
  if (!page.component) await loadShapes().catch(() => {})
  app.mount('#app')
  awaitFirstScreen()
  // The first tap finds the list of pages there, and what most of them share.
  firstScreen.then(async () => {
    const [{ loadNextPages }] = await Promise.all([import('./config/page-files'), loadShapes()])
    // Whatever did not arrive is asked for when its page is opened.
    loadNextPages().catch(() => {})
  })
  return app
}
