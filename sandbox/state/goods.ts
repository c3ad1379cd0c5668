import type { GoodsCategory, GoodsSku, SupplyGoods, SupplyGoodsDetail } from '../../src/api/goods'
import { addSeed, daysAgo, parseTable, seeded } from '../basics'
import { picture } from '../pictures'

/** `sub_title` appears below the name of every goods item of the department. */
const departments: [id: number, category_name: string, sub_title: string][] = [
  [2, '女装', '轻盈面料，随心搭配'],
  [3, '男装', '舒适版型，耐穿耐洗'],
  [4, '童装', '柔软安心，陪伴成长'],
  [5, '百货', '居家好物，用心选材'],
  [6, '数码', '全国联保，七天试用'],
  [7, '食品', '产地直供，新鲜到家'],
]
export const categories = departments.map(([id, category_name]) => ({ id, category_name }))

/**
 * Columns: department ID, group, categories of the group. Each category is a word from the names of
 * its goods.
 */
export const categoryGroups = parseTable(`
  2|衣裙|连衣裙 大衣
  2|鞋包|高跟鞋 短靴 手提包
  2|美妆配饰|口红 太阳镜 草帽 围巾
  3|上装|T恤 衬衫
  3|裤装|短裤 牛仔裤
  3|鞋帽皮具|跑步鞋 登山鞋 棒球帽 钱包
  4|玩具|小熊 拼图 风筝 溜溜球
  4|骑行|滑板车 自行车
  4|上学|书包 中筒袜
  5|居家|床垫 人字梯 香薰 绿植 花束
  5|厨房|保温杯 煎锅
  5|洗护|牙刷 剃须刀 洗衣液 卷纸
  5|出门|登机箱 野餐篮 自动伞 折扇
  6|影音|耳机 音箱 投影仪 麦克风 相机
  6|电脑|笔记本 平板 键盘 鼠标
  6|随身|手表 移动电源 手柄
  7|茶饮|绿茶 牛奶 咖啡豆
  7|零食|软糖 巧克力 曲奇 坚果
  7|生鲜|草莓 芒果
  7|粮油|大米 面线 蜂蜜
`)

export const zones: Record<string, string> = { 1: '优选专区', 2: '补贴专区' }

