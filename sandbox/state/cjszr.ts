import type {
  Avatar,
  CopywritingRecord,
  DigitalVideoTask,
  ModelSetting,
  PointLogEntry,
  SpeechTask,
  VipGoods,
  Voice,
} from '../../src/addon/cjszr/api'
import { dateText, daysAgo, demand, seeded } from '../basics'
import type { Member } from './members'
import { onPaid } from './orders'

/** Six-second videos of people speaking, and the audio of their speech. */
export const speakerVideos = ['host', 'teacher', 'cook'].map(name => `upload/people/${name}.mp4`)
export const speechAudio = 'upload/people/speech.mp3'

export const pointPackages: VipGoods[] = [
  {
    id: 1,
    title: '体验套餐',
    price: '9.90',
    origin_price: '19.90',
    amount: 110,
    gift_amount: 10,
    yxq: 30,
  },
  {
    id: 2,
    title: '月度套餐',
    price: '49.00',
    origin_price: '99.00',
    amount: 600,
    gift_amount: 100,
    yxq: 90,
  },
  {
    id: 3,
    title: '季度套餐',
    price: '128.00',
    origin_price: '258.00',
    amount: 1680,
    gift_amount: 380,
    yxq: 180,
  },
  {
    id: 4,
    title: '年度套餐',
    price: '298.00',
    origin_price: '598.00',
    amount: 4000,
    gift_amount: 1000,
    yxq: 365,
  },
]

/**
 * A job that takes some time: its member, and the end times of its review and of its processing.
 */
interface Job {
  member_id: number
  reviewed?: number
  due?: number
}
/**
 * Returns the timestamp `seconds` from now. In tests, returns the current time, so that jobs finish
 * without waiting.
 */
export const timeIn = (seconds: number) => Date.now() + (process.env.VITEST ? 0 : seconds * 1000)
/** Timestamp in the far future, for demo jobs that never finish. */
const never = Date.now() * 2

type Seed<Row> = Omit<Partial<Row>, 'title'> & Job
const owner = { member_id: 1001 }
/** Values of `shenhe`, the status of the review. */
const reviewStatus = { pending: 1, passed: 2, rejected: 3 }
const inReview = { ...owner, shenhe: reviewStatus.pending, reviewed: never, due: never }
const inProgress = { ...owner, shenhe: reviewStatus.passed, due: never }

const avatar = (
  avatar_id: number,
  model: string,
  title: string,
  overrides: Partial<Seed<Avatar>> = {},
) => ({
  ...owner,
  avatar_id,
  model,
  title,
  file_url: speakerVideos[avatar_id % speakerVideos.length],
  shenhe: reviewStatus.passed,
  current_status: 'completed',
  _id: `avatar_${avatar_id}`,
  ...overrides,
})
const voice = (id: number, model: string, title: string, overrides: Partial<Seed<Voice>> = {}) => ({
  ...owner,
  id,
  model,
  title,
  name: title,
  shenhe: reviewStatus.passed,
  status: 'completed',
  _id: `voice_${id}`,
  create_time: dateText(daysAgo((40 - id) * 2)),
  ...overrides,
})
/** Overrides for avatars and voices that are not finished: they have no `_id` yet. */
const unfinished = { _id: undefined }

const texts = [
  '大家好，欢迎来到岚栖优选。好物不必贵，好价天天有。',
  '这款保温杯，早上装的热水，晚上喝还烫嘴。',
  '周末市集又来啦，带上家人，一起来逛逛吧。',
  '春天第一口明前龙井，清香回甘，限时尝鲜。',
  '点个关注，不迷路，好物推荐天天更新。',
]
const speechTask = (id: number, overrides: Partial<Seed<SpeechTask>> = {}) => ({
  ...owner,
  id,
  content: texts[id % texts.length],
  shenhe: reviewStatus.passed,
  _audio_url: `${speechAudio}?${id}`,
  create_time: dateText(daysAgo((30 - id) * 1.3)),
  ...overrides,
})

const videoTask = (id: number, title: string, overrides: Partial<Seed<DigitalVideoTask>> = {}) => ({
  ...owner,
  id,
  title,
  shenhe: reviewStatus.passed,
  video_status: 2,
  video_url: speakerVideos[id % speakerVideos.length],
  ...overrides,
})

