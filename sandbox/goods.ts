/*
 * Builds the shop's goods from a text table and answers the list, category and detail requests on
 * them. Each row passes through makeGoods into the seeded catalogue, which findGoods and findSku
 * search and other areas read too. The list sends the short form made by `listed`; the detail
 * reply merges one SKU with the data of the whole product.
 */
import type { GoodsSku, SupplyGoods, SupplyGoodsDetail } from '../src/api/goods'
import { api, daysAgo, ok, paged, params, picture, seeded } from './core'

export const categories = [
  { id: 2, category_name: '女装' },
  { id: 3, category_name: '男装' },
  { id: 4, category_name: '童装' },
  { id: 5, category_name: '百货' },
  { id: 6, category_name: '数码' },
  { id: 7, category_name: '食品' },
]
/**
 * The keys are the values of the table's zone column, which `listed` looks up through the first of
 * the label_ids.
 */
export const zones: Record<string, string> = { 1: '优选专区', 2: '补贴专区' }

/**
 * What the varieties of a product have in common; the fields of a single SKU are added when a
 * detail is sent.
 */
type Detail = Omit<SupplyGoodsDetail, keyof GoodsSku>

// Name, icon of its picture, category, price, list price, zone; then, with "=", what is particular about it.
const rows = `
  岚山高山云雾绿茶 250g|leaf|7|68|98|1|specs=清香 浓香
  无线降噪头戴耳机|headphones|6|399|599|1|specs=曜石黑 月光白 discount=349
  纯棉圆领短袖T恤|shirt|3|59|99|1|specs=白色 黑色 灰色
  山泉纯牛奶 250ml×12盒|milk|7|49.9|69|1|
  儿童防晒连帽外套|hanger|4|89|159|1|specs=110cm 120cm 130cm
  法式碎花连衣裙|hanger-2|2|169|299|1|specs=S M L
  便携蓝牙音箱|device-speaker|6|129|199|1|
  不锈钢保温杯 500ml|mug|5|45|79|1|specs=银色 藏青
  智能运动手表|device-watch|6|499|699|1|member=469
  天然乳胶枕|bed|5|139|259|1|
  云南小粒咖啡豆|coffee|7|55|78|1|
  机械键盘 87键|keyboard|6|269|369|1|specs=青轴 红轴
  速干运动短裤|run|3|69|129|1|
  家用多层晾衣架|hanger-off|5|36|58|1|delivery=express
  草莓味软糖礼盒|candy|7|29.9|39.9|1|
  婴儿安抚小熊|horse-toy|4|79|119|1|
  轻薄羽绒服|snowflake|2|399|799|1|specs=S M L XL
  桌面小风扇|car-fan|5|39|69|1|
  4K高清投影仪|device-projector|6|1299|1899|1|
  手工牛皮钱包|wallet|3|159|239|1|
  有机五常大米 5kg|bowl|7|75|99|1|
  家庭装抽纸 24包|toilet-paper|5|39.9|59.9|1|stock=3
  限量联名帆布包|shopping-bag|2|99|149|1|stock=0
  复古胶片相机|camera|6|899|1099|1|status=0
  补贴款平板电脑|device-tablet|6|1599|1999|2|
  补贴款空气炸锅|tools-kitchen-2|5|199|329|2|
  补贴款电动牙刷|dental|5|79.9|129|2|specs=白色 粉色
  补贴款羊毛围巾|needle-thread|2|89|149|2|
  补贴款儿童滑板车|scooter|4|129|219|2|
  补贴款坚果大礼包|nut|7|69.9|99|2|
  补贴款男士剃须刀|razor|5|149|239|2|
  新人体验装洗衣液|wash|5|0.01|9.9|1|max=2
`

export interface Goods {
  detail: Detail
  /** Times sold: what "销量" sorts by. */
  sold: number
}

