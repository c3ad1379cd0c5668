import type { Component } from 'vue'
import home from '@/addon/shop/pages/goods/cart.vue'

/**
 * Returns a page's component. The home tab is part of the entry script; other pages are loaded when
 * they are first opened.
 */
export async function loadScreen(route: string): Promise<Component> {
  if (route === 'addon/shop/pages/goods/cart') return home
  const { loadPage } = await import('./page-files')
  return loadPage(route)
}

/** Loads the skeletons that are shown while a page's code loads. */
export const loadSkeletons = () => import('@/components/page/load-skeleton.vue')
