import type { Rolldown } from 'vite'

export const goodsPage = 'addon/saas_supply_chain/pages/goods/detail'
export const shopGoodsPage = 'addon/shop/pages/goods/detail'

/**
 * Modules that nearly every page needs, bundled with all their imports: the page list, texts and
 * the page frame.
 */
const sharedModules = [
  'config/page-files',
  'locale/modules',
  'platform/message-layer',
  'platform/position',
  'api/visit',
  // Required to load the data of a page that was opened by a link.
  'utils/linkToken',
  ...['top-tabbar.vue', 'paged-list', 'filter-tabs', 'bottom-bar', 'info-line', 'result-view'].map(
    name => `components/page/${name}`,
  ),
]
/** Modules of the pages that open from links to an order or a payment. */
const orderModules = [
  'components/pay/supply-pay',
  'components/pay/trade-pay',
  'components/order/order-card',
  'components/order/order-actions',
  'utils/paymentCode',
]
/**
 * Modules that the shop's goods page shares with goods lists, other custom pages and community
 * pages.
 */
const designModules = [
  'components/diy/group/',
  'components/diy/many-goods-list/',
  'components/diy/text/',
  'components/page/block-skeleton',
  'utils/diyLinks',
  'components/page/share-actions',
  'platform/album',
  'utils/album',
  'api/community',
  'shop/api/lists',
  'shop/api/exchange',
]
/** The shop's goods page and the blocks of its layout. */
const shopGoodsModules = [
  shopGoodsPage,
  'components/diy/shop-goods-detail',
  'components/diy/goods-coupon/',
  'components/diy/shop-exchange-goods/',
]

/**
 * Script files of the build. The first one contains the code for starting the app, the second one
 * the modules that nearly every page needs, and the third one those that many pages need. All other
 * code is split by page.
 */
export const scriptFiles: Rolldown.CodeSplittingGroup[] = [
  { name: 'start', tags: ['$initial'], priority: 2 },
  { name: 'shared', test: id => sharedModules.some(part => id.includes(part)), priority: 1 },
  // Without modules for sellers and partner services, which have many pages but few visitors, and
  // without those for selecting, uploads and forms, which fewer pages need.
  {
    name: 'common',
    test: /node_modules.@?vant(?!.es.(checkbox|picker|date-picker))|src.(api|components|hooks|platform|request|stores|utils).(?!seller|magicPush|order.channel|address.area-select|form.(picture|upload)|file.ts|mediaFormat|use(DiyForm|Unsaved|Uploads)|diyLinks)/,
    minShareCount: 20,
  },
  { name: 'orders', test: id => orderModules.some(part => id.includes(part)) },
  { name: 'goods', test: id => id.includes(goodsPage) || id.includes('shop/hooks/useCoupon') },
  { name: 'design', test: id => designModules.some(part => id.includes(part)) },
  { name: 'shop-goods', test: id => shopGoodsModules.some(part => id.includes(part)) },
]