const deliveries = {
  express: { name: '物流配送', desc: '由快递公司送货上门。' },
  store: { name: '门店自提', desc: '付款后到所选门店提货。' },
  local_delivery: { name: '同城配送', desc: '由门店骑手当日送达。' },
}
/**
 * Gives prices as text with two decimals, so 49.9 becomes 49.90.
 */
const money = (yuan: string | number) => Number(yuan).toFixed(2)

/**
 * The ID is 101 plus the row's place, and other areas name goods by these IDs. New rows therefore
 * belong at the end of the table; one inserted earlier would shift the goods behind those
 * references.
 */
function makeGoods(row: string, place: number): Goods {
  const [goods_name, icon, category, price, market, zone, particular = ''] = row.trim().split('|')
  // A value ends before a space that is followed by another name and "=", or at the end, so it may
  // contain spaces itself. From "specs=曜石黑 月光白 discount=349" specs yields both colours and
  // discount yields 349. An absent option is undefined.
  const option = (name: string) => new RegExp(`${name}=([^=]*?)(?= \\w+=|$)`).exec(particular)?.[1]
  const goods_id = 101 + place
  const specs = option('specs')?.split(' ') ?? []
  // With several specs each further one costs 10 more, so the two colours of 102 are 399 and 409,
  // but a discount or member price applies to each of them alike. SKU 1021 is the second variety
  // of 102; beyond ten varieties the IDs would run into those of the next goods. The ?? operator
  // keeps a given stock of 0.
  const sku = (spec: string, at: number): GoodsSku => ({
    sku_id: goods_id * 10 + at,
    goods_id,
    sku_name: spec,
    sku_image: picture('goods', icon),
    sku_spec_format: spec,
    price: money(Number(price) + at * (specs.length > 1 ? 10 : 0)),
    sale_price: money(option('discount') ?? Number(price) + at * (specs.length > 1 ? 10 : 0)),
    member_price: money(option('member') ?? Number(price) + at * (specs.length > 1 ? 10 : 0)),
    market_price: money(market),
    stock: Number(option('stock') ?? 200 - at * 10),
  })
  // Derived from the ID, so sorting by sales gives the same order on each start: 101 × 37 = 3737,
  // which leaves 137 after division by 900.
  const sold = (goods_id * 37) % 900
  // A product without specs still gets one SKU, with an empty name, because `listed` and the
  // detail request rely on skuList[0]. Without a discount, discount_info is an empty array and not
  // an object, so a reader must allow for both forms.
  return {
    sold,
    detail: {
      skuList: (specs.length ? specs : ['']).map(sku),
      goodsSpec: specs.length ? [{ spec_name: '规格', spec_values: specs }] : [],
      service: [
        { service_name: '七天无理由退货', desc: '签收后七天内，商品完好可无理由退货。' },
        { service_name: '48小时发货', desc: '付款后 48 小时内从仓库发出。' },
      ],
      label_info: [{ label_id: 1, label_name: '包邮' }, { label_id: 2, label_name: '正品保障' }],
      discount_info: option('discount') ? { active: { end_time: daysAgo(-2) } } : [],
      goods: {
        goods_id,
        goods_name,
        sub_title: '岚栖优选 · 产地直供',
        goods_image: [picture('goods', icon), picture('goods', `${icon}-2`), picture('goods', `${icon}-3`)].join(','),
        goods_cover_thumb_mid: picture('goods', icon),
        goods_type: 'real',
        status: Number(option('status') ?? 1),
        sale_num: sold,
        unit: '件',
        is_discount: option('discount') ? 1 : 0,
        member_discount: option('member') ? 1 : '',
        supply_chain_goods: { tag: zone === '2' ? 4 : 1 },
        goods_category: Number(category),
        label_ids: [zone],
        delivery_type_list: option('delivery') ? { express: deliveries.express } : deliveries,
        attr_format: JSON.stringify([
          { attr_value_name: '品牌', attr_child_value_name: '岚栖' },
          { attr_value_name: '产地', attr_child_value_name: ['浙江', '杭州'] },
          { attr_value_name: '保质期', attr_child_value_name: '见包装' },
          { attr_value_name: '包装', attr_child_value_name: '礼盒' },
          { attr_value_name: '适用人群', attr_child_value_name: '通用' },
        ]),
        goods_desc: `<p><strong>${goods_name}</strong></p><p>精选原料，严格品控，品质生活从岚栖开始。</p><p><img src="${picture('banner', icon)}"></p>`,
        is_limit: option('max') ? 1 : 0,
        limit_type: 1,
        max_buy: Number(option('max') ?? 0),
        min_buy: 0,
      },
    },
  }
}

