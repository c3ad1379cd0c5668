/*
 * Places the same table of shops around each town and serves them as merchants near the member.
 * `merchantsAround` picks the nearest town and adds distances; the list filters, sorts and pages
 * its result, and the merchant's page takes a single shop from it. Paying a merchant creates an
 * order of type 'locallife'. One merchant accepts no payments, which both the info endpoint and
 * order creation check. The last endpoint signs members in by SMS code.
 */
import type * as locals from '../src/addon/merchant/api/nearby'
import type * as api from '../src/addon/shop/api/nearby'
import type { quickLogin } from '../src/api/signIn'
import type { LocalLifeMerchants } from '../src/api/merchant'
import type { ApiReply } from '../src/request/client'
import { answer } from './answer'
import { demand, parseTable, refuse } from './basics'
import { distanceBetween, nearestTown, towns } from './map'
import { picture } from './pictures'
import { accounts, addMember, checkSmsCode, memberByMobile, createSession } from './state/members'
import { addOrder } from './state/orders'

// ---- merchants around three cities ----

const icons = {
  美食: '🍜',
  茶饮: '🧋',
  甜品: '🍰',
  丽人: '💇',
  亲子: '🧸',
  生鲜: '🥬',
  酒店: '🏨',
  健身: '🏋️',
  宠物: '🐶',
  药店: '💊',
  休闲: '🎮',
  维修: '🔧',
}
/**
 * IDs follow the order of `icons`, starting at 1, so inserting a category in the middle renumbers
 * those after it.
 */
const categories: api.MerchantCategory[] = Object.entries(icons).map(([name, emoji], index) => ({
  id: index + 1,
  name,
  classify_icon: picture('icon', emoji),
}))

// Columns: emoji, name, category, opening hours, points in percent, distance to the east and to the
// north in km, badge, task.
const shops = `
  🍜|老陈手工面馆|美食|07:00-21:00|5|0.2|0.1|人气|到店打卡得 20 积分
  🧋|山间茶铺|茶饮|10:00-22:30|8|-0.4|0.3|新店|
  ☕|慢慢咖啡|茶饮|08:00-20:00|3|0.6|-0.3||
  🥟|阿婆馄饨|美食|06:30-14:00|0|-0.7|-0.5||
  🍰|麦田烘焙|甜品|08:30-21:30|10|0.9|0.8|买一赠一|分享朋友圈得优惠券
  💇|剪刀手造型|丽人|10:00-21:00|6|-1.2|0.4||
  🥬|晨露生鲜超市|生鲜|07:30-22:00|2|1.5|-0.9||
  🧸|小象乐园|亲子|09:30-20:30|7|-1.8|-1.3|亲子|周末亲子任务
  🐶|毛孩子宠物生活馆|宠物|10:00-20:00|4|2.1|1.4||
  🏋️|动岚健身工作室|健身|07:00-23:00|5|-2.6|1.9||
  🍲|蜀味小火锅|美食|11:00-23:30|9|2.9|-2.2|新店|
  💊|康宁大药房|药店|00:00-24:00|0.00|-3.1|-2.4||
  🏨|栖云酒店|酒店|00:00-24:00|12|3.8|2.7|特惠|入住打卡得 100 积分
  🎮|周末桌游馆|休闲|13:00-02:00|6|-4.4|3.1||
  🔧|快手家电维修|维修|09:00-18:00|3|5.2|-3.8||
`
/**
 * The omitted fields depend on where the member is, so they are added per request instead of being
 * stored.
 */