const copy = (subject: string, content: string, days: number): CopywritingRecord & Job => ({
  ...owner,
  subject,
  content: `<p>${content}</p>`,
  create_time: dateText(daysAgo(days)),
})

/** Changes of the points balance that recur. `up` is 1 for credits and 2 for charges. */
const recurringChanges: [up: 1 | 2, amount: number, remark: string][] = [
  [2, 20, '克隆形象'],
  [2, 26, '合成视频'],
  [2, 3, 'AI文案'],
  [1, 110, '购买体验套餐'],
  [2, 8, '克隆声音'],
  [2, 12, '合成视频'],
  [1, 26, '合成失败返还'],
]

export const digitalHumans = seeded(() => ({
  settings: {
    avatar_model_bz: 1,
    avatar_model_pro: 1,
    avatar_model_vpro: 1,
    voice_model_v7: 1,
    voice_model_pro: 1,
    voice_model_3d: 1,
    voice_model_vpro: 1,
    kd_am_bz: 20,
    kd_am_pro: 50,
    kd_am_vpro: 90,
    kd_vm_v7: 8,
    kd_vm_pro: 5,
    kd_vm_3d: 15,
    kd_vm_vpro: 30,
    kd_video_bz: 1,
    kd_video_pro: 2,
    kd_video_vpro: 4,
    kd_ai_text: 1,
  } as Record<ModelSetting, number>,
  avatars: [
    avatar(34, 'V7', '店长小岚', { ...unfinished, ...inProgress, current_status: 'pending' }),
    avatar(33, 'V7', '品牌主播', { ...unfinished, ...inReview, current_status: 'pending' }),
    avatar(32, 'V7', '带货达人'),
    avatar(31, 'V7', '侧脸试拍', {
      ...unfinished,
      current_status: 'failed',
      task_message: '未识别到清晰的正脸，请重新拍摄',
    }),
    avatar(30, 'V7', '街头采访', {
      ...unfinished,
      shenhe: reviewStatus.rejected,
      shenhe_reason: '视频中有多人出镜',
      current_status: 'pending',
    }),
    ...Array.from({ length: 9 }, (_, index) =>
      avatar(
        29 - index,
        'V7',
        ['门店讲解员', '美食主厨', '晨间播报', '新品体验官'][index % 4] + (index + 1),
      ),
    ),
    avatar(12, 'Pro', '商务形象'),
    avatar(11, 'Pro', '厨房课堂'),
  ] as (Avatar & Job & { model: string })[],
  voices: [
    voice(34, 'V7', '温柔女声', { ...unfinished, ...inProgress, status: 'pending' }),
    voice(33, 'V7', '我的声音'),
    voice(32, 'V7', '播音男声', { ...unfinished, ...inReview, status: 'pending' }),
    voice(31, 'V7', '方言试录', {
      ...unfinished,
      shenhe: reviewStatus.rejected,
      shenhe_reason: '背景噪音过大，请重新录制',
      status: 'pending',
    }),
    voice(30, 'V7', '地铁录音', { ...unfinished, status: 'failed' }),
    ...Array.from({ length: 8 }, (_, index) => voice(29 - index, 'V7', `直播备用${index + 1}`)),
    voice(12, 'Pro', '快速配音'),
    voice(11, '3D', '英文旁白'),
  ] as (Voice & Job)[],
  speeches: [
    speechTask(29, { ...inProgress, _audio_url: undefined }),
    speechTask(28),
    speechTask(27, { ...inReview, _audio_url: undefined }),
    speechTask(26, {
      shenhe: reviewStatus.rejected,
      shenhe_reason: '文案中含有绝对化用语',
      _audio_url: undefined,
    }),
    ...Array.from({ length: 4 }, (_, index) => speechTask(25 - index)),
  ] as (SpeechTask & Job)[],
  videos: [
    videoTask(29, '新品上架播报', { ...inProgress, video_status: 1, video_url: '' }),
    videoTask(28, '保温杯种草'),
    videoTask(27, '周末市集预告', { ...inReview, video_status: 0, video_url: '' }),
    videoTask(26, '夸张对比测评', {
      shenhe: reviewStatus.rejected,
      shenhe_reason: '画面含有对比贬低内容',
      video_status: 0,
      video_url: '',
    }),
    videoTask(25, '无声片段', { video_status: 3, video_url: '' }),
    ...Array.from({ length: 8 }, (_, index) =>
      videoTask(
        24 - index,
        ['龙井开采', '门店导览', '客服答疑', '节日问候'][index % 4] + (index > 3 ? '（二）' : ''),
      ),
    ),
  ] as (DigitalVideoTask & Job)[],
  copies: [
    copy('明前龙井', '春天的第一口鲜，藏在这一杯明前龙井里。', 1),
    copy('男士衬衫', '通勤一整天，依然笔挺。不是你会熨衣服，是它会。', 3),
    ...Array.from({ length: 11 }, (_, index) =>
      copy(
        ['便携榨汁机', '香薰蜡烛', '儿童雨靴'][index % 3],
        '好看、好用、好收纳，买一次就懂。',
        5 + index * 2,
      ),
    ),
  ],
  /** Points balance by member ID. */
  points: { 1001: 320 } as Record<number, number>,
  changes: Array.from({ length: 33 }, (_, index): PointLogEntry & Job => {
    const [up, amount, remark] = recurringChanges[index % recurringChanges.length]
    return {
      ...owner,
      id: 33 - index,
      up,
      amount,
      remark,
      create_time: dateText(daysAgo(index * 1.7) - 5400),
    }
  }),
}))

