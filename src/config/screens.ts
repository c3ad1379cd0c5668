import type { Component } from 'vue'
import { messagesReady } from '@/locale'
import building from '@/app/building.vue'

/** A page path is its file. */
const screens = import.meta.glob<{ default: Component }>([
  '/src/app/pages/**/*.vue',
  '/src/addon/*/pages/**/*.vue',
  '/src/addon/*/components/side-menu/side-menu.vue',
])

export const isBuilt = (route: string) => `/src/${route}.vue` in screens

/** The page's own code, with the texts of the member's language. */
export async function loadScreen(route: string): Promise<Component> {
  const load = screens[`/src/${route}.vue`]
  if (!load) return building
  const [screen] = await Promise.all([load(), messagesReady()])
  return screen.default
}