type Shop = Required<Omit<api.NearbyMerchantInfo, 'range' | 'unit' | 'distance'>> & {
  town: number
  category_id: number
  location: string
}
const merchants = towns.flatMap(({ province, city, district, street, location }, town) =>
  parseTable(shops).map(
    (
      [
        emoji,
        name,
        category_name,
        hours,
        points_ratio,
        east,
        north,
        corner_mark_show_msg,
        merchant_magic_push_msg,
      ],
      index,
    ): Shop => {
      const [work_time_start, work_time_end] = hours.split('-')
      const [lng, lat] = location.split(',').map(Number)
      // Converts kilometres to degrees: a degree of latitude is about 111 km, and a degree of
      // longitude about 96 km at 30° north. A shop 0.2 km east and 0.1 km north moves by about
      // 0.0021 and 0.0009 degrees.
      const position = [
        (lng + Number(east) / 96).toFixed(5),
        (lat + Number(north) / 111).toFixed(5),
      ]
      // The first shop of the first town gets 101 and member ID 30101. IDs stay unique as long as
      // the table has fewer than 100 rows.
      const id = (town + 1) * 100 + index + 1
      // The category of each row must exist in `icons`, or the lookup of its ID throws at startup.
      // A few rows differ on purpose by position: the third has no phone number, and the fourth
      // and the last have status 0. Moving rows moves these cases too.
      return {
        id,
        member_id: 30000 + id,
        town,
        category_id: categories.find(category => category.name === category_name)!.id,
        category_name,
        corner_mark_show_msg,
        merchant_magic_push_msg,
        points_ratio,
        pic: picture('goods', emoji),
        name: `${name}（${street}店）`,
        merchant_status: index === 3 || index === 14 ? 0 : 1,
        province_name: province,
        city_name: city.length ? String(city) : '',
        area_name: district,
        address: `${street} ${18 + index * 12} 号`,
        work_time_start,
        work_time_end,
        lng: position[0],
        lat: position[1],
        location: position.join(),
        phone: index === 2 ? '' : `0571-8800${1000 + id}`,
        images: [1, 2, 3].map(view => picture('goods', emoji, view)).join('，'),
        desc: `${name}开在${street}上，街坊邻居都爱来。食材和用品当天准备，欢迎到店体验。\n会员到店付款可得积分，节假日请提前电话预约。`,
      }
    },
  ),
)
/** Member ID of the merchant who accepts no payments. */
const unpayableMerchant = merchants[3].member_id

/**
 * Returns the merchants of the nearest city, with their distances. A position more than 100 km away
 * counts as the city's centre.
 */
function merchantsAround(lnglat = '') {
  const town = nearestTown(lnglat)
  const isNearby = distanceBetween(lnglat, town.location) < 100_000
  const centre = isNearby ? lnglat : town.location
  // Towns are compared by identity, so `nearestTown` has to return an element of `towns` itself
  // and not a copy.
  return merchants
    .filter(shop => towns[shop.town] === town)
    .map(shop => {
      const metres = distanceBetween(centre, shop.location)
      // `range` is for display: 850 m stays 850, while 1234 m becomes "1.2" with the unit km.
      // Filters and sorting use `metres`, which keeps one unit.
      const distance =
        metres < 1000
          ? { range: metres, unit: 'm' }
          : { range: (metres / 1000).toFixed(1), unit: 'km' }
      return { ...shop, metres, ...distance }
    })
}
type NearbyShop = ReturnType<typeof merchantsAround>[number]
/** Sort orders of the list, by the value of `sort`. */
const sortOrders: Record<string, (a: NearbyShop, b: NearbyShop) => number> = {
  // Ratios are text from the table and must be converted, as "12" would otherwise sort before "8".
  0: (a, b) => b.id - a.id,
  1: (a, b) => Number(b.points_ratio) - Number(a.points_ratio),
  2: (a, b) => Number(a.points_ratio) - Number(b.points_ratio),
  3: (a, b) => a.metres - b.metres,
  4: (a, b) => b.metres - a.metres,
}

