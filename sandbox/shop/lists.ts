import type * as api from '../../src/addon/shop/api/lists'
import type * as goodsApi from '../../src/api/goods'
import { endpoints } from '../../src/config/endpoints'
import { answer } from '../answer'
import { goodsByTag } from '../app/pages'
import { refuse, seeded } from '../basics'
import { picture } from '../pictures'
import { coupons, isValidFor } from '../state/coupons'
import { browsingHistory, favourites, recordVisit } from '../state/favourites'
import {
  categoryTree,
  findGoods,
  isInCategory,
  onSale,
  priceOf,
  shopGoodsEntry,
  sortGoods,
} from '../state/goods'
import {
  discountOf,
  discounts,
  newcomerOfferEnd,
  newcomerPrices,
  newcomers,
  rankedGoods,
  rankings,
} from '../state/offers'

/**
 * Reads a list of IDs. The app always sends a list, but `readParams` turns one in the query
 * (`ids[0]=7`) into an object.
 */
const asIds = (ids: unknown) => (ids ? Object.values(ids as object) : []).map(Number)

// ---- goods ----

answer<typeof api.getShopGoodsPage>(
  `GET /${endpoints.shopGoods}`,
  ({ member, params: { tag, coupon_id, goods_name = '', order, sort }, page }) => {
    const coupon = coupons.kinds.find(({ id }) => id === Number(coupon_id))
    const chosen = tag ? (goodsByTag[tag] ?? []).map(id => findGoods(id)!) : onSale()
    const matchingGoods = chosen.filter(
      ({ detail: { goods } }) =>
        goods.goods_name.includes(goods_name.trim()) &&
        (!coupon || isValidFor(coupon, goods.goods_id)),
    )
    return page(sortGoods(matchingGoods, order, sort).map(goods => shopGoodsEntry(goods, !!member)))
  },
  { visitor: true },
)
answer<typeof goodsApi.getGoodsComponents>(
  'GET /shop/goods/components',
  ({ member, params: { num, goods_category, goods_ids } }) => {
    const chosen = asIds(goods_ids)
    const goodsList = chosen.length
      ? chosen.flatMap(id => findGoods(id) ?? [])
      : onSale()
          .filter(isInCategory(goods_category))
          .slice(0, Number(num || 10))
    return goodsList.map(goods => shopGoodsEntry(goods, !!member))
  },
  { visitor: true },
)
answer<typeof goodsApi.getGoodsCategoryTree>('GET /shop/goods/category/tree', categoryTree, {
  visitor: true,
})

/** Settings of the category page and the search, which the operator chooses. */
export const listSettings = seeded(() => ({
  category: { page_title: '全部分类', level: 2, template: 'style-1' } as api.CategoryConfig,
  search: {
    default_word: '云雾绿茶',
    search_words: ['草莓', '耳机', '连衣裙', '保温杯', '跑步鞋', '坚果', '机械键盘', '香薰'],
  },
}))
answer<typeof api.getCategoryConfig>(
  'GET /shop/goods/category/config',
  () => listSettings.category,
  { visitor: true },
)
answer<typeof api.getSearchConfig>('GET /shop/goods/config/search', () => listSettings.search, {
  visitor: true,
})

// ---- favourites and browsing history ----

/** Returns the entry of goods in the favourites and in the browsing history. */
const savedGoodsEntry = (goods_id: number) => {
  const {
    goods,
    skuList: [sku],
  } = findGoods(goods_id)!.detail
  return {
    goods_id,
    goods_name: goods.goods_name,
    goods_cover_thumb_mid: goods.goods_cover_thumb_mid,
    sku_name: sku.sku_name,
    show_price: priceOf(sku),
    show_type: shopGoodsEntry(findGoods(goods_id)!, true).show_type ?? '',
    status: goods.status,
  }
}
answer<typeof api.getGoodsCollect>('GET /shop/goods/collect', ({ member, page }) =>
  page(
    favourites.list
      .filter(favourite => favourite.member_id === member.member_id)
      .map(favourite => savedGoodsEntry(favourite.goods_id)),
  ),
)
answer<typeof api.cancelGoodsCollect>(
  'PUT /shop/goods/collect',
  ({ member, params }) => {
    const removedIds = asIds(params.goods_ids)
    favourites.list = favourites.list.filter(
      favourite =>
        favourite.member_id !== member.member_id || !removedIds.includes(favourite.goods_id),
    )
  },
  { msg: '已取消收藏' },
)

answer<typeof api.getGoodsBrowse>('GET /shop/goods/browse', ({ member, params, page }) => {
  const [from = '', to = '9'] = Object.values(params.date ?? {}) as string[]
  const isInPeriod = (time: string) => time >= from && time <= `${to} 24`
  return page(
    browsingHistory.list
      .filter(visit => visit.member_id === member.member_id && isInPeriod(visit.browse_time))
      .map(({ goods_id, browse_time }) => ({ ...savedGoodsEntry(goods_id), browse_time })),
  )
})
answer<typeof goodsApi.addGoodsBrowse>('POST /shop/goods/browse', ({ member, params }) =>
  recordVisit(member.member_id, Number(params.goods_id)),
)
answer<typeof api.deleteGoodsBrowse>('DELETE /shop/goods/browse', ({ member, params }) => {
  const removedIds = asIds(params.goods_ids)
  browsingHistory.list = browsingHistory.list.filter(
    visit => visit.member_id !== member.member_id || !removedIds.includes(visit.goods_id),
  )
})

