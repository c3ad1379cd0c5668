/*
 * Provides the flash sale itself: its daily sessions, its goods, and the layouts of its pages. The
 * status of a session is worked out from the current hour on each call, while the goods are held
 * in `sale`, whose SKUs carry the sold counts that checkout changes. The lookups `findSession` and
 * `findItem` serve both the endpoints here and the order code. The layouts are registered once at
 * load time in the shared `designs` and `tabbars`, and refer to sessions and items by their ID.
 */
import type * as api from '../src/addon/seckill/api'
import { answer } from './answer'
import { dateText, daysAgo, refuse, seeded } from './basics'
import { designs, tabbars, toDiyPage } from './designs'
import { namedPictures, picture } from './pictures'
import { findGoods } from './state/goods'

// ---- sessions and goods ----

const hours: [name: string, from: number, to: number][] = [
  ['凌晨场', 0, 8],
  ['早市场', 8, 12],
  ['午间场', 12, 16],
  ['傍晚场', 16, 20],
  ['夜宵场', 20, 24],
]
/** Returns the status of a session: 0 over, 1 not begun, 2 running. */
function sessionStatus(from: number, to: number) {
  // Characters 11 and 12 of the date text are the hour, so a status can change only on the full
  // hour.
  const hour = Number(dateText(daysAgo(0)).slice(11, 13))
  // The end belongs to the next session. At 12 o'clock the session from 8 to 12 is over, and the
  // one from 12 to 16 is running.
  if (hour >= to) return 0
  return hour < from ? 1 : 2
}
/**
 * A function and not a constant, because the status has to be current. The hours cover the whole
 * day without gaps or overlaps, so exactly one session is running at a time.
 */
const sessions = () =>
  hours.map(([name, from, to], index): api.SeckillSession => {
    const status = sessionStatus(from, to)
    const start_time_format = `${String(from).padStart(2, '0')}:00`
    const status_name = ['已结束', '即将开始', '抢购中'][status]
    // IDs follow the order of `hours`, and the layouts link to ID 5, so a new session in between
    // would shift them. Times are seconds since midnight: 8 o'clock is 28800.
    return {
      id: index + 1,
      name,
      start_time: from * 3600,
      end_time: to * 3600,
      start_time_format,
      status,
      status_name,
    }
  })
/** Finds a flash-sale session by its ID. Without an ID, returns the session that is running now. */
export const findSession = (time_id: unknown) =>
  sessions().find(({ id, status }) => (time_id ? id === Number(time_id) : status === 2)) ??
  refuse('场次不存在')

// Columns: goods ID, price, limit per member, sold, stock, delivery method.
const offers: [number, string, number, number, number, string][] = [
  [101, '39.90', 2, 62, 100, 'default'],
  [111, '29.90', 3, 35, 80, 'verify'],
  [102, '259.00', 1, 19, 20, 'default'],
  [115, '12.50', 0, 48, 200, 'exchange'],
  [104, '29.90', 2, 50, 50, 'default'],
  [108, '19.90', 2, 12, 60, 'default'],
  [118, '0.00', 1, 240, 300, 'link'],
  [116, '45.00', 0, 9, 40, 'page'],
  [109, '329.00', 1, 7, 30, 'default'],
  [121, '49.90', 2, 66, 120, 'default'],
  [133, '35.90', 2, 28, 90, 'default'],
  [139, '26.80', 0, 15, 70, 'default'],
]
/** Goods of the flash sale. All sessions share the same stock. */
const sale = seeded(() => ({
  items: offers.map(([goods_id, seckill_price, sum_num, order_num, sum_stock, way], index) => ({
    seckill_id: index + 1,
    goods_id,
    way,
    skuList: findGoods(goods_id)!.detail.skuList.map(
      ({ sku_id, sku_name, sku_image, sku_spec_format, price }) => ({
        sku_id,
        sku_name,
        sku_image,
        sku_spec_format,
        price,
        seckill_price,
        sum_num,
        order_num,
        sum_stock,
      }),
    ),
  })),
}))
/**
 * Price, limit, sold count and stock of an offer are copied to each SKU, so sales are counted per
 * SKU from then on.
 */
export type SeckillItem = (typeof sale.items)[number]
/**
 * Returns the stored item itself, so changes to its SKUs take effect for everyone. The SKU is only
 * looked at if no `seckill_id` is given. The result is undefined if nothing matches.
 */
