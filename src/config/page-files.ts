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

/** A page path is its file. */
export const files = import.meta.glob<{ default: Component }>([
  '/src/app/pages/**/*.vue',
  '/src/addon/*/pages/**/*.vue',
  '/src/addon/*/components/side-menu/side-menu.vue',
  '/src/addon/components/city-locate/index.vue',
  '!/src/addon/shop/pages/goods/cart.vue',
])

/** The page's own code, with the texts of the member's language. */
export async function loadPage(route: string): Promise<Component> {
  const [page] = await Promise.all([files[`/src/${route}.vue`](), messagesReady()])
  return page.default
}

/** Done once nothing has arrived for a second: what the first screen asked for is there, its pictures too. */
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

/** The goods pages and the tabs are there before the first tap on them. */
export async function loadNextPages() {
  // Until a mouse is followed, its drags end as clicks.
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
    // Behind all that the member asks for. The page is imported when all are there.
    const replies = await Promise.all(
      names.map(name => fetch(import.meta.env.BASE_URL + name, { priority: 'low' })),
    )
    if (!replies.every(reply => reply.ok)) return
    await Promise.all(replies.map(reply => reply.arrayBuffer()))
    await loadPage(route)
  }
}