// ---- offers for new members ----

const newcomerGoods = () =>
  Object.entries(newcomerPrices).map(([id, newcomer_price]) => {
    const {
      goods,
      skuList: [{ sku_id, sku_image }],
    } = findGoods(id)!.detail
    return {
      sku_id,
      sku_image,
      newcomer_price,
      goods: { goods_name: goods.goods_name, goods_cover: goods.goods_cover_thumb_mid },
    }
  })
answer<typeof api.getNewcomerComponents>(
  'GET /shop/newcomer/goods/components',
  ({ member, params: { limit, sku_ids } }) => {
    const chosen = asIds(sku_ids)
    const goods_list = newcomerGoods()
      .filter(({ sku_id }) => !chosen.length || chosen.includes(sku_id))
      .slice(0, Number(limit) || undefined)
    return { validity_time: newcomerOfferEnd(member?.member_id), goods_list }
  },
  { visitor: true },
)
answer<typeof api.getNewcomerConfig>(
  'GET /shop/newcomer/config',
  () => ({
    active_status: newcomers.active_status,
    banner_list: [
      {
        imageUrl: picture('head', '🧧🎁'),
        toLink: { name: 'DIY_LINK', url: '/addon/shop/pages/coupon/list' },
      },
    ],
    active_desc:
      '注册后三天内，每件商品可按新人价购买一件。\n超出一件的部分按平时的价格计算。\n新人价不与限时折扣叠加，可使用优惠券。\n取消订单后，新人资格在有效期内恢复。',
  }),
  { visitor: true },
)
answer<typeof api.getNewcomerGoods>(
  'GET /shop/newcomer/goods',
  ({ member, page }) => ({
    ...page(
      newcomerGoods().map(({ sku_id, newcomer_price, goods }) => ({
        ...goods,
        goods_cover_thumb_mid: goods.goods_cover,
        goodsSku: { sku_id, newcomer_price },
      })),
    ),
    validity_time: newcomerOfferEnd(member?.member_id),
  }),
  { visitor: true },
)

// ---- rankings ----

answer<typeof api.getRankConfig>(
  'GET /shop/rank/getRankConfig',
  () => ({
    rank_images: picture('head', '🏆🥇'),
    select_color: '#ffffff',
    no_color: '#8a4b1f',
    select_bg_color_start: '#ff7a45',
    select_bg_color_end: '#ff2e2e',
    rank_remark: '榜单每天更新一次，按近三十天的销量排列。\n小编精选由岚栖买手亲自试用后推荐。',
  }),
  { visitor: true },
)
answer<typeof api.getRankings>(
  'GET /shop/rank',
  () => rankings.list.map(({ rank_id, name, goods_source }) => ({ rank_id, name, goods_source })),
  { visitor: true },
)
answer<typeof api.getRankedGoods>(
  'GET /shop/rank/goods',
  ({ member, params, page }) => {
    const ranking =
      rankings.list.find(ranking => ranking.rank_id === Number(params.rank_id)) ??
      refuse('榜单不存在')
    return page(
      rankedGoods(ranking).map((goods, index) => {
        const {
          goods_id,
          goods_name,
          goods_cover,
          price,
          show_type = '',
          goods_label_name,
        } = shopGoodsEntry(goods, !!member)
        const brand_name = index % 3 ? '' : '岚栖'
        return {
          goods_id,
          goods_name,
          goods_cover_thumb_mid: goods_cover,
          goods_label_name,
          rank_num: index + 1,
          goodsSku: { price, show_type },
          goods_brand: brand_name
            ? {
                brand_name,
                color_json: { text_color: '#fff', bg_color: '#333', border_color: '#333' },
              }
            : undefined,
        }
      }),
    )
  },
  { visitor: true },
)

// ---- discounts ----

answer<typeof api.getDiscountBanners>(
  'GET /shop/discount/config',
  () => [
    {
      imageUrl: picture('head', '🏷️⏰'),
      toLink: { name: 'DIY_LINK', url: '/addon/shop/pages/coupon/list' },
    },
    { imageUrl: picture('head', '🎧⌨️') },
  ],
  { visitor: true },
)
answer<typeof api.getDiscounts>(
  'GET /shop/discount',
  () =>
    discounts.list.map(({ discount_id, remark, status, status_name }) => ({
      discount_id,
      remark,
      status,
      status_name,
    })),
  { visitor: true },
)
answer<typeof api.getDiscountGoods>(
  'GET /shop/discount/goods',
  ({ params, page }) => {
    const { status, status_name, goods } =
      discounts.list.find(discount => discount.discount_id === Number(params.discount_id)) ??
      refuse('活动不存在')
    return page(
      goods.map((id, index) => {
        const {
          goods: { goods_name, sub_title, goods_cover_thumb_mid },
          label_info,
        } = findGoods(id)!.detail
        const isSoldOut = status === 'active' && index === 4
        return {
          goods_name,
          sub_title,
          goods_cover_thumb_mid,
          goods_cover: goods_cover_thumb_mid,
          goods_label_name: label_info,
          goodsSku: discountOf(findGoods(id)!),
          discount_status: isSoldOut ? 'end' : status,
          discount_status_name: isSoldOut ? '已抢光' : status_name,
        }
      }),
    )
  },
  { visitor: true },
)
