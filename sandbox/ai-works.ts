import type * as api from '../src/api/aiArea'
import type { getAccountByType, getPointLog } from '../src/api/wallet'
import { answer } from './answer'
import {
  dateText,
  daysAgo,
  demand,
  orderNumber,
  parseTable,
  randomKey,
  refuse,
  seeded,
} from './basics'
import { picture } from './pictures'
import { type Member, memberById } from './state/members'
import { addOrder, onPaid, type Order, orders } from './state/orders'
import { changePoints, pointSources, points } from './state/points'

// ---- points ----

answer<typeof getAccountByType>('GET /member/account/fromtype/:type', () =>
  Object.fromEntries(Object.entries(pointSources).map(([key, name]) => [key, { name }])),
)
answer<typeof getPointLog>(
  'GET /member/account/point',
  ({ member, params: { from_type, amount_type, create_time = {} }, page }) => {
    const { 0: first = '', 1: last = '9999' } = create_time
    const changes = points.changes.filter(
      ({ member_id, source, amount, time }) =>
        member_id === member.member_id &&
        (!from_type || source === from_type) &&
        (amount_type === 'all' || amount > 0 === (amount_type === 'income')) &&
        time.slice(0, 10) >= first &&
        time.slice(0, 10) <= last,
    )
    const { data: rows, ...rest } = page(changes)
    const months = [...new Set(rows.map(({ time }) => time.slice(0, 7)))]
    return {
      ...rest,
      data: months.map(key => {
        const [year, month] = key.split('-').map(Number)
        const month_data = rows
          .filter(({ time }) => time.startsWith(key))
          .map(({ id, source, amount, time }) => ({
            id,
            account_data: amount,
            from_type_name: pointSources[source],
            create_time: time,
          }))
        return { month_info: { year, month }, month_data }
      }),
    }
  },
)

// ---- points packages, their orders and card codes: the same for AI videos and AI pictures ----

// Columns: type, name, emoji, price in yuan, points, number of codes, days of validity.
const rows = `
  recharge|尝鲜包|🌱|6.00|60
  recharge|入门包|🎈|18.00|200
  recharge|创作包|🎨|48.00|600
  recharge|达人包|🚀|98.00|1300
  recharge|工作室包|🎬|298.00|4200
  recharge|年度包|👑|888.00|13800
  card|体验卡|🎫|30.00|100|3|30
  card|好友分享卡|🎁|88.00|200|5|0
  card|团队卡|🧑‍🤝‍🧑|388.00|600|8|365
  card|渠道卡|🏪|1688.00|1000|20|0
`
const packages = parseTable(rows).map(
  ([type, name, emoji, price, point, num, day], index): api.CreditPackage => {
    return {
      id: index + 1,
      type,
      name,
      image: picture('goods', emoji),
      price,
      point: Number(point),
      num: Number(num) || undefined,
      day: day === undefined ? undefined : Number(day),
    }
  },
)

type Area = 'zv_sora' | 'ai_image'
interface Card extends api.CardCode {
  area: Area
  member_id: number
}
const card = (
  area: Area,
  member_id: number,
  id: number,
  point: number,
  days: number,
  overrides = {},
): Card => ({
  area,
  member_id,
  id,
  num: `LX${(987654321 + id * 7919).toString(36).toUpperCase()}${area === 'zv_sora' ? 'V' : 'P'}`,
  point,
  expire_time: days && dateText(daysAgo(-days)),
  is_use: 0,
  is_export: 0,
  ...overrides,
})

const createPackageOrder = (
  member: Pick<Member, 'member_id'>,
  trade_type: Area,
  chosen: api.CreditPackage,
) =>
  addOrder({
    member_id: member.member_id,
    trade_type,
    goods: [],
    goods_money: chosen.price,
    delivery_money: '0.00',
    discount_money: '0.00',
    order_money: chosen.price,
    more: { package: chosen },
  })

/** Adds an order of the demo member. Every fourth order is unpaid. */
function seedPackageOrder(area: Area, areaIndex: number, index: number) {
  const chosenPackage = packages[(index * 3) % packages.length]
  const order = createPackageOrder({ member_id: 1001 }, area, chosenPackage)
  const order_id = 8001 + areaIndex * 100 + index
  const create_time = dateText(daysAgo(40 - index * 3 - areaIndex))
  Object.assign(order, { order_id, order_no: orderNumber(order_id), create_time })
  const isPaid = index % 4 > 0
  if (isPaid)
    Object.assign(order, {
      status: '2',
      pay: { type: 'balancepay', type_name: '余额支付', pay_time: create_time },
    })
}
function seedCard(index: number): Card {
  const area = index % 2 ? 'ai_image' : 'zv_sora'
  const point = [100, 200, 600][index % 3]
  const days = index % 5 ? 30 + index : 0
  return card(area, 1001, 24 - index, point, days, {
    is_use: Number(index % 7 === 4),
    is_export: Number(index % 7 > 2),
  })
}
export const cards = seeded(() => {
  for (let index = 0; index < 13; index++) seedPackageOrder('zv_sora', 0, index)
  for (let index = 0; index < 13; index++) seedPackageOrder('ai_image', 1, index)
  return { list: Array.from({ length: 24 }, (_, index) => seedCard(index)) }
})

/** Delivers a paid package: points, or codes that can be redeemed for points. */
function deliverPackage(order: Order) {
  const { type, point, num = 0, day = 0 }: api.CreditPackage = order.more.package
  const member = memberById(order.member_id)!
  if (type !== 'card') return changePoints(member, 'recharge', point)
  const firstId = Math.max(...cards.list.map(({ id }) => id)) + 1
  for (let count = 0; count < num; count++)
    cards.list.unshift(
      card(order.trade_type as Area, member.member_id, firstId + count, point, day, {
        num: randomKey().toUpperCase(),
      }),
    )
}

