/*
 * Builds one long page that shows the general page blocks in many of their styles, followed by the
 * goods blocks and the form fields from the neighbouring modules. Small helpers make pictures,
 * links and blocks with default settings, and `value` calls them while the module loads. The
 * finished list is then numbered, joined with the imported lists and stored as JSON in
 * `designs.blocks`. Helpers and shared entries must be declared above `value`, since it uses them
 * at once.
 */
import type { DiyEntry, DiyItem } from '../../src/api/diy'
import { picture } from '../pictures'
import { formItems } from './form'
import { goodsBlocks } from './goods'
import { designs } from './index'

/**
 * Default look of a block here. `block` spreads it before the caller's settings, so a setting
 * replaces the default as a whole: a new `margin` must give all three values, as nothing is merged
 * inside it.
 */
const box = {
  margin: { top: 0, bottom: 10, both: 12 },
  componentStartBgColor: '#fff',
  topRounded: 9,
  bottomRounded: 9,
}
const block = (componentName: string, settings: Omit<DiyItem, 'id' | 'componentName'> = {}) => ({
  componentName,
  ...box,
  ...settings,
})
/**
 * Section title between groups of blocks. It overrides the white background and the margin of
 * `box` but keeps its rounded corners.
 */
const heading = (text: string) =>
  block('Text', {
    text,
    font: { size: 14, weight: 'bold' },
    componentStartBgColor: '',
    margin: { top: 4, bottom: 0, both: 4 },
  })
const link = (url: string) => ({ name: 'DIY_LINK', url })

const coupons = link('/addon/shop/pages/coupon/list')
const cart = link('/addon/shop/pages/goods/cart')
/**
 * Makes a wide picture entry that leads to the coupon list unless the caller passes another link.
 * It has no `id`, which lets the hot area block spread it straight into its own settings without
 * touching the block's id.
 */
const banner = (emoji: string, title: string, line: string, to = coupons): DiyEntry => ({
  imageUrl: picture('banner', emoji, title, line),
  imgWidth: 710,
  imgHeight: 300,
  link: to,
})
/**
 * Overrides come last, so they can also remove a default: `link: undefined` replaces the cart
 * link, and JSON.stringify then leaves the key out. The first picture of the picture show uses
 * this to have no link.
 */
const goods = (emoji: string, overrides: DiyEntry = {}): DiyEntry => ({
  imageUrl: picture('goods', emoji),
  imgWidth: 340,
  imgHeight: 340,
  link: cart,
  ...overrides,
})
/**
 * The title doubles as the id, so titles must differ within one list. Overrides are applied last
 * and may replace the cart link, as the floating buttons do.
 */
const entry = (title: string, emoji: string, overrides: DiyEntry = {}): DiyEntry => ({
  id: title,
  title,
  imageUrl: picture('icon', emoji),
  imgWidth: 96,
  imgHeight: 96,
  link: cart,
  ...overrides,
})

/**
 * Ten entries shared by the navigation blocks, so each layout is seen with the same content;
 * shorter ones take the first three or four with `slice`. Only the first entry has a label, which
 * shows labelled and plain entries side by side.
 */
const services = [
  entry('超市', '🛒', {
    label: {
      control: true,
      text: '热门',
      textColor: '#fff',
      bgColorStart: '#ff7a45',
      bgColorEnd: '#ff2e2e',
    },
  }),
  entry('鲜花', '🌷'),
  entry('蛋糕', '🎂'),
  entry('电影', '🎬'),
  entry('加油', '⛽'),
  entry('洗衣', '🧺'),
  entry('家政', '🧹'),
  entry('门票', '🎟️'),
  entry('快递', '🚚'),
  entry('话费', '📱'),
]
/**
 * Pictures are passed as separate arguments and keep their order in `list`. The white background
 * of `box` is overridden for the whole group, so a change here affects each cube mode below.
 */
const cube = (mode: string, ...pictures: DiyEntry[]) =>
  block('RubikCube', { mode, imageGap: 4, list: pictures, componentStartBgColor: '' })
/**
 * These four objects are reused in several blocks. That works because nothing changes them and
 * JSON.stringify writes a separate copy at each use. The second active cube pairs them by index
 * with four titles, so adding a title there needs another tile here.
 */
const tiles = ['🎧', '📷', '👕', '💡'].map(icon => goods(icon))

