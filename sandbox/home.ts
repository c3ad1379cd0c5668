/*
 * Answers what the shop's home page asks for: the grid of features, advertising pictures,
 * recommended goods and the newest app version. Features come from a text table, and recommended
 * goods are looked up in the catalogue by the IDs in `tags`. Page settings, advertising pictures
 * and the version are held in seeded states, of which only the version is changed by a request
 * here.
 */
import type { AdPicture, FeatureLink, ShopRecommend } from '../src/api/site'
import { api, demand, ok, paged, params, picture, seeded } from './core'
import { findGoods, listed } from './goods'

// Name, icon, page and, where there is one, the badge.
const features = `
  积分商城|coin|/addon/shop/pages/point/index|兑好礼
  领优惠券|ticket|/addon/shop/pages/coupon/list|
  限时秒杀|clock-bolt|/addon/seckill/pages/index|热卖
  新人专享|gift|/addon/shop/pages/newcomer/list|
  话费充值|device-mobile|/addon/phone_credit/pages/phone_credit/index|
  电影票|movie|/addon/movie/pages/movieHot/index|
  生活缴费|bolt|/addon/live/pages/live/index|
  加油优惠|gas-station|/addon/cheer/pages/cheer/index|省钱
  景点门票|mountain|/addon/scenic_area/pages/buyTicket/index|
  鲜花速递|flower|/addon/freshFlower/pages/freshFlower/index|
  生日蛋糕|cake|/addon/cake/pages/cake/index|
  寄快递|truck-delivery|/addon/express_delivery/pages/express_delivery/index|
  家政保洁|home-heart|/addon/housewifery/pages/entrance/index|
  洗牙护齿|dental|/addon/teethClean/pages/teethClean/index|
  衣物干洗|wash-machine|/addon/dryCleaningShop/pages/dryCleaningShop/index|
  演出票务|masks-theater|/addon/performance/pages/performance/index|
  工厂直供|building-factory|/addon/factory/pages/factory/index|
  幸运转盘|spiral|/addon/turntable/pages/game/index|
  商学院|school|/addon/shop/pages/academy/index|
`
/**
 * The place sets both ID and sort, so the first row has 1 for each. The closing bar of a row
 * without a badge makes tag_text an empty string. The feature that is not open yet is built with
 * place 30 and so gets 31, clear of the 19 rows in the table.
 */
const feature = (row: string, place: number): FeatureLink => {
  const [name, icon, link_path, tag_text] = row.trim().split('|')
  return { id: place + 1, name, icon: picture('icon', icon), tag_text, link_type: 1, link_path, is_open: 1, not_open_tips: '', is_show: 1, sort: place + 1 }
}

/**
 * Each link made here has type 1, with a path inside the app.
 */
const link = (pic_url: string, link_path: string): AdPicture => ({ pic_url, app_info: { link_type: 1, link_path } })

/** What the operator sets for single pages, by page id. */
export const pageConfigs = seeded((): Record<string, object> => ({
  1: {
    shop_popular_features_app: [
      ...features.trim().split('\n').map(feature),
      { ...feature('在线问诊|stethoscope||', 30), is_open: 0, not_open_tips: '敬请期待' },
    ],
    shop_hot_layout: {
      12: {
        1: link(picture('tile', 'mug'), '/addon/saas_supply_chain/pages/goods/detail?goods_id=108'),
        2: link(picture('tile', 'headphones'), '/addon/saas_supply_chain/pages/goods/detail?goods_id=102'),
        3: link(picture('tile', 'shirt'), '/addon/saas_supply_chain/pages/goods/detail?goods_id=103'),
        4: link(picture('tile', 'camera'), '/addon/shop/pages/goods/rank'),
      },
    },
  },
}))
// A page without settings gets an empty object.
api.get('/saas_common/page/get_config_info', async c => ok(c, pageConfigs[(await params(c)).page_id] ?? {}))

/** The pictures of each advertising space; 3 is the shop's home. */
export const adSpaces = seeded((): Record<string, AdPicture[]> => ({
  3: [
    link(picture('banner', 'shopping-bag'), '/addon/shop/pages/discount/list'),
    link(picture('banner', 'gift'), '/addon/shop/pages/newcomer/list'),
    link(picture('banner', 'device-watch'), '/addon/shop/pages/goods/rank'),
  ],
}))
// An unknown space gives an empty page of pictures.
api.get('/saas_common/ad/picList', async c => ok(c, await paged(c, adSpaces[(await params(c)).space_id] ?? [])))

/** Goods that the home's sections show; the goods list filters by the same tags. */
export const tags: Record<string, number[]> = {
  brand: [102, 109, 117, 119],
  hot: [101, 108],
  select: [106, 111],
  subsidy: [125, 126],
  rank: [112, 107],
}
/**
 * The tag must be a key of `tags`, and each of its IDs must be in the catalogue: the `!` hides a
 * failed search from the compiler, and `listed` would then throw.
 */
const tagged = (tag: string) =>
  tags[tag].map(id => {
    // Looked up on each call, so picture and price agree with what the goods list shows at that
    // moment.
    const goods = listed(findGoods(id)!)
    return { goods_cover: goods.goods_cover, sale_price: goods.price, tag }
  })
api.get('/saas_common/page/getShopRecommend', c => {
  // The tags are numbered on across both modules, from tag1 to tag5. The two lists below them name
  // keys of `tags`.
  const recommend: ShopRecommend = {
    module1: { tag1: tagged('brand'), tag2: tagged('hot'), tag3: tagged('select') },
    module2: { tag4: tagged('subsidy'), tag5: tagged('rank') },
    shop_tag_brand_best_selected: ['brand'],
    shop_tag_official_subsidy_goods_list: ['subsidy'],
    shop_tag_official_subsidy_text: '官方立减 放心买',
    shop_tag_goods_list_text: '大家都在买',
  }
  return ok(c, recommend)
})

/** The newest package; empty while every phone has it. PUT /api/sandbox/version sets it. */
export const newestVersion = seeded(() => ({ version: {} as object }))
// The assignment is also the value sent back. The body replaces the stored version as a whole, so
// an empty body returns it to the state of no newer package.
api.put('/sandbox/version', async c => ok(c, (newestVersion.version = await params(c))))
api.get('/saas_common/version/new_version', async c => {
  const { platform } = await params(c)
  // The platform must be given, but the reply is the same whichever it is.
  demand(platform, '缺少平台')
  return ok(c, newestVersion.version)
})