export const findItem = (seckill_id: unknown, sku_id?: unknown) =>
  sale.items.find(item =>
    seckill_id
      ? item.seckill_id === Number(seckill_id)
      : item.skuList.some(sku => sku.sku_id === Number(sku_id)),
  )

/**
 * Combines the item with the texts and picture of its goods. `defaultSku` is the first SKU, so the
 * list shows its price and its sold count.
 */
function goodsRow({ seckill_id, goods_id, skuList }: SeckillItem): api.SeckillGoodsRow {
  const {
    goods_name: name,
    sub_title,
    unit,
    goods_cover_thumb_mid,
  } = findGoods(goods_id)!.detail.goods
  return {
    seckill_id,
    name,
    sub_title,
    unit,
    goods_cover_thumb_small: goods_cover_thumb_mid,
    defaultSku: skuList[0],
  }
}

const visitor = { visitor: true } as const
const banner = picture('banner', '⏰🎁', '整点开抢', '每天五场，好物低至五折')
// The names in double braces are the placeholders listed by the keyword endpoint below. The goods
// detail sends the matching values under the same keys in `share_keyword`.
answer<typeof api.getSeckillConfig>(
  'GET /seckill/config',
  () => ({
    active_desc:
      '1. 每天五场，到点开抢，售完即止。\n2. 限购商品以每个账号计。\n3. 秒杀商品不与优惠券同享。',
    adv_image: banner,
    title: '{{秒杀价}}元抢{{商品名称}}',
    desc: '原价{{原价}}元，手慢无',
  }),
  visitor,
)
answer<typeof api.getShareKeywords>(
  'GET /seckill/getShareKeyword',
  () => ({ name: '商品名称', seckill_price: '秒杀价', price: '原价' }),
  visitor,
)
// Passes the function itself, so the statuses are computed for each request.
answer<typeof api.getSessions>('GET /seckill/time', sessions, visitor)
answer<typeof api.getSessionGoods>(
  'GET /seckill/timeGoods/:id',
  ({ params, page }) => {
    const { id, status } = findSession(params.id)
    // The running session offers all items, the others a section of five, so that their lists
    // differ. ID 1 shows items 2 to 6, and ID 5 shows items 6 to 10.
    return page((status === 2 ? sale.items : sale.items.slice(id, id + 5)).map(goodsRow))
  },
  visitor,
)
answer<typeof api.getSeckillGoodsDetail>(
  'GET /seckill/goods/detail',
  ({ params: { seckill_id, sku_id, time_id } }) => {
    const item = findItem(seckill_id, sku_id)
    // An unknown item is answered with an empty list, whereas an unknown session is refused.
    if (!item) return []
    const row = goodsRow(item)
    const { goods, goodsSpec, service } = findGoods(item.goods_id)!.detail
    // Falls back to the first SKU if none was requested or if the requested one isn't part of the
    // item.
    const defaultSku = item.skuList.find(sku => sku.sku_id === Number(sku_id)) ?? item.skuList[0]
    // `defaultSku` follows the spread to replace the first SKU from `goodsRow` with the chosen
    // one. The layout is read from `designs` at request time, so it may be registered further
    // down.
    return {
      ...row,
      defaultSku,
      skuList: item.skuList,
      goods: { goods_desc: goods.goods_desc },
      goodsSpec,
      service,
      goods_image_thumb_big: goods.goods_image.split(','),
      seckill_time: findSession(time_id),
      share_keyword: {
        name: row.name,
        seckill_price: defaultSku.seckill_price,
        price: defaultSku.price,
      },
      cover: row.goods_cover_thumb_small,
      diy_detail_info: toDiyPage(designs.DIY_SECKILL_GOODS_DETAIL),
    }
  },
  visitor,
)

// ---- page layouts ----

Object.assign(namedPictures, {
  'seckill/goods/icon': '🔥',
  'seckill/goods/icon1': '🔥',
  'seckill/goods/nav-left': '#fff #fff',
  'seckill/goods/nav-center': '#fff #fff',
  'seckill/goods/nav-right': '#fff #fff',
  list_progress: '#f03a17 #d92b0d',
  list_end: '#85878c #76787d',
  list_not_started: '#12966a #0a8259',
  exchange_bg: '#ffe9e2 #fff5f1',
})

const root = '/addon/seckill/pages/'
const link = (page: string) => ({ name: 'DIY_LINK', title: '限时秒杀', url: root + page })
/**
 * The settings come last and override the default margin and corners.
 */
