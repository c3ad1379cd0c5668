import type * as api from '../../src/api/site'
import { answer } from '../answer'
import { parseTable, seeded } from '../basics'
import { picture } from '../pictures'
import { findGoods, goodsEntry } from '../state/goods'

// Columns: emoji, name (the page's title), page path, optional badge.
const features = `
  🪙|积分商城|/addon/shop/pages/point/index|好礼
  🎟️|优惠券列表|/addon/shop/pages/coupon/list|
  ⏰|限时秒杀|/addon/seckill/pages/index|热卖
  🧭|全部服务|/app/pages/index/diy?id=111|
  👑|会员中心|/app/pages/member/index|
  🧧|新人专享|/addon/shop/pages/newcomer/list|
  📱|手机充值|/addon/phone_credit/pages/phone_credit/index|
  🎬|电影|/addon/movie/pages/movieHot/index|
  💡|生活缴费|/addon/live/pages/live/index|
  ⛽|特惠加油|/addon/cheer/pages/entrance/index|省钱
  🏞️|景点门票|/addon/scenic_area/pages/buyTicket/index|
  🌷|鲜花速递|/addon/freshFlower/pages/freshFlower/index|
  🎂|同城蛋糕|/addon/cake/pages/cake/index|
  🚚|寄快递|/addon/express_delivery/pages/express_delivery/index|
  🧹|家政到家|/addon/housewifery/pages/entrance/index|
  🦷|洁牙列表|/addon/teethClean/pages/teethClean/index|
  👔|衣物干洗|/addon/dryCleaningShop/pages/dryCleaningShop/index|
  🎭|演出票务|/addon/performance/pages/performance/index|
  🏭|工厂专区|/addon/factory/pages/factory/index|
  🎡|幸运转盘|/addon/turntable/pages/game/index?game_id=1|
  🩺|在线问诊|/addon/doctor/pages/diagnose/index?orderNo=CONSULT|
  🎨|AI生图|/addon/ai_image/pages/index|
  🎞️|AI视频|/addon/zv_sora/pages/index|
  🤖|数字人|/addon/cjszr/pages/home/index|
  📰|资讯中心|/addon/cms/pages/list|
  🏪|商家管理|/addon/agency/pages/myAgency/index|
  🎓|商学院|/addon/shop/pages/academy/index|
`
const nearbyServices = `
  ⛽|特惠加油|/addon/cheer/pages/entrance/index|省钱
  🎬|电影|/addon/movie/pages/movieHot/index|
  🏞️|景点门票|/addon/scenic_area/pages/buyTicket/index|
  🎭|演出票务|/addon/performance/pages/performance/index|
  🧹|家政到家|/addon/housewifery/pages/entrance/index|
  👔|衣物干洗|/addon/dryCleaningShop/pages/dryCleaningShop/index|
  🌷|鲜花速递|/addon/freshFlower/pages/freshFlower/index|
  🎂|同城蛋糕|/addon/cake/pages/cake/index|
  🦷|洁牙列表|/addon/teethClean/pages/teethClean/index|
  🏮|本地生活|/addon/merchant/pages/LocalLife/LocalLife_list/LocalLife_list|上新
  🚚|寄快递|/addon/express_delivery/pages/express_delivery/index|
  💡|生活缴费|/addon/live/pages/live/index|
  🔌|充电桩|/addon/cps/pages/cps/index?type=channel&id=1|
  🚄|商旅出行|/addon/cps/pages/cps/index?type=sl|
`
const feature = ([emoji, name, link_path, tag_text]: string[], index: number): api.FeatureLink => {
  return {
    id: index + 1,
    name,
    icon: picture('icon', emoji),
    tag_text,
    link_type: 1,
    link_path,
    is_open: 1,
    not_open_tips: '',
    is_show: 1,
    sort: index + 1,
  }
}

