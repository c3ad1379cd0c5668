import type * as api from '../src/addon/little_demon_pusher/api'
import { answer } from './answer'
import { dateInDays, demand } from './basics'
import { picture } from './pictures'
import { seedSignedSeller } from './state/onboarding'
import { applyForPromotion, promotionOf, promotionTerms } from './state/promotions'

export const applicant = seedSignedSeller(1340, '巷口咖啡店主')
seedSignedSeller(1341, '新店店主', { voucher: '20.00' })

const platforms = [
  { name: '短视频', value: 1, pic: picture('icon', '🎬') },
  { name: '图文笔记', value: 2, pic: picture('icon', '📕') },
  { name: '探店点评', value: 3, pic: picture('icon', '⭐') },
]
answer<typeof api.getChoices>('GET /magic_push/push_platform_map', () => platforms)
answer<typeof api.getChoices>('GET /magic_push/award_type_map', () => [{ name: '金豆', value: 1 }])
answer<typeof api.getChoices>('GET /magic_push/push_type_map', () => [
  { name: '单次任务', value: 1 },
  { name: '每日任务', value: 2 },
])

answer<typeof api.applyForMagicPush>('POST /magic_push/apply', ({ member }) => {
  demand(!promotionOf(member), '您已申请过岚栖分发')
  demand(Number(member.voucher) >= promotionTerms.needed, '消费券不足', 1001)
  applyForPromotion(member)
  return null
})
answer<typeof api.savePushSettings>(
  'POST /magic_push/apply_modify',
  ({ member, params: { is_open, push_platform, push_type, everyone_times } }) => {
    const promotion = promotionOf(member)
    demand(promotion?.status, '岚栖分发尚未开通')
    demand(/^[1-9]\d*$/.test(everyone_times), '每人推广次数须为正整数')
    Object.assign(promotion, { is_open: Number(is_open), push_platform, push_type, everyone_times })
    return null
  },
)
answer<typeof api.getActivityCode>(
  'POST /magic_push/apply_qr_code',
  ({ member, params, origin }) => {
    demand(promotionOf(member)?.is_open, '活动未开启')
    const extend = encodeURIComponent(
      JSON.stringify({ invite_code: `LX${member.member_id}`, apply_id: params.merchant_id }),
    )
    const link = `${origin}/wap/addon/little_demon_pusher/pages/code_authorization/index?extend=${extend}`
    return { qr_code: `upload/code/${encodeURIComponent(link)}` }
  },
)

const stores = [
  '☕ 巷口咖啡',
  '🍲 老灶火锅',
  '🍰 甜屿烘焙',
  '💐 花间集',
  '🍜 阿婆面馆',
  '💇 青丝造型',
]
const branches = ['西湖店', '滨江店', '武林店']
function task(index: number, overrides: Partial<api.MagicPushTask> = {}): api.MagicPushTask {
  const [emoji, name] = stores[index % stores.length].split(' ')
  return {
    apply_id: index + 1,
    merchant_info: {
      pic: picture('goods', emoji),
      name: `${name}（${branches[Math.floor(index / stores.length)]}）`,
    },
    push_platform_name: platforms.slice(0, 3 - (index % 3)),
    push_type: (index % 2) + 1,
    award_type: index % 4 === 3 ? '消费券' : '金豆',
    award_num: `${2 + (index % 5)}.00`,
    threshold: 3,
    finished_count: index % 4,
    status: index === 2 ? 2 : 1,
    ...overrides,
  }
}
const open = Array.from({ length: 15 }, (_, index) => task(index))
const done = () =>
  [15, 16, 17].map(index => task(index, { status: 3, push_date: dateInDays(14 - index) }))

// Host apps use this endpoint without signing in: the planet ID identifies the member.
answer<typeof api.getTasks>(
  'GET /magic_push/task_list',
  ({ params, page }) => {
    demand(params.planet_id, '请先登录星球账户')
    return page(params.type === '2' ? done() : open)
  },
  { visitor: true },
)
answer<typeof api.getTaskCounts>(
  'GET /magic_push/task_count',
  () => ({ uncompleted_count: open.length, completed_count: done().length }),
  {
    visitor: true,
  },
)
