import { createPinia } from 'pinia'
import { createApp, type App } from 'vue'
import AppRoot from './App.vue'
import { pageTable } from './config/pages'
import { findRoute, resolveTitle } from './config/routes'
import { loadScreen } from './config/screens'
import { launch } from './launch'
import { messageStore } from './locale'
import { painted } from './platform/page'
import { startPages } from './platform/pages'

/** Creates the app, opens the page that the address names, and draws it. */
export async function start(): Promise<App> {
  const app = createApp(AppRoot).use(createPinia())
  launch()
  await startPages({
    base: import.meta.env.BASE_URL,
    home: `/${pageTable.tabBar.list[0].pagePath}`,
    find: findRoute,
    load: loadScreen,
    title: text => resolveTitle(text, messageStore.language),
  })
  app.mount('#app')
  // The first tap finds the list of pages there.
  painted().then(() => import('./config/page-files'))
  return app
}