export const catalogue = seeded(() => ({ goods: rows.trim().split('\n').map(makeGoods) }))

export const findGoods = (goods_id: unknown) => catalogue.goods.find(({ detail }) => detail.goods.goods_id === Number(goods_id))
/**
 * Goes through the SKUs of each product and returns the product's detail with the match added as
 * `sku`, or undefined if there is none.
 */
export function findSku(sku_id: unknown) {
  for (const goods of catalogue.goods) {
    const sku = goods.detail.skuList.find(one => one.sku_id === Number(sku_id))
    if (sku) return { ...goods.detail, sku }
  }
}
/** What a member pays for one piece. */
export const priceOf = ({ sale_price, member_price }: GoodsSku) => (Number(member_price) < Number(sale_price) ? member_price : sale_price)

/**
 * The price is the first variety's sale price, so 102 is listed at its discount of 349.00. The
 * member price plays no part here.
 */
export const listed = ({ detail: { goods, skuList } }: Goods): SupplyGoods => ({
  goods_id: goods.goods_id,
  goods_name: goods.goods_name,
  goods_cover: goods.goods_cover_thumb_mid,
  area_name: zones[goods.label_ids[0]],
  price: skuList[0].sale_price,
  old_price: skuList[0].market_price,
})

api.get('/saas_supply_chain/getpages', async c => {
  const { goods_category, order, sort, keyword = '' } = await params(c)
  // Goods with another status than 1, such as the film camera, are left out. An empty keyword
  // matches each name.
  let found = catalogue.goods.filter(({ detail: { goods } }) => goods.status === 1 && goods.goods_name.includes(keyword))
  // A category that is absent, empty, 0 or not a number leaves the list unfiltered.
  if (Number(goods_category)) found = found.filter(({ detail }) => detail.goods.goods_category === Number(goods_category))
  // Any order other than price sorts by sales, and any sort other than asc runs downwards. Without
  // an order the rows keep the table's sequence.
  const value = (goods: Goods) => (order === 'price' ? Number(listed(goods).price) : goods.sold)
  if (order) found = found.slice().sort((a, b) => (value(a) - value(b)) * (sort === 'asc' ? 1 : -1))
  return ok(c, await paged(c, found.map(listed)))
})
api.get('/saas_supply_chain/categorySearch', async c => {
  const { name = '' } = await params(c)
  return ok(c, categories.filter(({ category_name }) => category_name.includes(name)))
})
api.get('/shop/goods/detail', async c => {
  const { goods_id, sku_id } = await params(c)
  // goods_id takes precedence; sku_id finds the product only when no goods_id is given. The status
  // is not looked at, so goods taken off the list can still be opened.
  const found = goods_id ? findGoods(goods_id)?.detail : findSku(sku_id)
  // Unknown goods give a successful reply with an empty array, not an error.
  if (!found) return ok(c, [])
  const { goods, skuList, goodsSpec, service, label_info, discount_info } = found
  // The chosen SKU's fields go to the top level. If sku_id is absent or belongs to other goods,
  // the first SKU is used.
  return ok(c, { ...(skuList.find(sku => sku.sku_id === Number(sku_id)) ?? skuList[0]), goods, skuList, goodsSpec, service, label_info, discount_info })
})
api.post('/shop/goods/browse', c => ok(c))
