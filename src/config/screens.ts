import type { Component } from 'vue'
import home from '@/addon/shop/pages/goods/cart.vue'

/** The home tab comes with the app's first script; every other page is loaded when it is first opened. */
export async function loadScreen(route: string): Promise<Component> {
  return route === 'addon/shop/pages/goods/cart'
    ? home
    : (await import('./page-files')).loadPage(route)
}

/** The grey shapes that stand in for a page whose code is on its way. */
export const loadShapes = () => import('@/components/page/load-skeleton.vue')