const link = (pic_url: string, link_path: string): api.AdPicture => ({
  pic_url,
  app_info: { link_type: 1, link_path },
})
const goodsPage = '/addon/saas_supply_chain/pages/goods/detail'

/** Settings that the operator makes for single pages, by page ID. */
export const pageConfigs = seeded((): Record<string, object> => ({
  1: {
    shop_popular_features_app: parseTable(features).map(feature),
    shop_hot_layout: {
      12: {
        1: link(picture('tile', '🍵', '春茶上新', '高山云雾'), `${goodsPage}?goods_id=101`),
        2: link(picture('tile', '🎧', '静享音乐', '直降 250 元'), `${goodsPage}?goods_id=102`),
        3: link(picture('tile', '👟', '轻快出发', '缓震跑鞋'), `${goodsPage}?goods_id=137`),
        4: link(picture('tile', '🏆', '人气榜单', '口碑之选'), '/addon/shop/pages/goods/rank'),
      },
    },
  },
  2: { location_popular_features_app: parseTable(nearbyServices).map(feature) },
}))
answer<typeof api.getPageConfigInfo>(
  'GET /saas_common/page/get_config_info',
  ({ params }) => pageConfigs[params.page_id] ?? [],
  {
    visitor: true,
  },
)

/** Pictures of each advertising space: 1 is on the nearby tab, 3 on the shop's home page. */
const adSpaces: Record<string, api.AdPicture[]> = {
  1: [
    link(
      picture('banner', '🏮🍜', '附近好味道', '到店付款得积分'),
      '/addon/merchant/pages/LocalLife/LocalLife_list/LocalLife_list',
    ),
    link(
      picture('banner', '⛽🚗', '加油每升立减', '全城油站通用'),
      '/addon/cheer/pages/cheer/index',
    ),
  ],
  3: [
    link(picture('banner', '🛍️🎈', '年中好物节', '满三件包邮'), '/addon/shop/pages/discount/list'),
    link(
      picture('banner', '🧧🎁', '新人见面礼', '首单立减，礼包等你拆'),
      '/addon/shop/pages/newcomer/list',
    ),
    link(
      picture('banner', '⌚🎧', '数码人气榜', '好装备，低价带走'),
      '/addon/shop/pages/goods/rank',
    ),
  ],
}
answer<typeof api.getAdPictureList>(
  'GET /saas_common/ad/picList',
  ({ params, page }) => page(adSpaces[params.space_id] ?? []),
  {
    visitor: true,
  },
)

/**
 * Goods IDs by tag. Sections of the home page show them, and the goods list filters by the same
 * tags.
 */
export const goodsByTag: Record<string, number[]> = {
  brand: [102, 109, 117, 119, 141, 135, 161, 106, 142, 147, 134, 112],
  hot: [101, 108, 133, 103, 121, 145, 155, 160, 136, 164, 151],
  select: [106, 111, 148, 154, 139, 118, 146, 163],
  subsidy: [125, 126, 127, 128, 129, 130, 131],
  rank: [112, 107, 137, 153, 159, 110, 115, 149, 105, 116, 157, 143],
}
const tagged = (tag: string, count = 2) =>
  goodsByTag[tag].slice(0, count).map(id => {
    const goods = goodsEntry(findGoods(id)!)
    return { goods_cover: goods.goods_cover, sale_price: goods.price, tag }
  })
answer<typeof api.getShopRecommend>(
  'GET /saas_common/page/getShopRecommend',
  () => ({
    module1: { tag1: tagged('brand', 4), tag2: tagged('hot'), tag3: tagged('select') },
    module2: { tag4: tagged('subsidy'), tag5: tagged('rank') },
    shop_tag_brand_best_selected: ['brand'],
    shop_tag_official_subsidy_goods_list: ['subsidy'],
    shop_tag_official_subsidy_text: '官方立减 放心买',
    shop_tag_goods_list_text: '大家都在买',
  }),
  { visitor: true },
)