const areas: [Area, string, string, string][] = [
  ['zv_sora', '/zv_sora/zvsora', '/zv_sora/sora/cardverify', 'num'],
  ['ai_image', '/ai_image/aiimage', '/ai_image/aiimagecard/verify', 'card_num'],
]
for (const [area, path, redeem, codeField] of areas) {
  onPaid[area] = deliverPackage
  const ownCard = ({ member_id }: Member, id: unknown) =>
    cards.list.find(card => card.member_id === member_id && card.id === Number(id)) ??
    refuse('卡密不存在')

  answer<api.AreaSales['listCreditPackages']>(`GET ${path}package`, ({ page }) => page(packages))
  answer<api.AreaSales['createPackageOrder']>(`POST ${path}order`, ({ member, params }) => {
    const chosenPackage =
      packages.find(({ id }) => id === Number(params.package_id)) ?? refuse('套餐不存在')
    const { trade_type, order_id } = createPackageOrder(member, area, chosenPackage)
    return { trade_type, trade_id: order_id }
  })
  answer<api.AreaSales['listPackageOrders']>(
    `GET ${path}order`,
    ({ member, params: { status }, page }) => {
      const packageOrders = orders.list
        .filter(
          order =>
            order.member_id === member.member_id && order.trade_type === area && order.more.package,
        )
        .map(order => ({
          name: order.more.package.name,
          type: order.more.package.type,
          create_time: order.create_time,
          order_money: order.order_money,
          status: order.status === '1' ? 1 : 10,
        }))
        .filter(order => !status || order.status === Number(status))
      return page(packageOrders.sort((a, b) => b.create_time.localeCompare(a.create_time)))
    },
  )

  answer<api.AreaSales['listCardCodes']>(`GET ${path}card`, ({ member, page }) =>
    page(
      cards.list
        .filter(card => card.member_id === member.member_id && card.area === area)
        .map(card => ({ ...card, num: undefined, [codeField]: card.num })),
    ),
  )
  answer<api.AreaSales['toggleCardCodeExport']>(`PUT ${path}card/:id`, ({ member, params }) => {
    const card = ownCard(member, params.id)
    card.is_export = 1 - card.is_export
  })
  answer<api.AreaSales['deleteCardCode']>(`DELETE ${path}card/:id`, ({ member, params }) => {
    cards.list.splice(cards.list.indexOf(ownCard(member, params.id)), 1)
  })
  answer<api.AreaSales['redeemCardCode']>(`POST ${redeem}/:code`, ({ member, params }) => {
    const card = cards.list.find(({ num }) => num === params.code) ?? refuse('卡密不存在')
    demand(!card.is_use, '卡密已被使用')
    demand(!card.expire_time || String(card.expire_time) > dateText(daysAgo(0)), '卡密已过期')
    card.is_use = 1
    changePoints(member, 'card', card.point)
  })
}
answer<typeof api.createOpeningOrder>('POST /zv_sora/zvsorasoft', ({ member }) => {
  const { trade_type, order_id } = addOrder({
    member_id: member.member_id,
    trade_type: 'zv_sora_soft',
    goods: [],
    goods_money: '99.00',
    delivery_money: '0.00',
    discount_money: '0.00',
    order_money: '99.00',
    more: {},
  })
  return { trade_type, trade_id: order_id }
})

// ---- help articles ----

const questions = `
  🎨|如何写好提示词|主体、场景、光线，三句话就够
  🪙|积分怎么获得|充值套餐，或用卡密兑换
  🎫|卡密是什么|可以送给朋友的积分
  ⏳|制作需要多久|图片几秒，视频几分钟
  💾|作品保存多久|24小时内请存到相册
  🚫|为什么会失败|提示词可能没有通过审核
  📐|怎样选择比例|竖屏适合短视频，横屏适合宣传片
  🖼️|参考图有什么用|让画面更接近您的想法
  ✨|什么是AI润色|把一句话写成一个画面
  🔁|失败会扣积分吗|不会，积分自动退回
  🛍️|能用作商品图吗|可以，请先确认商品的细节
  👩‍💻|还有问题找谁|在线客服每天九点到二十一点
`
const articles = parseTable(questions).map(([emoji, title, desc], index): api.HelpArticle => {
  const content = `<h2>${title}</h2><p>${desc}。下面是我们的建议：</p><ol><li>先想清楚谁会看到它；</li><li>一次只改一处，再看效果；</li><li>喜欢的结果请及时保存。</li></ol><p><img src="${picture('banner', emoji)}"></p><p>想马上试试？<a href="/addon/shop/pages/ai/home/index">去创作</a></p>`
  return {
    id: index + 1,
    title,
    desc,
    image: picture('icon', emoji),
    create_time: dateText(daysAgo(index * 4 + 1)),
    view_num: index === 11 ? 0 : 1280 - index * 97,
    content,
  }
})
for (const path of ['/zv_sora/zvsorahelp', '/ai_image/aiimagehelp']) {
  answer<typeof api.listVideoHelp>(
    `GET ${path}`,
    ({ page }) => page(articles.map(article => ({ ...article, content: undefined }))),
    {
      visitor: true,
    },
  )
  answer<typeof api.getVideoHelp>(
    `GET ${path}/:id`,
    ({ params }) => articles.find(({ id }) => id === Number(params.id)) ?? refuse('文章不存在'),
    { visitor: true },
  )
}
answer<typeof api.getImageConfig>('GET /ai_image/config/getconfig', () => ({
  chat_point: 1,
  alias_name: '积分',
}))
answer('GET /saas_common/hello_world', () => '你好，岚栖', { visitor: true })