// Columns: emoji, name, department ID, price, list price, sales zone, and special settings as
// `name=value`.
const rows = `
  🍵|岚山高山云雾绿茶 250g|7|68|98|1|specs=清香 浓香
  🎧|无线降噪头戴耳机|6|399|599|1|specs=曜石黑 月光白 discount=349
  👕|纯棉圆领短袖T恤|3|59|99|1|specs=白色 黑色 灰色
  🥛|山泉纯牛奶 250ml×12盒|7|49.9|69|1|
  🎒|儿童轻便护脊书包|4|89|159|1|specs=小号 中号 大号
  👗|法式碎花连衣裙|2|169|299|1|specs=S M L
  📻|便携蓝牙音箱|6|129|199|1|discount=99
  ☕|不锈钢保温杯 500ml|5|45|79|1|specs=银色 藏青
  ⌚|智能运动手表|6|499|699|1|member=469
  🛏️|天然乳胶床垫|5|139|259|1|
  🫘|云南小粒咖啡豆|7|55|78|1|
  ⌨️|机械键盘 87键|6|269|369|1|specs=青轴 红轴
  🩳|速干运动短裤|3|69|129|1|
  🪜|加厚折叠人字梯|5|36|58|1|delivery=express
  🍬|草莓味软糖礼盒|7|29.9|39.9|1|
  🧸|婴儿安抚小熊|4|79|119|1|
  🧥|经典羊毛大衣|2|399|799|1|specs=S M L XL
  🪭|手绘真丝折扇|5|39|69|1|
  📽️|4K高清投影仪|6|1299|1899|1|
  👝|手工牛皮钱包|3|159|239|1|
  🍚|有机五常大米 5kg|7|75|99|1|
  🧻|家庭装卷纸 24卷|5|39.9|59.9|1|stock=3
  👜|限量联名手提包|2|99|149|1|stock=0
  📷|复古胶片相机|6|899|1099|1|status=0
  📱|补贴款平板电脑|6|1599|1999|2|
  🍳|补贴款不粘煎锅|5|199|329|2|
  🪥|补贴款电动牙刷|5|79.9|129|2|specs=白色 粉色
  🧣|补贴款羊毛围巾|2|89|149|2|
  🛴|补贴款儿童滑板车|4|129|219|2|
  🥜|补贴款坚果大礼包|7|69.9|99|2|
  🪒|补贴款男士剃须刀|5|149|239|2|
  🧴|新人体验装洗衣液|5|0.01|9.9|1|max=2
  🍓|丹东草莓 2斤装|7|59.9|89|1|
  👠|漆皮细跟高跟鞋|2|259|399|1|specs=36 37 38 39 discount=199
  🎮|无线游戏手柄|6|189|269|1|specs=暗夜紫 冰川白 discount=149
  🪴|桌面绿植盆栽|5|25.9||1|
  👟|透气缓震跑步鞋|3|299|459|1|specs=40 41 42 43 discount=239
  🪁|手绘沙燕风筝|4|45|68|1|
  🍯|百花蜂蜜 500g|7|48|66|1|
  👒|手编宽檐草帽|2|79|129|1|
  💻|轻薄笔记本电脑 14英寸|6|4599|5299|1|specs=16G 32G discount=4299
  🧳|静音万向轮登机箱|5|219|359|1|specs=湖蓝 砂金
  👔|免烫条纹商务衬衫|3|139|259|1|specs=M L XL
  🧦|儿童纯棉中筒袜 5双|4|29.9||1|
  🍫|黑巧克力 72%|7|35|49|1|
  💄|丝绒哑光口红|2|119|169|1|specs=正红 豆沙 砖红
  🎙️|电容直播麦克风|6|239|329|1|discount=199
  🕯️|雪松香薰蜡烛|5|68|98|1|discount=49.9
  👖|直筒水洗牛仔裤|3|159|269|1|specs=30 31 32 33
  🧩|木质拼图 200片|4|39|59|1|
  🥭|海南贵妃芒果 5斤|7|45.8|69|1|
  👢|侧拉链短靴|2|329|499|1|specs=36 37 38 discount=259
  🔋|快充移动电源 20000mAh|6|99|149|1|
  🧺|藤编野餐篮|5|85|129|1|
  🧢|刺绣棒球帽|3|49|79|1|specs=天蓝 米白 discount=35.5
  🪀|发光溜溜球|4|19.9||1|
  🍜|手工面线 8人份|7|32.8|45|1|
  🕶️|偏光太阳镜|2|129|229|1|discount=99
  🖱️|静音无线鼠标|6|59|89|1|
  ☂️|晴雨两用自动伞|5|55|89|1|
  🥾|防水徒步登山鞋|3|369|569|1|specs=40 41 42 discount=299
  🚲|儿童自行车 16寸|4|399|559|1|discount=339
  🍪|黄油曲奇礼盒|7|42|58|1|
  💐|鲜花花束 混搭款|5|88|128|1|
`

export interface CatalogueGoods {
  emoji: string
  detail: Omit<SupplyGoodsDetail, keyof GoodsSku>
  /** Number of pieces sold. The sort order "销量" uses this number. */
  sold: number
  /** IDs of department, group and category. */
  categories: number[]
}

const deliveries = {
  express: { name: '物流配送', desc: '由快递公司送货上门。' },
  store: { name: '门店自提', desc: '付款后到所选门店提货。' },
  local_delivery: { name: '同城配送', desc: '由门店骑手当日送达。' },
}
const money = (yuan: string | number) => Number(yuan).toFixed(2)

/**
 * Returns the groups of a department. A group's ID is the department's ID with another digit (21,
 * 22 …), and a category's ID is the group's ID with another digit (211, 212 …).
 */
const groupsOf = (department: number) =>
  categoryGroups
    .filter(([id]) => Number(id) === department)
    .map(([, name, words], index) => ({
      id: department * 10 + index + 1,
      name,
      words: words.split(' '),
    }))
