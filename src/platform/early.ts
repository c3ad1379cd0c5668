declare global {
  interface Window {
    early?: { url: string; text: Promise<string> }
  }
}

/**
 * Asks for the home tab's first goods while the app's own code still loads. It is written into the page's HTML as it
 * stands, so that it may use nothing from outside itself.
 */
export function askEarly(base: string, api: string, siteId: string) {
  if (!['', 'addon/shop/pages/goods/cart'].some(path => location.pathname === base + path)) return
  const url = `${api || location.origin}/api/saas_supply_chain/getpages?page=1&limit=10&goods_category=0&order=&sort=`
  const token = JSON.parse(localStorage.getItem('app:wapToken') || '""')
  const text = fetch(url, { headers: { 'site-id': siteId, channel: 'app', ...(token && { token }) } }).then(reply => reply.text())
  window.early = { url, text }
  // The pictures that are seen first come with them. What goes wrong here shows when the app asks.
  const drawn = (cover: string) => (new Image().src = new URL(cover, api || location.origin).href)
  text.then(reply => JSON.parse(reply).data.data.slice(0, 4).forEach((goods: { goods_cover: string }) => drawn(goods.goods_cover))).catch(() => {})
}

/** The reply that is on its way already, for whoever asks for the same thing first. */
export function takeEarly(url: string): Promise<string> | undefined {
  const { early } = window
  if (early?.url !== url) return
  window.early = undefined
  return early.text
}