type ListName = 'avatars' | 'voices' | 'speeches' | 'videos'
type Row = (typeof digitalHumans)[ListName][number]

/** Sets the fields of a finished avatar, voice, speech or video. */
function finishJob(row: Row) {
  row.due = undefined
  if ('avatar_id' in row)
    Object.assign(row, { current_status: 'completed', _id: `avatar_${row.avatar_id}` })
  else if ('model' in row) Object.assign(row, { status: 'completed', _id: `voice_${row.id}` })
  else if ('content' in row) row._audio_url = `${speechAudio}?${row.id}`
  else if ('video_status' in row)
    Object.assign(row, {
      video_status: 2,
      video_url: speakerVideos[row.id % speakerVideos.length],
    })
}
/** Returns the member's own rows, after updating those whose review or processing has ended. */
export function ownRows<Name extends ListName>(
  name: Name,
  { member_id }: Member,
): (typeof digitalHumans)[Name] {
  const rows = digitalHumans[name].filter(row => row.member_id === member_id)
  for (const row of rows) {
    const isReviewOver = row.reviewed && row.reviewed <= Date.now()
    if (isReviewOver) Object.assign(row, { shenhe: reviewStatus.passed, reviewed: undefined })
    const isProcessed = row.due && !row.reviewed && row.due <= Date.now()
    if (isProcessed) finishJob(row)
  }
  return rows as (typeof digitalHumans)[Name]
}
/** Returns the initial fields of a job. With `isReviewed`, a review of 15 seconds comes first. */
export const jobFields = ({ member_id }: Member, isReviewed: boolean, seconds: number) => ({
  member_id,
  shenhe: isReviewed ? reviewStatus.pending : reviewStatus.passed,
  reviewed: isReviewed ? timeIn(15) : undefined,
  due: timeIn(seconds + (isReviewed ? 15 : 0)),
})
export const nextId = (name: ListName | 'changes') =>
  Math.max(0, ...digitalHumans[name].map(row => ('avatar_id' in row ? row.avatar_id : row.id))) + 1

export const pointBalance = ({ member_id }: Member) => digitalHumans.points[member_id] ?? 0
/** Charges points for a job. */
export function payPoints(member: Member, price: number, remark: string) {
  demand(pointBalance(member) >= price, '点数不足，请先购买套餐')
  changePoints(member, -price, remark)
}
onPaid.cjszr = order => changePoints(order, order.more.package.amount, order.more.body)
function changePoints({ member_id }: { member_id: number }, amount: number, remark: string) {
  digitalHumans.points[member_id] = (digitalHumans.points[member_id] ?? 0) + amount
  digitalHumans.changes.unshift({
    member_id,
    id: nextId('changes'),
    up: amount > 0 ? 1 : 2,
    amount: Math.abs(amount),
    remark,
    create_time: dateText(daysAgo(0)),
  })
}