/** Returns the IDs of a department, and of the group and category to which the name belongs. */
function findCategories(department: number, goods_name: string) {
  for (const { id, words } of groupsOf(department)) {
    const index = words.findIndex(word => goods_name.includes(word))
    if (index >= 0) return [department, id, id * 10 + index + 1]
  }
  return [department]
}

const services = [
  { service_name: '七天无理由退货', desc: '签收后七天内，商品完好可无理由退货。' },
  { service_name: '48小时发货', desc: '付款后 48 小时内从仓库发出。' },
]
const labels = [
  { label_id: 1, label_name: '包邮' },
  { label_id: 2, label_name: '正品保障' },
]
const attributes = [
  { attr_value_name: '品牌', attr_child_value_name: '岚栖' },
  { attr_value_name: '发货地', attr_child_value_name: ['浙江', '杭州'] },
  { attr_value_name: '包装', attr_child_value_name: '礼盒' },
  { attr_value_name: '售后', attr_child_value_name: '七天无理由退货' },
  { attr_value_name: '适用人群', attr_child_value_name: '通用' },
]

/** Special settings in the last column of the table, such as `discount=349`. */
type Settings = Partial<
  Record<'specs' | 'discount' | 'member' | 'stock' | 'status' | 'delivery' | 'max', string>
>
const parseSettings = (text: string): Settings =>
  Object.fromEntries(
    [...text.matchAll(/(\w+)=([^=]*?)(?= \w+=|$)/g)].map(([, name, value]) => [name, value]),
  )

/**
 * Returns one variant. Without special prices, each variant costs 10 yuan more than the previous
 * one.
 */
function makeSku(
  goods_id: number,
  [emoji, , , basePrice, listPrice]: string[],
  settings: Settings,
  spec: string,
  index: number,
): GoodsSku {
  const price = Number(basePrice) + index * 10
  return {
    sku_id: goods_id * 10 + index,
    goods_id,
    sku_name: spec,
    sku_image: picture('goods', emoji),
    sku_spec_format: spec,
    price: money(price),
    sale_price: money(settings.discount ?? price),
    member_price: money(settings.member ?? price),
    market_price: listPrice && money(listPrice),
    stock: Number(settings.stock ?? 200 - index * 10),
  }
}
function makeGoods(row: string[], index: number): CatalogueGoods {
  const [emoji, goods_name, department, , listPrice, zone, settingsText = ''] = row
  const goods_id = 101 + index
  const settings = parseSettings(settingsText)
  const specs = settings.specs?.split(' ')
  /** Whether the shop has entered little more than name and price. */
  const isBare = !listPrice
  const [, , sub_title] = departments.find(([id]) => id === Number(department))!
  const cover = picture('goods', emoji)
  const sidePictures = [picture('goods', emoji, 2), picture('goods', emoji, 3)]
  const sold = (goods_id * 37) % 900
  return {
    emoji,
    sold,
    categories: findCategories(Number(department), goods_name),
    detail: {
      skuList: (specs ?? ['']).map((spec, skuIndex) =>
        makeSku(goods_id, row, settings, spec, skuIndex),
      ),
      goodsSpec: specs ? [{ spec_name: '规格', spec_values: specs }] : [],
      service: isBare ? [] : services,
      label_info: isBare ? [] : labels,
      discount_info: settings.discount ? { active: { end_time: daysAgo(-2) } } : [],
      goods: {
        goods_id,
        goods_name,
        sub_title: isBare ? '' : sub_title,
        goods_image: [cover, ...sidePictures].join(','),
        goods_cover_thumb_mid: cover,
        goods_type: 'real',
        status: Number(settings.status ?? 1),
        sale_num: sold,
        unit: '件',
        is_discount: settings.discount ? 1 : 0,
        member_discount: settings.member ? 1 : '',
        supply_chain_goods: { tag: zone === '2' ? 4 : 1 },
        goods_category: Number(department),
        label_ids: [zone],
        delivery_type_list: settings.delivery ? { express: deliveries.express } : deliveries,
        attr_format: isBare ? undefined : JSON.stringify(attributes),
        goods_desc: `<p><strong>${goods_name}</strong></p><p>${sub_title}。严格品控，品质生活从岚栖开始。</p><p><img src="${sidePictures[1]}"></p>`,
        is_limit: settings.max ? 1 : 0,
        limit_type: 1,
        max_buy: Number(settings.max ?? 0),
        min_buy: 0,
      },
    },
  }
}

