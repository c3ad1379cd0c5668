import type { Component } from 'vue'
import { messagesReady } from '@/locale'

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