const block = (componentName: string, settings: object = {}) => ({
  componentName,
  margin: { top: 0, bottom: 10, both: 12 },
  topRounded: 8,
  bottomRounded: 8,
  ...settings,
})
/**
 * The merge in `block` is shallow, so `margin` has to name all its sides and not just the changed
 * one.
 */
const edgeToEdge = { margin: { top: 0, bottom: 10, both: 0 }, topRounded: 0 }
const advert = (imageUrl: string, page: string) =>
  block('ImageAds', { list: [{ imageUrl, imgWidth: 710, imgHeight: 300, link: link(page) }] })
/**
 * The title serves as the ID too, so titles must differ within one group of entries.
 */
const entries = (...rows: [title: string, emoji: string, page: string][]) =>
  block('GraphicNav', {
    componentStartBgColor: '#fff',
    rowCount: 4,
    imageSize: 44,
    list: rows.map(([title, emoji, page]) => ({
      id: title,
      title,
      imageUrl: picture('icon', emoji),
      imgWidth: 96,
      imgHeight: 96,
      link: link(page),
    })),
  })
/**
 * Stores a layout under its name, with the content as JSON text. Blocks get IDs from the page and
 * their position, such as 720-0. With `hasBars` false, the page shows neither the status bar nor
 * the tab bar.
 */
function design(name: string, id: number, title: string, hasBars: boolean, blocks: object[]) {
  const global = {
    title,
    pageStartBgColor: '#f6f6f6',
    topStatusBar: { isShow: hasBars, bgColor: '#f6f6f6', textColor: '#333' },
    bottomTabBar: { isShow: hasBars, designNav: { key: 'seckill' } },
  }
  designs[name] = {
    id,
    title,
    mode: 'diy',
    value: JSON.stringify({
      global,
      value: blocks.map((block, index) => ({ id: `${id}-${index}`, ...block })),
    }),
  }
}
// The adverts repeat prices and IDs from the offers as fixed text: item 1 at 39.9 and item 3 at
// 259. Changing or reordering the offers means changing these lines as well.
design('DIY_SECKILL_INDEX', 720, '限时秒杀', true, [
  advert(banner, 'goods/list'),
  entries(
    ['今日秒杀', '⏰', 'goods/list'],
    ['夜宵场', '🌙', 'goods/list?time_id=5'],
    ['秒杀订单', '🧾', 'order/list'],
    ['退款售后', '💸', 'refund/list'],
  ),
  block('Text', {
    text: '本场爆款',
    font: { size: 16, weight: 'bold' },
    more: { text: '更多', link: link('goods/list') },
  }),
  advert(picture('banner', '🍵', '高山云雾绿茶', '秒杀价 39.9 元'), 'goods/detail?seckill_id=1'),
  advert(picture('banner', '🎧', '无线降噪耳机', '秒杀价 259 元'), 'goods/detail?seckill_id=3'),
])
// The `status` values in these links are those that `orderReply` sends, so 0 is 待付款 and 2 is 已完成.
design('DIY_SECKILL_MEMBER_INDEX', 721, '我的秒杀', true, [
  block('MemberInfo', {
    componentStartBgColor: '#ff7a45',
    componentEndBgColor: '#d92b0d',
    componentGradientAngle: 'to right',
    textColor: '#fff',
  }),
  entries(
    ['全部订单', '🧾', 'order/list'],
    ['待付款', '💳', 'order/list?status=0'],
    ['已完成', '🎉', 'order/list?status=2'],
    ['退款售后', '💸', 'refund/list'],
  ),
  advert(banner, 'goods/list'),
])
// The first and the last block run from edge to edge, and the two between them keep the default
// margin.
design('DIY_SECKILL_GOODS_DETAIL', 722, '商品详情', false, [
  block('SeckillGoodsDetailBasicInfo', edgeToEdge),
  block('SeckillGoodsDetailPurchaseService'),
  block('SeckillGoodsDetailDesc'),
  block('SeckillGoodsDetailBottom', edgeToEdge),
])
// The key must equal the one in `designNav`, by which the layouts refer to their tab bar.
tabbars.push({
  key: 'seckill',
  value: {
    textColor: '#606266',
    textHoverColor: '#d92b0d',
    list: [
      ['首页', '🏠', 'index'],
      ['我的', '👤', 'member/index'],
    ].map(([text, emoji, page]) => ({
      text,
      link: link(page),
      iconPath: picture('icon', emoji),
      iconSelectPath: picture('icon', emoji),
    })),
  },
})