// The nearby tab and the list of local merchants share this endpoint, but read different fields.
type Lists = () => Promise<ApiReply<LocalLifeMerchants & { list: api.NearbyMerchant[] }>>
answer<Lists>(
  'GET /saas_local_life/getMerchantList',
  ({ params, page }) => {
    const {
      lnglat,
      keywords = '',
      category_id,
      sort = 3,
      distance,
      merchant_magic_push_msg,
    } = params
    // A filter that is missing or 0 lets each shop pass. The distance limit arrives in kilometres,
    // so 3 keeps shops within 3000 m.
    const matchingMerchants = merchantsAround(lnglat).filter(
      shop =>
        `${shop.name}${shop.category_name}`.includes(keywords) &&
        (!Number(category_id) || shop.category_id === Number(category_id)) &&
        (!distance || shop.metres <= Number(distance) * 1000) &&
        (!Number(merchant_magic_push_msg) || shop.merchant_magic_push_msg),
    )
    // Sorting comes before paging, so that a page is a slice of the whole ordered list.
    const { data, total } = page(matchingMerchants.toSorted(sortOrders[sort]))
    const { province, city } = nearestTown(lnglat)
    // The stored `images` text is split at the full-width comma that joined it, and the two lines
    // of the description become paragraphs. A town without a city name shows its province instead.
    return {
      list: data.map(shop => ({
        ...shop,
        merchant_name: shop.name,
        new_store: shop.corner_mark_show_msg,
        images: shop.images.split('，'),
        desc: `<p>${shop.desc.replace('\n', '</p><p>')}</p>`,
      })),
      total,
      location_name: String(city.length ? city : province),
      location_address: `${province}${city}`,
      points_bj: picture('icon', '🪙'),
      empty_text: '当前地区暂未运营',
      warning: '积分在付款后 24 小时内到账',
      show_img: 1,
    }
  },
  { visitor: true },
)
answer<typeof api.getNearbyMerchantCategories>(
  'GET /saas_local_life/merchant/categoryList',
  () => categories,
  { visitor: true },
)
answer<typeof locals.getLocalLifeHome>(
  'GET /saas_local_life/getMerchantIndex',
  () => ({
    theme_bj: 'static/theme/local_life.webp',
    theme: 0,
    banner: { image: picture('banner', '🏮🍜', '逛吃逛吃节', '到店付款，积分翻倍') },
    category: categories,
    search_text: '搜索美食、丽人、亲子',
  }),
  { visitor: true },
)

// The merchant's page and the payment page share this endpoint. Only the merchant's page sends the
// member's position (`lnglat`); without it, merchants who accept no payments are rejected.
answer<() => Promise<ApiReply<api.NearbyMerchantInfo & locals.Payee>>>(
  'GET /saas_local_life/merchant/info',
  ({ params: { member_id, lnglat } }) => {
    const shop =
      merchants.find(merchant => merchant.member_id === Number(member_id)) ?? refuse('商家不存在')
    demand(lnglat || shop.member_id !== unpayableMerchant, '该商家暂未开通收款，请到店付款', 20001)
    // Without a position, the shop's own location is used, so the distance is measured from the
    // shop itself. A member whose nearest town is another one gets the plain shop, without a
    // distance.
    return {
      ...(merchantsAround(lnglat || shop.location).find(merchant => merchant.id === shop.id) ??
        shop),
      def_logo: shop.pic,
    }
  },
  { visitor: true },
)

// ---- payments to a merchant ----

answer<typeof locals.createLocalLifePreOrder>(
  'POST /saas_local_life/pre_order',
  ({ member, params: { goods_money, merchant_memberId } }) => {
    const shop =
      merchants.find(merchant => merchant.member_id === Number(merchant_memberId)) ??
      refuse('商家不存在')
    // Checked again here, because the info endpoint lets this merchant through when a position is
    // sent. Both use code 20001.
    demand(shop.member_id !== unpayableMerchant, '该商家暂未开通收款', 20001)
    demand(Number(goods_money) > 0, '请输入付款金额')
    const money = Number(goods_money).toFixed(2)
    return addOrder({
      member_id: member.member_id,
      trade_type: 'locallife',
      goods: [],
      goods_money: money,
      delivery_money: '0.00',
      discount_money: '0.00',
      order_money: money,
      more: { merchant: shop.name },
    })
  },
)
answer<typeof quickLogin>(
  'POST /cloud/quick_login',
  ({ params }) => {
    // The code is checked before the lookup, so a failed check doesn't leave a new account behind.
    checkSmsCode(params)
    const member = memberByMobile(params.mobile) ?? addMember(params.mobile)
    // Signing in through the cloud service also creates a missing cloud account.
    if (!member.planet_id) {
      // An existing cloud account for this number is kept and linked. Otherwise its ID is a 9
      // followed by the member ID: member 12 gets "912".
      accounts.cloud[member.mobile] ??= `9${member.member_id}`
      member.planet_id = accounts.cloud[member.mobile]
    }
    return { ...createSession(member), login_name: member.username }
  },
  { visitor: true },
)
