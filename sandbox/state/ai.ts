import type { VideoJob } from '../../src/addon/zv_sora/api'
import type { ImageJob } from '../../src/api/ai'
import { fromFen, toFen } from '../../src/utils/money'
import { dateText, daysAgo, demand, parseTable, seeded } from '../basics'
import { picture } from '../pictures'
import { demoVideo } from '../video'
import { type Member, memberById } from './members'
import { changePoints } from './points'

// ---- payment of AI jobs ----

export interface JobPayment {
  points: number
  /** In fen. */
  vouchers: number
  free: number
}
/** Deducts a payment from the member's points, vouchers and free uses, or refunds it. */
function applyPayment(
  member_id: number,
  { points, vouchers, free }: JobPayment,
  type: 'charge' | 'refund',
) {
  const member = memberById(member_id)!
  const sign = type === 'refund' ? 1 : -1
  if (points) changePoints(member, type === 'refund' ? 'refund' : 'create', sign * points)
  member.voucher = fromFen(toFen(member.voucher) + sign * vouchers)
  ai.freeUses[member_id] = (ai.freeUses[member_id] ?? 0) + sign * free
}
/**
 * Chooses how the member pays for a job: with a free use if there is one, otherwise with vouchers
 * if they cover the price, otherwise with points.
 */
function choosePayment({ member_id, voucher }: Member, points: number): JobPayment {
  const nothing = { points: 0, free: 0, vouchers: 0 }
  const price = toFen(points)
  if (points && ai.freeUses[member_id]) return { ...nothing, free: 1 }
  if (toFen(voucher) >= price) return { ...nothing, vouchers: price }
  return { ...nothing, points }
}
export function payForJob(member: Member, points: number): JobPayment {
  const payment = choosePayment(member, points)
  demand(member.point >= payment.points, '积分不足，请先充值')
  applyPayment(member.member_id, payment, 'charge')
  return payment
}

// ---- AI jobs ----

/**
 * A picture or video that takes some time to create. If the prompt contains "失败", the job fails and
 * its payment is refunded.
 */
interface Work {
  member_id: number
  prompt: string
  /** End time and payment of the job; undefined once the job has ended. */
  due?: { time: number; payment: JobPayment }
}
/** Charges the member for a job and returns the fields of the job. */
export const startJob = (member: Member, points: number, seconds: number) => ({
  member_id: member.member_id,
  due: {
    payment: payForJob(member, points),
    time: Date.now() + (process.env.VITEST ? 0 : seconds * 1000),
  },
})

/**
 * Ends a job whose time has come, and refunds it if it has failed. Returns undefined if the job is
 * still running or had already ended.
 */
function finishJob(work: Work): 'success' | 'failure' | undefined {
  const { due, member_id, prompt } = work
  if (!due || due.time > Date.now()) return
  delete work.due
  if (!prompt.includes('失败')) return 'success'
  applyPayment(member_id, due.payment, 'refund')
  return 'failure'
}

export interface PictureWork extends Work, Omit<ImageJob, 'images'> {
  /** Path of the finished picture. */
  result: string
  /**
   * Whether the picture is a storyboard for a video. Storyboards are not listed among the works.
   */
  isStoryboard?: boolean
}
export function startPicture(
  member: Member,
  points: number,
  request: { prompt: string; image_urls: string[]; model_id_name?: string; isStoryboard?: boolean },
) {
  const id = Math.max(0, ...ai.pictures.map(work => work.id)) + 1
  ai.pictures.unshift({
    ...startJob(member, points, 5),
    id,
    status: 0,
    result: picture('goods', pictureEmojis[id % pictureEmojis.length]),
    point: points,
    create_time: dateText(daysAgo(0)),
    message: '',
    model_id_name: '',
    ...request,
  })
  return { id }
}
export interface VideoWork extends Work, VideoJob {
  first_id: number
  over_url?: string
}

const pictureEmojis = ['🏞️', '🌅', '🌃', '🏝️']
const thumbnailEmojis = ['🏮', '🌊', '🍜', '🐈', '🎧', '🌸', '🚲', '🎂']
export const demoThumbnail = (id: number) =>
  picture('cover', thumbnailEmojis[id % thumbnailEmojis.length])
const failureReason = '提示词未通过审核，积分已退回'
/** `status` of a picture and `state` of a video. */
const jobStates = { running: 0, done: 1, failed: 2 }

/** Finishes a picture whose time has come, and returns it with its full URL. */
export function refreshPicture(work: PictureWork, origin: string): ImageJob {
  const result = finishJob(work)
  if (result === 'success') work.status = jobStates.done
  if (result === 'failure')
    Object.assign(work, { status: jobStates.failed, message: failureReason })
  return { ...work, images: work.status === jobStates.done ? `${origin}/${work.result}` : '' }
}
/** Finishes a video whose time has come. */
export function refreshVideo(work: VideoWork): VideoWork {
  const result = finishJob(work)
  if (result === 'success')
    Object.assign(work, {
      state: jobStates.done,
      state_text: '生成成功',
      file_url: demoVideo,
      thumbnail_url: work.thumbnail_url || demoThumbnail(work.id),
    })
  if (result === 'failure')
    Object.assign(work, { state: jobStates.failed, state_text: failureReason })
  return work
}

