declare global {
  interface Window {
    /** Responses requested before the app's own code has loaded, by URL. */
    early?: Record<string, Promise<string>>
    /**
     * Settles when all these responses have arrived. Only set on a first visit, which has no cached
     * content to show.
     */
    earlyReplies?: Promise<unknown>
  }
}

/**
 * Requests the home tab's data while the app's own code is still loading. The build copies the
 * source of this function into the HTML page, so it must not use anything defined outside of it.
 */
export function sendEarlyRequests(base: string, api: string, siteId: string) {
  if (!['', 'addon/shop/pages/goods/cart'].some(path => location.pathname === base + path)) return
  const stored = (key: string) => JSON.parse(localStorage.getItem(`app:${key}`) || '""')
  const token = stored('wapToken')
  const partnerToken = token || stored('saas_token')
  const main = { 'site-id': siteId, channel: 'app', ...(token && { token }) }
  const partner = {
    Authorization: partnerToken,
    Token: partnerToken,
    'access-token': partnerToken,
    'site-id': siteId,
  }
  const early: Record<string, Promise<string>> = (window.early = {})
  const host = api || location.origin
  const isFirstVisit = !stored('shopRecommend')
  const preload = (address: string) => (new Image().src = address)
  function ask(
    path: string,
    headers: Record<string, string>,
    picturesOf: (data: any) => string[] = () => [],
  ) {
    const url = `${host}/api/saas_${path}`
    early[url] = fetch(url, { headers, cache: 'no-store' }).then(reply => reply.text())
    // On a first visit also load the pictures at the top of the page; later visits have them
    // cached. Errors are ignored here, because the app handles them when it reads the response.
    if (isFirstVisit)
      early[url]
        .then(reply =>
          picturesOf(JSON.parse(reply).data).forEach(path => preload(new URL(path, host).href)),
        )
        .catch(() => {})
  }
  const covers = (goods: { goods_cover: string }[]) => goods.map(({ goods_cover }) => goods_cover)
  ask('common/page/get_config_info?page_id=1', main, data => [
    ...data.shop_popular_features_app.slice(0, 6).map((feature: { icon: string }) => feature.icon),
    ...Object.values<{ pic_url: string }>(data.shop_hot_layout?.[12] ?? {})
      .slice(0, 3)
      .map(({ pic_url }) => pic_url),
  ])
  ask('common/ad/picList?page=1&limit=999&status=1&space_id=3', main, ({ data }) => [
    data[0].pic_url,
  ])
  ask('common/page/getShopRecommend?', main, ({ module1: { tag1, tag2, tag3 } }) =>
    covers([tag1[0], ...tag2.slice(0, 2), ...tag3.slice(0, 2)]),
  )
  ask('common/content/getContentList?', partner)
  ask('supply_chain/categorySearch?level=1&name=', main)
  ask('supply_chain/getpages?page=1&limit=10&goods_category=0&order=&sort=', main)
  if (!isFirstVisit) return
  // The connection is idle until the responses arrive: load the pictures that ship with the app.
  const titles = ['chaojipingpai', 'chaoji', 'lanqi', 'announcement-icon', 'e-right'].map(
    name => `shop/cart/${name}`,
  )
  const bars = ['cart/iconfont-gouwuche', 'icon/system-shopping-selected', 'icon/system-my']
  for (const name of [...titles, ...bars]) preload(`${base}static/${name}.png`)
  window.earlyReplies = Promise.allSettled(Object.values(early))
}

/** Returns the early response for a URL, but only once: later requests must get fresh data. */
export function takeEarlyReply(url: string): Promise<string> | undefined {
  const reply = window.early?.[url]
  delete window.early?.[url]
  return reply
}

/**
 * Waits up to 100 ms for the early responses of a first visit, so that the app renders only once,
 * with its data, while the pictures are already loading.
 */
export const earlyReplies = () =>
  window.earlyReplies &&
  Promise.race([window.earlyReplies, new Promise(done => setTimeout(done, 100))])
