import { pageTable, type BarButton, type PageEntry, type PageStyle, type WindowStyle } from './pages'

export interface NavigationBar {
  type: 'default'
  titleText?: string
  style?: 'custom'
  backgroundColor?: string
  titleColor?: string
  buttons?: BarButton[]
}

export interface RouteMeta extends WindowStyle {
  /** The page path without a leading slash. */
  route: string
  navigationBar: NavigationBar
  isNative: boolean
  isQuit?: boolean
  isEntry?: boolean
  isTabBar?: boolean
  tabBarIndex?: number
  titleNView?: false
}

export interface RouteEntry {
  path: string
  meta: RouteMeta
}

/** Page titles by language; an empty text is a title without words. */
export const titleTable: Record<string, Record<string, string>> = {
  'zh-Hans': {
    'pages.index.index': '',
    'pages.index.close': '站点已关闭',
    'pages.index.nosite': '站点不存在',
    'pages.index.develop': '开发环境配置',
    'pages.index.diy': '',
    'pages.index.diy_form': '',
    'pages.index.diy_form_result': '',
    'pages.index.diy_form_detail': '表单详情',
    'pages.article.list': '资讯中心',
    'pages.article.detail': '文章详情',
    'pages.auth.index': '登录',
    'pages.auth.agreement': '协议',
    'pages.auth.bind': '绑定手机号',
    'pages.auth.login': '登录',
    'pages.auth.register': '注册',
    'pages.auth.resetpwd': '找回密码',
    'pages.auth.verification': '登录',
    'pages.auth.first-register': '激活账号',
    'pages.auth.login-resetpwd': '重置登录密码',
    'pages.auth.login-sms': '短信登录',
    'pages.auth.login-account': '密码登录',
    'pages.member.account': '会员账户',
    'pages.member.account_edit': '',
    'pages.member.address': '收货地址',
    'pages.member.address_edit': '编辑收货地址',
    'pages.member.apply_cash_out': '申请提现',
    'pages.member.balance': '我的余额',
    'pages.member.point': '我的积分',
    'pages.member.point_detail': '积分明细',
    'pages.member.level': '会员等级',
    'pages.member.sign_in': '我的签到',
    'pages.member.cash_out': '提现记录',
    'pages.member.cash_out_detail': '提现详情',
    'pages.member.commission': '我的佣金',
    'pages.member.detailed_account': '流水明细',
    'pages.member.index': '',
    'pages.member.personal': '个人资料',
    'pages.member.personal_form': '个人资料',
    'pages.member.contact': '客服',
    'pages.pay.browser': '支付',
    'pages.pay.result': '',
    'pages.setting.index': '设置',
    'pages.verify.index': '核销台',
    'pages.verify.verify': '核销',
    'pages.verify.detail': '核销详情',
    'pages.verify.record': '核销记录',
    'pages.friendspay.share': '找朋友帮忙付',
    'pages.friendspay.money': '',
    'pages.webview.index': '',
    'pages.weapp.order_shipping': '订单详情',
    'cms.pages.list': '资讯中心',
    'cms.pages.detail': '文章详情',
    'shop.pages.goods.search': '搜索',
    'shop.pages.goods.cart': '购物车',
    'shop.pages.goods.collect': '商品收藏',
    'shop.pages.goods.browse': '我的足迹',
    'shop.pages.goods.category': '商品分类',
    'shop.pages.goods.detail': '商品详情',
    'shop.pages.goods.list': '商品列表',
    'shop.pages.goods.rank': '排行榜',
    'shop.pages.member.index': '个人中心',
    'shop.pages.member.my_coupon': '我的优惠券',
    'shop.pages.switch.index': '切换账号',
    'shop.pages.order.list': '订单列表',
    'shop.pages.order.detail': '订单详情',
    'shop.pages.order.payment': '待付款订单',
    'shop.pages.evaluate.order_evaluate': '商品评价',
    'shop.pages.evaluate.order_evaluate_view': '商品评价',
    'shop.pages.evaluate.list': '评价列表',
    'shop.pages.coupon.list': '优惠券列表',
    'shop.pages.coupon.detail': '优惠券详情',
    'shop.pages.discount.list': '限时折扣',
    'shop.pages.refund.list': '退款列表',
    'shop.pages.refund.detail': '退款详情',
    'shop.pages.refund.apply': '申请退款',
    'shop.pages.refund.edit_apply': '编辑退款信息',
    'shop.pages.refund.log': '协商记录',
    'shop.pages.point.index': '积分商城',
    'shop.pages.point.list': '积分商品列表',
    'shop.pages.point.detail': '积分商品详情',
    'shop.pages.point.payment': '待付款订单',
    'shop.pages.point.order_list': '积分兑换记录',
    'shop.pages.newcomer.list': '新人专享',
    'shop.pages.pay.index': '待支付',
    'shop.pages.pay.result': '',
    'saas_common.pages.hello_world.index': '岚栖优选',
    'sow_community.pages.search': '搜索',
    'sow_community.pages.sow_show': '种草秀',
    'sow_community.pages.topic_list': '话题列表',
    'sow_community.pages.image.detail': '内容详情',
    'sow_community.pages.video.detail': '内容详情',
    'sow_community.pages.sell_goods': '带货专区',
    'cjszr.pages.home.index': '数字人',
    'cjszr.pages.hello_world.index': '数字人',
  },
  en: {
    'pages.index.index': 'Index',
    'pages.article.list': 'Information Center',
    'pages.article.detail': 'Information detail',
    'pages.auth.bind': 'Bind Mobile',
    'pages.auth.login': 'Login',
    'pages.auth.register': 'Register',
    'pages.auth.resetpwd': 'Retrieve password',
    'pages.member.index': 'My',
    'pages.setting.index': 'Settings',
  },
}