// Columns: ID of the first episode, state, seconds, product, prompt.
const videoRows = `
  521|0|15||雪后的故宫角楼，屋檐滴水，一只喜鹊掠过红墙
  520|1|15||清晨的老街，石板路上泛着水光，早点铺的蒸汽慢慢升起，老板娘笑着招呼第一位客人，镜头从街口一路推到热气腾腾的蒸笼前，阳光刚好落在她的围裙上，远处传来自行车的铃声。
  519|2|25||失败的赛博都市，霓虹倒映在雨里
  518|1|10|降噪耳机|地铁里人声嘈杂，女孩戴上耳机，世界安静下来，只剩她喜欢的歌
  515|1|15||小馆开张第三天，外卖员们在门口排队，老板娘忙得笑出声
  515|1|15||夜深了，小馆打烊，老板娘给自己煮了一碗面，窗外下起小雨
  515|1|15||海边新开的小馆，老板娘在门口挂上灯笼，黄昏的海风吹动门帘
  514|3|10||一只橘猫跳上钢琴，弹出一段旋律
  513|1|10|手冲咖啡|热水缓缓注入滤杯，咖啡粉微微鼓起，香气在晨光里散开
  512|1|15||樱花树下的自行车，花瓣落进车筐，风把它们又吹向天空
  511|1|25|智能手表|山路晨跑，手表上的心率稳稳跳动，抵达山顶时太阳正好升起
  510|1|10||生日蜡烛被吹灭的一瞬间，全家人的笑脸
  509|2|15||暴雨中的灯塔，巨浪拍岸
  508|1|15|女士风衣|秋天的街角，风衣随步伐扬起，落叶在脚边打转
  507|1|10||茶杯里升起的热气，慢慢变成远山的形状
`
const seedVideos = () =>
  parseTable(videoRows).map(
    ([first_id, state, seconds, product_name, prompt], index): VideoWork => {
      const isDone = state === '1'
      const id = 521 - index
      return {
        id,
        member_id: 1001,
        first_id: Number(first_id),
        state: Number(state),
        state_text: isDone ? '生成成功' : failureReason,
        prompt,
        product_name,
        duration: Number(seconds),
        file_url: isDone ? demoVideo : '',
        // Video 507 has no thumbnail, as if its result had only been fetched in part.
        thumbnail_url: isDone && id !== 507 ? demoThumbnail(id) : '',
        task_id: `task_01k${id}f8zq`,
        create_time: dateText(daysAgo(index) - 600),
        ...(state === '0' && {
          state_text: '生成中',
          due: { time: Date.now() + 600000, payment: { points: 60, vouchers: 0, free: 0 } },
        }),
      }
    },
  )

// Columns: status, emoji, model, prompt, optional source picture.
const pictureRows = `
  0|🏯|文生图|雪夜里的古城楼，灯笼微红，水墨画
  1|🏞️|文生图|雨后的江南小镇，青石板路，水彩画
  1|🦊|卡通头像|3D 卡通风格，暖色背景|🧑
  2|🌃|文生图|失败的霓虹街角，赛博朋克
  1|👗|AI试衣|白色连衣裙，海边|👩
  1|🛍️|电商场景图|木桌，晨光，绿植|🎧
  1|🌅|文生图|海上日出，油画质感，厚重的笔触
  2|🎞️|老照片修复|修复划痕，自然上色|👵
  1|🪪|AI证件照|蓝底，正装，自然微笑|👨
  1|🏝️|文生图|从高空看一座心形的小岛
  1|🍰|电商场景图|蛋糕放在窗边，午后阳光|🎂
  1|🐈|文生图|橘猫坐在书堆上，窗外下雨，插画
  1|🚲|文生图|樱花树下的自行车，胶片感
`
const seedPictures = () =>
  parseTable(pictureRows).map(
    ([status, emoji, model_id_name, prompt, source], index): PictureWork => {
      return {
        id: 813 - index,
        member_id: 1001,
        status: Number(status),
        result: picture('goods', emoji),
        image_urls: source ? [picture('goods', source), picture('goods', source, 2)] : [],
        prompt,
        model_id_name,
        point: 5,
        create_time: dateText(daysAgo(index) - 900),
        message: status === '2' ? failureReason : '',
        ...(status === '0' && {
          due: { time: Date.now() + 20000, payment: { points: 5, vouchers: 0, free: 0 } },
        }),
      }
    },
  )

export const ai = seeded(() => ({
  freeUses: { 1001: 3 } as Record<number, number>,
  /** Newest first. */
  videos: seedVideos(),
  pictures: seedPictures(),
  /**
   * Conversions of videos to HD. `video` is the ID of the original video, `time` the time of
   * completion.
   */
  enhanced: Array.from({ length: 12 }, (_, index) => ({
    id: 12 - index,
    member_id: 1001,
    video: [520, 518, 513, 512, 511, 510][index % 6],
    time: Date.now() + (index ? -index * 86400000 : 60000),
  })),
}))
