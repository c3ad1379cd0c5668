declare global {
  interface Window {
    /** Replies that are on their way, by their address. */
    early?: Record<string, Promise<string>>
    /** Done when all of them have come; set on a first visit, which has nothing else to show. */
    earlyReplies?: Promise<unknown>
  }
}

/**
 * Asks for what the home tab shows while the app's own code still loads. It is written into the page's HTML as it
 * stands, so that it may use nothing from outside itself.
 */
export function askEarly(base: string, api: string, siteId: string) {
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
    // The pictures that are seen first come with them; later visits have them. What goes wrong here shows when the app asks.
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
  // Until the replies come, the line is free for the pictures that the app carries.
  const titles = ['chaojipingpai', 'chaoji', 'lanqi', 'announcement-icon', 'e-right'].map(
    name => `shop/cart/${name}`,
  )
  const bars = ['cart/iconfont-gouwuche', 'icon/system-shopping-selected', 'icon/system-my']
  for (const name of [...titles, ...bars]) preload(`${base}static/${name}.png`)
  window.earlyReplies = Promise.allSettled(Object.values(early))
}

/** The reply that is on its way already, for whoever asks for the same thing first. */
export function takeEarly(url: string): Promise<string> | undefined {
  const reply = window.early?.[url]
  delete window.early?.[url]
  return reply
}

/** A moment for the replies that have arrived: their pictures then travel while the app draws, and it draws only once. */
export const earlyReplies = () =>
  window.earlyReplies &&
  Promise.race([window.earlyReplies, new Promise(done => setTimeout(done, 100))])