const fallbackLocale = 'zh-Hans'

/** The text to show for a page's title, which may be a key between two "%". */
export function resolveTitle(titleText: string | undefined, language: string): string {
  const key = titleText?.match(/^%(.+)%$/)?.[1]
  if (!key) return titleText ?? ''
  const locale = language.startsWith('zh') ? 'zh-Hans' : language
  return titleTable[locale]?.[key] ?? titleTable[fallbackLocale]?.[key] ?? ''
}

function toWindow(pageStyle: PageStyle) {
  const {
    navigationBarTitleText: titleText,
    navigationStyle: style,
    navigationBarBackgroundColor: backgroundColor,
    navigationBarTextStyle: textStyle,
    titleNView,
    ...window
  } = pageStyle
  // a key that is absent, not undefined, lets the global style show through when the two are merged
  const navigationBar: NavigationBar = {
    type: 'default',
    ...(titleText !== undefined && { titleText }),
    ...(style && { style }),
    ...(backgroundColor && { backgroundColor }),
    ...(textStyle && { titleColor: textStyle === 'white' ? '#ffffff' : '#000000' }),
    ...titleNView,
  }
  return { ...window, ...(titleNView === false && { titleNView }), navigationBar }
}

const { pages, subPackages, globalStyle, tabBar } = pageTable

const allPages = pages.concat(...subPackages.map(({ pages }) => pages))

const routes = new Map<PageEntry, RouteEntry>()
/** Made when its page is first opened. */
function routeOf(page: PageEntry): RouteEntry {
  const { route } = page
  if (!routes.has(page)) {
    const tabBarIndex = tabBar.list.findIndex(tab => tab.pagePath === route)
    const meta = {
      route,
      ...(tabBarIndex >= 0 && { isQuit: true, isTabBar: true, tabBarIndex }),
      ...(page === pages[0] && { isEntry: true }),
      ...toWindow(page.style),
      isNative: !page.layout,
    }
    routes.set(page, { path: `/${route}`, meta })
  }
  return routes.get(page)!
}

/** Every page of the app, in the order of the page table. */
export const routeTable: RouteEntry[] = /* @__PURE__ */ allPages.map(routeOf)

/** The entry of a page path, given with or without its leading slash. */
export function findRoute(path: string): RouteEntry | undefined {
  const route = path.replace(/^\//, '')
  const page = allPages.find(page => page.route === route)
  return page && routeOf(page)
}

const qqMapKey: string = import.meta.env.VITE_QQ_MAP_KEY ?? ''

export const runtimeConfig = {
  pages: /* @__PURE__ */ allPages.map(({ route }) => route),
  globalStyle: { ...toWindow(globalStyle), isNative: false },
  nativePage: { layoutDirection: 'column' },
  renderer: 'auto',
  appname: '岚栖优选',
  splashscreen: { alwaysShowBeforeRender: true, autoclose: true },
  entryPagePath: pages[0].path,
  entryPageQuery: '',
  realEntryPagePath: '',
  /** In milliseconds, for whatever sets no time-out of its own. */
  networkTimeout: { request: 60000, connectSocket: 60000, uploadFile: 60000, downloadFile: 60000 },
  tabBar: {
    position: 'bottom',
    ...tabBar,
    borderStyle: 'black',
    blurEffect: 'none',
    fontSize: '10px',
    iconWidth: '24px',
    spacing: '3px',
    height: '50px',
    selectedIndex: 0,
    shown: true,
  },
  fallbackLocale,
  locales: titleTable,
  darkmode: false,
  themeConfig: {},
  qqMapKey,
}

/** Settings of the web build. */
export const siteConfig = {
  router: { mode: 'history', base: '/wap/' },
  sdkConfigs: { maps: { qqmap: { key: '' } } },
  async: { loading: '', error: '', delay: 0, timeout: 3000 },
  title: '岚栖优选',
}

/** The pages that only a member may see, as they are opened. */
export const loginRequiredPages = allPages.filter(page => page.needLogin).map(({ route }) => `/${route}`)
