import { useDebounceFn } from '@vueuse/core'
import type { Component } from 'vue'
import { messagesReady } from '@/locale'
import '@/platform/typing'
import '@/platform/pinch'
import { useSystemStore } from '@/stores/system'
import '@/upkeep'
import { pageTable } from './pages'
import { titles } from './routes'
import { titleTable } from './titles'

titles.value = titleTable

/**
 * Loaders of the page components. A page's path is its file: `addon/shop/pages/order/list` is
 * src/addon/shop/pages/order/list.vue.
 */
export const files = import.meta.glob<{ default: Component }>([
  '/src/app/pages/**/*.vue',
  '/src/addon/*/pages/**/*.vue',
  '/src/addon/*/components/side-menu/side-menu.vue',
  '/src/addon/components/city-locate/index.vue',
  '!/src/addon/shop/pages/goods/cart.vue',
])

/** Loads a page's component and the texts in the member's language. */
export async function loadPage(route: string): Promise<Component> {
  const [page] = await Promise.all([files[`/src/${route}.vue`](), messagesReady()])
  return page.default
}

/** Resolves when no file has arrived for a second, so that the first screen is complete. */
const quiet = () =>
  new Promise<void>(resolve => {
    const arrivals = new PerformanceObserver(() => wait())
    const wait = useDebounceFn(() => {
      arrivals.disconnect()
      resolve()
    }, 1000)
    arrivals.observe({ type: 'resource' })
    wait()
  })

/** Preloads the goods pages and the tabs, so that they open without delay. */
export async function loadNextPages() {
  // Load the mouse support first: without it, every drag with the mouse ends as a click.
  if (import.meta.env.MODE !== 'phone' && matchMedia('(any-pointer: fine)').matches)
    await import('@/platform/mouse')
  const list = document.getElementById('next-pages')?.textContent
  if (!list || (navigator as { connection?: { saveData?: boolean } }).connection?.saveData) return
  await quiet()
  const pages: [string, string[]][] = JSON.parse(list)
  const { tabs } = useSystemStore()
  const isHidden = (route: string) =>
    pageTable.tabBar.list.some(({ pagePath }) => pagePath === route) &&
    !tabs.some(({ pagePath }) => pagePath === route)
  for (const [route, names] of pages.filter(([route]) => !isHidden(route))) {
    // Fetch with low priority, so that the member's own requests go first. Import the page only
    // when all its files have arrived.
    const replies = await Promise.all(
      names.map(name => fetch(import.meta.env.BASE_URL + name, { priority: 'low' })),
    )
    if (!replies.every(reply => reply.ok)) return
    await Promise.all(replies.map(reply => reply.arrayBuffer()))
    await loadPage(route)
  }
}