/** Goods of the shop. `unlisted` goods can be bought, but appear in no list. */
export const catalogue = seeded(() => ({
  goods: parseTable(rows).map(makeGoods),
  unlisted: [] as CatalogueGoods[],
}))
const allGoods = () => [...catalogue.goods, ...catalogue.unlisted]

/**
 * Adds a product that an area sells through the checkout and that needs no delivery. Returns its
 * `sku_id`.
 */
export function seedVirtualGoods(goods_id: number, emoji: string, name: string, price: string) {
  addSeed(() => {
    const item = makeGoods([emoji, name, '5', price, '', '1'], goods_id - 101)
    Object.assign(item.detail.goods, { goods_type: 'virtual', delivery_type_list: {} })
    catalogue.unlisted.push(item)
  })
  return goods_id * 10
}

export const findGoods = (goods_id: unknown) =>
  allGoods().find(({ detail }) => detail.goods.goods_id === Number(goods_id))
export function findSku(sku_id: unknown) {
  for (const goods of allGoods()) {
    const sku = goods.detail.skuList.find(sku => sku.sku_id === Number(sku_id))
    if (sku) return { ...goods.detail, sku }
  }
}
/** Returns the price of one piece for members. */
export const priceOf = ({ sale_price, member_price }: GoodsSku) =>
  Number(member_price) < Number(sale_price) ? member_price : sale_price

/** Returns the list entry of a goods item. */
export const goodsEntry = ({ detail: { goods, skuList } }: CatalogueGoods): SupplyGoods => ({
  goods_id: goods.goods_id,
  goods_name: goods.goods_name,
  goods_cover: goods.goods_cover_thumb_mid,
  area_name: zones[goods.label_ids[0]],
  price: skuList[0].sale_price,
  old_price: skuList[0].market_price,
})

export const onSale = () => catalogue.goods.filter(({ detail }) => detail.goods.status === 1)
export function sortGoods(
  goods: CatalogueGoods[],
  order?: string,
  direction?: string,
): CatalogueGoods[] {
  if (!order) return goods
  const valueOf = (item: CatalogueGoods) =>
    order === 'price' ? Number(goodsEntry(item).price) : item.sold
  const sign = direction === 'asc' ? 1 : -1
  return goods.toSorted((a, b) => (valueOf(a) - valueOf(b)) * sign)
}
export const isInCategory =
  (category: unknown) =>
  ({ categories }: CatalogueGoods) =>
    !Number(category) || categories.includes(Number(category))
const categoryEntry = (
  category_id: number,
  category_name: string,
  child_list: GoodsCategory[] = [],
): GoodsCategory => ({
  category_id,
  category_name,
  image: picture('icon', catalogue.goods.find(isInCategory(category_id))!.emoji),
  child_list,
})
/** Returns the departments with their groups, and the groups with their categories. */
export const categoryTree = () =>
  departments.map(([departmentId, departmentName]) => {
    const groups = groupsOf(departmentId).map(({ id, name, words }) => {
      const children = words.map((word, index) => categoryEntry(id * 10 + index + 1, word))
      return categoryEntry(id, name, children)
    })
    return categoryEntry(departmentId, departmentName, groups)
  })

/** Returns the list entry of a goods item, with additional fields for the shop's own lists. */
export const shopGoodsEntry = (goods: CatalogueGoods, isMember = false): SupplyGoods => {
  const {
    goods: { is_discount, member_discount, sale_num },
    skuList: [sku],
    label_info,
  } = goods.detail
  const hasMemberPrice = isMember && !!member_discount
  const memberPriceType = hasMemberPrice ? 'member_price' : ''
  return {
    ...goodsEntry(goods),
    price: hasMemberPrice ? sku.member_price : sku.sale_price,
    show_type: is_discount ? 'discount_price' : memberPriceType,
    sale_num,
    goods_label_name: label_info,
  }
}
