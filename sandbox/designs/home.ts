/*
 * Builds two pages and stores them in `designs`: the start page, and a store offer page that the
 * start page links to. The start page opens with banners, notices and icon links, then lists the
 * app's pages from `screenGroups`, one card for each group. Both pages take their block ids from
 * the same counter, so the order in which they are built matters. Everything runs once, when the
 * module loads.
 */
import type { DiyGlobal, DiyItem } from '../../src/api/diy'
import { picture } from '../pictures'
import { designs } from './index'
import { screenGroups } from './screens'

let blockCount = 0
function block(componentName: string, settings: Omit<DiyItem, 'id' | 'componentName'>): DiyItem {
  // The counter is never reset. The start page takes home-1 to home-4 for its fixed blocks and two
  // more for each group, and the offer page goes on from there: with three groups, its first block
  // is home-11.
  blockCount++
  return {
    id: `home-${blockCount}`,
    componentName,
    margin: { top: 0, bottom: 10, both: 12 },
    ...settings,
  }
}
const link = (title: string, url: string) => ({ name: 'DIY_LINK', title, url })
const box = { componentStartBgColor: '#fff', topRounded: 9, bottomRounded: 9 }

/**
 * The url is the id, so two entries in one list must not lead to the same page. The label object
 * is present even without a text; then `control` is false, and it is true as soon as a text is
 * passed.
 */
const entry = (title: string, emoji: string, url: string, label = '') => ({
  id: url,
  title,
  imageUrl: picture('icon', emoji),
  imgWidth: 96,
  imgHeight: 96,
  label: {
    control: !!label,
    text: label,
    textColor: '#fff',
    bgColorStart: '#ff7a45',
    bgColorEnd: '#ff2e2e',
  },
  link: link(title, url),
})

/**
 * The url is the id here too, so slides in one list need different targets. The link title is the
 * same for all slides.
 */
const slide = (imageUrl: string, url: string) => ({ id: url, imageUrl, link: link('活动', url) })
const notice = (title: string, url: string) => ({ id: url, title, link: link(title, url) })

/**
 * Each group gives two blocks, which is why `flatMap` is used. They look like one card: the title
 * has the rounded top and no bottom margin, the links have the rounded bottom, and their top
 * margin of -6 pulls them up against the title. Inside `links.map`, the parameter `link` hides the
 * helper of that name, and the whole link object is passed on as it is.
 */
const value: DiyItem[] = [
  block('ImageAds', {
    margin: { top: 6, bottom: 10, both: 12 },
    topRounded: 9,
    bottomRounded: 9,
    imageHeight: 148,
    list: [
      slide(
        picture('banner', '👗👠', '夏日衣橱', '当季新款，低至五折'),
        '/addon/shop/pages/discount/list',
      ),
      slide(
        picture('banner', '🧧🎁', '新人见面礼', '首单立减，礼包等你拆'),
        '/addon/shop/pages/newcomer/list',
      ),
    ],
  }),
  block('Notice', {
    ...box,
    text: '公告',
    list: [
      notice('新人首单立减，点此领取优惠券', '/addon/shop/pages/coupon/list'),
      notice('会员日积分兑好礼', '/addon/shop/pages/point/index'),
    ],
  }),
  block('GraphicNav', {
    ...box,
    rowCount: 4,
    imageSize: 44,
    aroundRadius: 14,
    list: [
      entry('首页', '🛍️', '/addon/shop/pages/goods/cart', '热门'),
      entry('限时秒杀', '⏰', '/addon/seckill/pages/index'),
      entry('优惠券列表', '🎟️', '/addon/shop/pages/coupon/list'),
      entry('积分商城', '🪙', '/addon/shop/pages/point/index'),
      entry('电影', '🎬', '/addon/movie/pages/movieHot/index'),
      entry('寄快递', '🚚', '/addon/express_delivery/pages/express_delivery/index'),
      entry('订单列表', '🧾', '/addon/shop/pages/order/list'),
      entry('门店活动', '🏪', '/app/pages/index/diy?id=110'),
    ],
  }),
  block('Text', {
    text: '全部页面',
    subTitle: '这里可以打开应用的每一个页面',
    font: { size: 18, weight: 'bold' },
    margin: { top: 6, bottom: 0, both: 0 },
  }),
  // One card per area of the app: the area's name, then links to its pages.
  ...screenGroups.flatMap(({ title, links }) => [
    block('Text', {
      text: title,
      font: { size: 15, weight: 'bold' },
      componentStartBgColor: '#fff',
      topRounded: 9,
      margin: { top: 0, bottom: 0, both: 12 },
    }),
    block('GraphicNav', {
      componentStartBgColor: '#fff',
      bottomRounded: 9,
      mode: 'text',
      rowCount: 3,
      margin: { top: -6, bottom: 10, both: 12 },
      list: links.map(link => ({ id: link.url, title: link.title, link: link })),
    }),
  ]),
]

/**
 * This name and `value` become the keys of the stored JSON through shorthand properties, so
 * renaming either constant would change the layout's format.
 */
const global: DiyGlobal = {
  title: '岚栖优选',
  pageStartBgColor: '#ffe3da',
  pageEndBgColor: '#f6f6f6',
  pageGradientAngle: 'to bottom',
  topStatusBar: {
    isShow: true,
    style: 'style-3',
    bgColor: 'transparent',
    textColor: '#333',
    placeholder: '搜索商品',
  },
  copyright: { isShow: true, textColor: '#999' },
  bottomTabBar: { isShow: true, designNav: { title: '首页', key: 'app' } },
}

/**
 * Pairs of heading and text for the offer page, turned into an `h3` and a `p` each. They are
 * joined with an empty separator, since the default one would put commas between them.
 */
const rules = [
  ['活动时间', '即日起至本月底，每天 10:00 至 22:00。'],
  ['参与方式', '点击领取优惠券，到店出示后由店员核销。'],
  ['使用说明', '每人限领一次，可与会员积分叠加使用，不可兑换现金。'],
]
// The id must stay 110, because the last icon link on the start page opens this page with
// `id=110`.
designs.offer = {
  id: 110,
  title: '门店活动',
  value: JSON.stringify({
    global: {
      title: '门店活动',
      topStatusBar: { isShow: true, style: 'style-4', bgColor: '#fff', textColor: '#333' },
      popWindow: {
        show: true,
        isAlways: true,
        imageUrl: picture('cover', '🎁', '到店有礼', '领一张券，满百减二十'),
        link: link('领优惠券', '/addon/shop/pages/coupon/list'),
      },
    },
    value: [
      block('Notice', {
        position: 'top_fixed',
        componentStartBgColor: '#fff7e6',
        margin: { top: 0, bottom: 0, both: 0 },
        list: [notice('活动期间每人限领一次', '/addon/shop/pages/coupon/list')],
      }),
      block('ImageAds', {
        imageHeight: 148,
        list: [
          slide(
            picture('banner', '🏪🎈', '门店欢乐周', '每天 10 点到 22 点'),
            '/addon/shop/pages/nearby/index',
          ),
        ],
      }),
      block('RichText', {
        ...box,
        html: rules.map(([title, text]) => `<h3>${title}</h3><p>${text}</p>`).join(''),
      }),
    ],
  }),
}
designs.DIY_INDEX = { id: 100, title: '首页', value: JSON.stringify({ global, value }) }