/**
 * Blocks appear in array order, and the `map` at the end numbers them from block-0, so inserting
 * one shifts the ids after it. Numbering by position is needed because component names repeat,
 * such as the many 'GraphicNav' blocks. The sign-up tab opens form 102, which must stay the id of
 * that form. For the floating buttons, `margin: undefined` drops the margin of `box`, and the
 * corner name sets the rest: 'upperLeft' gives offset 70 and 'style-1', 'lowerRight' gives offset
 * 0 and 'style-2'.
 */
const value = [
  block('CarouselSearch', {
    margin: { top: 0, bottom: 10, both: 0 },
    topRounded: 0,
    componentStartBgColor: '#ff7a45',
    componentEndBgColor: '#ffe3da',
    componentGradientAngle: 'to bottom',
    textColor: '#fff',
    topElementRounded: 9,
    bottomElementRounded: 9,
    search: { text: '搜一搜想要的好物' },
    tabs: [
      { title: '推荐' },
      { title: '首页', link: link('/app/pages/index/index') },
      { title: '报名', link: link('/app/pages/index/diy_form?id=102') },
    ],
    swiper: { indicatorStyle: 'style-2', indicatorAlign: 'right' },
    list: [
      banner('🎁🌷', '春日焕新', '全场满三件包邮'),
      banner('🎪🎈', '周末市集', '好物不停', cart),
    ],
  }),
  block('Notice', {
    text: '公告',
    list: [
      {
        title: '春季上新，满三件包邮',
        content: '春季上新\n即日起至月底，全场满三件包邮。偏远地区除外。',
      },
      { title: '新人专享优惠券已到账', link: coupons },
    ],
  }),
  block('Notice', {
    imageUrl: picture('icon', '📣'),
    scrollWay: 'marquee',
    list: [{ title: '门店周末延长营业至二十二点，欢迎到店自提，凭会员码另享九五折。' }],
  }),

  heading('会员'),
  block('MemberInfo', {
    componentStartBgColor: '#ff7a45',
    componentEndBgColor: '#d92b0d',
    componentGradientAngle: 'to right',
    textColor: '#fff',
  }),
  ...['style-1', 'style-4', 'style-5'].map(style =>
    block('MemberLevel', { style, componentStartBgColor: '' }),
  ),
  block('ShopMemberInfo', { componentStartBgColor: '#ffe0d6', componentEndBgColor: '#fff5f1' }),
  block('ShopOrderInfo'),
  block('UserCard'),

  heading('优惠券'),
  ...['style-1', 'style-2', 'style-3', 'style-4'].map(style =>
    block('GoodsCoupon', { style, num: 6 }),
  ),
  heading('商品与资讯'),
  ...['style-2', 'style-3', 'style-4'].map(headStyle =>
    block('ManyGoodsList', {
      headStyle,
      num: 2,
      componentStartBgColor: '',
      list: [
        { title: '数码', desc: '新品到店', goods_category: 6 },
        { title: '食品', desc: '产地直供', goods_category: 7 },
        { title: '童装', desc: '柔软安心', goods_category: 4 },
      ],
    }),
  ),
  block('Article', { num: 3 }),

  heading('图文导航'),
  block('GraphicNav', {
    layout: 'horizontal',
    mode: 'graphic',
    showStyle: 'fixed',
    rowCount: 5,
    list: services,
  }),
  block('GraphicNav', {
    layout: 'horizontal',
    mode: 'graphic',
    showStyle: 'singleSlide',
    rowCount: 4,
    aroundRadius: 20,
    list: services,
  }),
  block('GraphicNav', {
    layout: 'horizontal',
    mode: 'graphic',
    showStyle: 'pageSlide',
    rowCount: 4,
    pageCount: 2,
    list: services,
    swiper: { indicatorStyle: 'style-2' },
  }),
  block('GraphicNav', {
    layout: 'vertical',
    mode: 'graphic',
    showStyle: 'fixed',
    imageSize: 22,
    list: services.slice(0, 3),
  }),
  block('GraphicNav', {
    layout: 'horizontal',
    mode: 'text',
    showStyle: 'fixed',
    rowCount: 4,
    list: services.slice(0, 4),
  }),

  block('Text', {
    text: '本周精选',
    subTitle: '每周一更新',
    font: { size: 16, weight: 'bold', color: '#333' },
    more: { text: '更多', link: cart },
  }),
  block('Text', {
    text: '好物不必贵',
    textAlign: 'center',
    font: { size: 20, weight: 'bold', color: '#d92b0d' },
    link: coupons,
  }),
  block('ImageAds', { list: [banner('🏷️', '清仓特卖', '最后三天，低至三折')] }),
  block('ImageAds', {
    imageHeight: 110,
    list: [
      banner('☀️🕶️', '夏日出游', '防晒装备一次备齐'),
      banner('☂️🥾', '雨天也出门', '防水好物八折起', cart),
    ],
    swiper: { interval: 3, indicatorActiveColor: '#fff' },
  }),

  heading('活动魔方'),
  block('ActiveCube', {
    text: '限时活动',
    subTitle: '每日十点开抢',
    list: [
      {
        title: '秒杀专场',
        subTitle: '低至五折',
        button: '去抢购',
        imageUrl: picture('goods', '⏰'),
        link: link('/addon/seckill/pages/index'),
      },
      {
        title: '领券中心',
        subTitle: '满百减二十',
        button: '去领取',
        imageUrl: picture('goods', '🎟️'),
        bgColorStart: '#fff3d6',
        bgColorEnd: '#fffaf0',
        link: coupons,
      },
    ],
  }),
  block('ActiveCube', {
    style: 'style-2',
    list: ['新品', '榜单', '清仓', '拼团'].map((title, index) => ({
      ...tiles[index],
      title,
      subTitle: '去看看',
    })),
  }),

  heading('图片魔方'),
  cube('row1-of2', ...tiles),
  cube('row1-of3', ...tiles),
  cube('row1-of4', ...tiles),
  cube(
    'row2-lt-of2-rt',
    banner('👟', '跑步季', '缓震新品'),
    banner('👗', '连衣裙', '三件七折'),
    banner('🎒', '开学季', '轻便护脊'),
    banner('⌚', '智能穿戴', '限时直降'),
  ),
  cube('row1-lt-of2-rt', ...tiles),
  cube('row1-tp-of2-bm', banner('🪴', '绿意到家', '一盆好心情'), ...tiles),
  cube('row1-lt-of1-tp-of2-bm', ...tiles),

  heading('图片展示'),
  block('PictureShow', {
    list: [goods('🖼️', { title: '点开看大图', link: undefined }), goods('🛋️', { title: '客厅' })],
    topElementRounded: 6,
    bottomElementRounded: 6,
  }),
  block('PictureShow', { style: 'style-2', list: [...tiles, ...tiles] }),
  block('HotArea', {
    ...banner('🗺️', '附近好店', '左边购物，右边领券'),
    link: undefined,
    list: [
      { title: '左侧热区', left: 0, top: 0, width: 50, height: 100, link: cart },
      { title: '右侧热区', left: 50, top: 0, width: 50, height: 100, link: coupons },
    ],
  }),

  ...['solid', 'dashed'].map(borderStyle =>
    block('HorzLine', { borderStyle, borderColor: '#bbb' }),
  ),
  block('HorzBlank', {
    height: 24,
    componentEndBgColor: '#ffe3da',
    componentGradientAngle: 'to right',
  }),
  block('Cps', {
    style: 'style-2',
    componentStartBgColor: '',
    componentBgColor: '#e8f4ff',
    bottomRounded: 0,
  }),
  block('RichText', {
    html: `<h3>关于我们</h3><p>挑<b>好物</b>，也挑<span style="color:#d92b0d">好价</span>。</p><img src="${picture('banner', '🏪', '关于岚栖', '挑好物，也挑好价')}">`,
  }),

  ...['upperLeft', 'upperRight', 'lowerLeft', 'lowerRight'].map(corner =>
    block('FloatBtn', {
      margin: undefined,
      corner,
      offset: corner.startsWith('upper') ? 70 : 0,
      aroundRadius: 20,
      style: corner.startsWith('lower') ? 'style-2' : 'style-1',
      list: [entry('客服', corner.endsWith('Left') ? '🎧' : '🎁', { link: coupons })],
    }),
  ),
].map((item, index) => ({ id: `block-${index}`, ...item }))

// The three lists can share one page because their ids have different prefixes: block-, goods- and
// Form. Importing the form list also registers the three forms, as that module adds them to
// `designs` when it loads.
designs.blocks = {
  id: 101,
  title: '装修组件',
  value: JSON.stringify({
    global: {
      title: '装修组件',
      pageStartBgColor: '#f6f6f6',
      topStatusBar: { isShow: true, bgColor: '#fff', textColor: '#333' },
      copyright: { isShow: true, textColor: '#999' },
    },
    value: [...value, ...goodsBlocks, ...formItems],
  }),
}
