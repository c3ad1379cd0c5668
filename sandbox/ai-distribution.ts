import type * as api from '../src/addon/zv_sora/api'
import { answer } from './answer'
import { dateText, daysAgo } from './basics'
import { picture, namedPictures } from './pictures'
import type { Member } from './state/members'

Object.assign(namedPictures, {
  'zv_sora/fenxiao/tgm': '🔖',
  'zv_sora/fenxiao/bjtt': '#d92b0d #ff8a5c',
  'images/default_poster': picture('poster', '🎬✨', '一句话，一部短片', '和我一起用AI创作'),
})

const names = [
  '山间客',
  '小满',
  '阿棠',
  '木子',
  '一禾',
  '南风',
  '晚晚',
  '老周',
  '豆豆妈',
  '林间',
  '青柠',
  '北北',
  '桃子',
  '大鹏',
  '一一',
  '糖糖',
  '石头',
  '安安',
  '小舟',
  '阿泽',
  '七七',
  '乐乐',
  '云朵',
  '米粒',
  '阿宁',
  '果果',
  '木木',
  '星星',
]
const faces = ['👩', '👨', '🧑', '👵', '🧔', '👧']
const profile = (nickname: string, index: number) => ({
  nickname,
  headimg: index % 5 === 4 ? '' : picture('avatar', faces[index % faces.length]),
})
const people = names.map((nickname, index) => ({
  // One invited member has deleted their account.
  memberInfo: index === 3 ? undefined : profile(nickname, index),
  level: (index % 3 === 2 ? 'two' : 'first') as api.Level,
  order_num: (index * 7) % 5,
}))
const orders = people.flatMap(({ memberInfo, level, order_num }, index) =>
  Array.from({ length: order_num }, (_, count): api.DistributionOrder & { level: api.Level } => {
    const [name, money] = [
      ['创作包', 48],
      ['达人包', 98],
      ['入门包', 18],
    ][(index + count) % 3] as [string, number]
    const commission = (forLevel: api.Level, rate: number) =>
      level === forLevel && count < 3 ? (money * rate).toFixed(2) : '0.00'
    return {
      level,
      order_id: `AI2026${8000 + index * 10 + count}`,
      name,
      first_commission: commission('first', 0.1),
      two_commission: commission('two', 0.03),
      memberInfo,
      create_time: dateText(daysAgo(index + count * 2)),
    }
  }),
)
/** Returns the rows of a referral level. Only the demo member has invited others. */
const rowsOfLevel = <Row extends { level: api.Level }>(
  { member_id }: Member,
  rows: Row[],
  level: api.Level,
) => rows.filter(row => member_id === 1001 && row.level === level)

answer<typeof api.bindDistributor>('POST /zv_sora/checkfenxiao', () => null)
answer<typeof api.getDistributionInfo>('GET /zv_sora/fenxiao/getfenxiaofnfo', ({ member }) => ({
  first_num: rowsOfLevel(member, people, 'first').length,
  second_num: rowsOfLevel(member, people, 'two').length,
  first_order_num: rowsOfLevel(member, orders, 'first').length,
  second_order_num: rowsOfLevel(member, orders, 'two').length,
}))
answer<typeof api.getDistributionOrderCounts>(
  'GET /zv_sora/fenxiao/getorderdata',
  ({ member }) => ({
    first_order: rowsOfLevel(member, orders, 'first').length,
    two_order: rowsOfLevel(member, orders, 'two').length,
  }),
)
answer<typeof api.getDistributionMembers>(
  'GET /zv_sora/fenxiao/getfenxiaomember',
  ({ member, params, page }) => page(rowsOfLevel(member, people, params.type)),
)
answer<typeof api.getDistributionOrders>(
  'GET /zv_sora/fenxiao/getfenxiaoorder',
  ({ member, params, page }) => page(rowsOfLevel(member, orders, params.type)),
)

answer<typeof api.getPromotionShare>(
  'GET /zv_sora/getshare',
  ({ member: { member_id }, origin }) => ({
    member_id,
    poster: [
      ['🎬✨', '一句话，一部短片'],
      ['🎨🌈', '想到就能画出来'],
      ['🛍️🚀', '商品自己会说话'],
    ].map(([emoji, title]) => picture('poster', emoji, title, '扫码和我一起创作')),
    url: `${origin}/wap/app/pages/index/index?mid=${member_id}`,
    appid: 'wx5a1f0e9c8b7d6e42',
  }),
)
answer<typeof api.getShortLink>('GET /zv_sora/getshortlink', ({ params }) => ({
  link: `#小程序://岚栖优选/${params.title}/${String(params.path).split('=')[1]}k3Xq`,
}))
