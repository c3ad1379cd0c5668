import type * as coupon from '../../src/api/coupon'
import type * as invite from '../../src/api/invite'
import type * as api from '../../src/api/membership'
import type * as profile from '../../src/api/profile'
import { endpoints } from '../../src/config/endpoints'
import { answer } from '../answer'
import { dateText, dateInDays, daysAgo, demand, seeded } from '../basics'
import { couponsOf, couponTypes, couponFacts } from '../state/coupons'
import { levels } from '../state/levels'
import { accounts, inviteCodeOf, type Member } from '../state/members'
import { changePoints } from '../state/points'

// ---- profile ----

function changeField(member: Member, field: string, value: unknown) {
  Object.assign(member, { [field]: value })
}
answer<typeof profile.modifyMemberField>(
  'PUT /member/modify/:field',
  ({ member, params: { field, value } }) => {
    demand(['headimg', 'nickname', 'sex', 'birthday'].includes(field), '不支持修改该资料')
    demand(field !== 'nickname' || value, '名字不能为空')
    changeField(member, field, value)
  },
)
answer<typeof profile.updateCommunityBackImage>(
  'POST /sow_community/upBackImg',
  ({ member, params }) => changeField(member, 'back_img', params.back_img),
)
answer<typeof profile.updateCommunityIntro>('POST /sow_community/upIntro', ({ member, params }) =>
  changeField(member, 'intro', params.intro),
)

// ---- invited members ----

export const invitees = seeded((): { list: invite.Invitee[] } => ({
  list: Array.from({ length: 34 }, (_, index) => ({
    phone: String(13512340007 + index * 7654321),
    bind_code_time: dateText(daysAgo(2 + index * 1.7)),
  })),
}))
answer<typeof invite.getInviteInfo>('GET /cloud/invite_code_info', ({ member, page }) => {
  const invite_code = inviteCodeOf(member)
  const bound = accounts.members
    .filter(account => account.bind_code === invite_code)
    .map(({ mobile }) => ({ phone: mobile, bind_code_time: dateText(daysAgo(0)) }))
  const { total, data } = page([...bound, ...(member.member_id === 1001 ? invitees.list : [])])
  return { invite_code, total, list: data }
})

// ---- coupons ----

const statuses = { 1: '可使用', 2: '已使用', 3: '已过期', 4: '已失效' }
answer<typeof coupon.getCouponTypes>('GET /shop/coupon_type', () => couponTypes, { visitor: true })
answer<typeof coupon.getMemberCouponCounts>(
  'GET /shop/member/coupon/status_count',
  ({ member: { member_id } }) =>
    Object.entries(statuses).map(([key, status_name]) => {
      const status = Number(key) as coupon.CouponStatus
      return { status, status_name, count: couponsOf(member_id, status).length }
    }),
)
answer<typeof coupon.getMemberCoupons>(
  'GET /shop/member/coupon',
  ({ member: { member_id }, params: { status, type }, page }) =>
    page(
      couponsOf(member_id, Number(status) as coupon.CouponStatus)
        .filter(({ kind }) => type === 'all' || kind.type === Number(type))
        .map(({ own: { coupon_id, expire_time }, kind }) => ({
          ...couponFacts(kind),
          coupon_id,
          expire_time,
        })),
    ),
)

// ---- member levels and the daily check-in ----

answer<typeof api.getLevels>(`GET /${endpoints.memberLevels}`, ({ member }) => ({
  growth: member.member_id === 1001 ? 640 : 0,
  levels,
}))

const rewards = [5, 5, 10, 10, 15, 15, 50]
/** Last check-in day of each member, and the number of consecutive days up to it. */
export const checkIns = seeded(
  (): { byMember: Record<number, { day: string; streak: number }> } => ({
    byMember: { 1001: { day: dateInDays(-1), streak: 3 } },
  }),
)
/** Returns whether the member has checked in today, and the current number of consecutive days. */
function checkInOf({ member_id }: Member) {
  const { day = '', streak = 0 } = checkIns.byMember[member_id] ?? {}
  const isUninterrupted = day >= dateInDays(-1)
  return { is_signed_today: day === dateInDays(0), streak: isUninterrupted ? streak : 0 }
}
answer<typeof api.getDailySign>(`GET /${endpoints.dailySign}`, ({ member }) => {
  const { is_signed_today, streak } = checkInOf(member)
  /** Number of days checked in during the current round of seven days. */
  const signedDays = is_signed_today ? ((streak - 1) % 7) + 1 : streak % 7
  return {
    is_signed_today,
    streak,
    days: rewards.map((point, index) => ({ point, is_signed: index < signedDays })),
    rules: [
      '每天可签到一次，签到后积分立即到账。',
      '连续签到7天为一轮，第7天奖励最多。',
      '中断后从第1天重新开始。',
    ],
  }
})
answer<typeof api.signToday>(`POST /${endpoints.dailySign}`, ({ member }) => {
  const { is_signed_today, streak } = checkInOf(member)
  demand(!is_signed_today, '今天已签到，明天再来吧')
  const point = rewards[streak % 7]
  checkIns.byMember[member.member_id] = { day: dateInDays(0), streak: streak + 1 }
  changePoints(member, 'sign', point)
  return { point }
})
