import type * as api from '../src/addon/turntable/api'
import { toFen } from '../src/utils/money'
import { answer } from './answer'
import { dateText, dateInDays, daysAgo, demand, seeded } from './basics'
import { namedPictures, picture } from './pictures'
import { coupons } from './state/coupons'
import { changeBalance } from './state/ledger'
import type { Member } from './state/members'
import { changePoints } from './state/points'

Object.assign(namedPictures, {
  turntable_head: picture('head', '🎁🪙'),
  turntable_bg: '#ffd9a8 #ff9d5c',
  rule_head: '📜',
  result_yes: '#ffe2b8 #ffffff',
  result_no: '#e9edf5 #ffffff',
  result_look: '🍀',
  'turntable/point': '🪙',
  'turntable/balance': '🧧',
  'turntable/coupon': '🎟️',
})

const cell = (
  award_id: number,
  award_type: number,
  emoji: string,
  award_name: string,
  overrides = {},
) => ({
  award_id,
  award_type,
  award_name,
  award_img: picture('icon', emoji),
  point: 0,
  balance: '0.00',
  ...overrides,
})
const miss = cell(-1, 0, '🍀', '谢谢参与')
const cells = [
  cell(1, 4, '🎧', '蓝牙耳机'),
  cell(2, 1, '🪙', '20积分', { point: 20 }),
  miss,
  cell(3, 2, '🧧', '1.88元红包', { balance: '1.88' }),
  cell(4, 3, '🎟️', '满100减10元'),
  cell(5, 1, '💰', '100积分', { point: 100 }),
  miss,
  cell(6, 4, '☕', '陶瓷马克杯'),
]
const themes = ['default', 'passionate_energy', 'noble_purple', 'ocean_blue', 'sunset_red']
const terms = { draws: 5, points: 10 }

const record = (
  record_id: number,
  game_id: number,
  member_id: number,
  prize: typeof miss,
  days = 0,
) => ({
  ...prize,
  record_id,
  game_id,
  member_id,
  create_time: dateText(daysAgo(days)),
  is_receive: 0,
  address: '',
})
export const wheel = seeded(() => ({
  /** All draws, newest first. */
  draws: [7, 4, 3, 1].map((cell, index) => record(4 - index, 1, 1001, cells[cell], index + 1)),
  stock: { 1: 2, 2: 500, 3: 50, 4: 100, 5: 20, 6: 5 } as Record<number, number>,
  /**
   * Index of the next result. Results follow the order of the cells, so that every prize can be
   * tried out.
   */
  nextCell: 0,
}))

function gameOf({ game_id }: Record<string, any>) {
  const id = Number(game_id) || 1
  demand(themes[id - 1], '活动不存在')
  return id
}
const drawsOf = (game: number, member?: Member) =>
  wheel.draws.filter(draw => draw.game_id === game && draw.member_id === member?.member_id)
/** Returns how often the member can still draw today. */
function drawsLeft(game: number, member?: Member) {
  if (!member) return 0
  const today = dateInDays(0)
  const drawsToday = drawsOf(game, member).filter(draw => draw.create_time.startsWith(today))
  return terms.draws - drawsToday.length
}

answer<typeof api.getTurntableInfo>(
  'GET /turntable/info',
  ({ member, params }) => {
    const game = gameOf(params)
    const winners = [
      '山间客',
      '小满',
      '阿禾同学',
      '晚风',
      '橘子汽水',
      '林深见鹿',
      '南乔',
      '一颗栗子',
    ]
    return {
      gameInfo: {
        template_name: themes[game - 1],
        status: 2,
        surplus_num: drawsLeft(game, member),
        points: terms.points,
        is_app: game !== 3,
        is_show_winner: 0,
        join_type: 1,
        join_frequency: terms.draws,
        level_id: 0,
        level_name: '',
        remark: '积分、红包和优惠券即时到账；实物奖品请在中奖记录中填写收货信息。',
        start_time: dateText(daysAgo(7)),
        end_time: dateText(daysAgo(-23)),
        banner_show: 0,
        no_winning_desc: '差一点就中奖了，再试一次吧',
      },
      award: cells,
      drawRecord: {
        data: winners.map((member_nick_name, index) => ({
          member_nick_name,
          award_name: cells[[1, 3, 4, 5, 7][index % 5]].award_name,
          create_time: dateText(daysAgo(index * 0.3 + 0.4)),
        })),
      },
      gameBanner: [],
    }
  },
  { visitor: true },
)

/** Returns the next result. A prize that is out of stock becomes a miss. */
function drawPrize() {
  const result = cells[wheel.nextCell % cells.length]
  wheel.nextCell++
  const isInStock = wheel.stock[result.award_id] > 0
  if (!isInStock) return miss
  wheel.stock[result.award_id]--
  return result
}
function creditPrize(member: Member, { point, balance, award_type }: typeof miss) {
  if (point) changePoints(member, 'wheel', point)
  changeBalance(member, 'balance', '活动奖励', toFen(balance))
  const isCoupon = award_type === 3
  if (isCoupon)
    coupons.claimed.push({
      id: coupons.claimed.length + 1,
      coupon_id: 1,
      member_id: member.member_id,
      create_time: dateText(daysAgo(0)),
      expire_time: dateText(daysAgo(-30)),
    })
}
answer<typeof api.drawTurntableLottery>('POST /turntable/lottery', ({ member, params }) => {
  const game = gameOf(params)
  demand(drawsLeft(game, member) > 0, '您的抽奖次数已用完')
  demand(member.point >= terms.points, '积分不足')
  changePoints(member, 'wheel', -terms.points)
  const prize = drawPrize()
  wheel.draws.unshift(record(wheel.draws.length + 1, game, member.member_id, prize))
  creditPrize(member, prize)
  return { ...prize, is_winning: prize === miss ? 0 : 1 }
})

answer<typeof api.getTurntableDrawRecord>(
  'GET /turntable/gameDrawRecord',
  ({ member, params, page }) =>
    page(drawsOf(gameOf(params), member).filter(({ award_type }) => award_type)),
)

answer<typeof api.saveTurntableAddress>('POST /turntable/saveAddress', ({ member, params }) => {
  const wonDraw = wheel.draws.find(
    draw => draw.record_id === Number(params.record_id) && draw.member_id === member.member_id,
  )
  demand(wonDraw?.award_type === 4, '中奖记录不存在')
  demand(!wonDraw.is_receive, '该奖品已兑换')
  demand(params.address_name && params.mobile && params.full_address, '请填写收货信息')
  Object.assign(wonDraw, {
    is_receive: 1,
    address: `${params.address_name} ${params.mobile} ${params.full_address}`,
  })
  return null
})
