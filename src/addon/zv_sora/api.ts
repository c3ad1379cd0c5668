import type { PageQuery } from '@/api/types'
import {
  requestClient,
  videoRequestClient,
  type PagedData,
  type RequestOptions,
} from '@/request/client'

/** AI video, and the job that generates it. */
export interface VideoJob {
  id: number
  /** 0: running; 1: finished; 2 and 3: failed. */
  state: number
  /** Status text from the server; for a failed job the reason. */
  state_text: string
  prompt: string
  /** Only for product videos. */
  product_name: string
  /** In seconds. */
  duration: number
  file_url: string
  thumbnail_url: string
  /** Task ID of the external service that generates the video. */
  task_id: string
  create_time: string
}
/** Video job with the other episodes of its story. */
export interface VideoDetail extends VideoJob {
  /** ID of the story's first job. */
  first_id: number
  sequel_list?: VideoJob[]
  last_sequel?: { prompt: string; last_image: string }
  /** URL of the video with all episodes, once they have been merged. */
  over_url?: string
}

/** Form for generating a video. */
export interface VideoPlan {
  image_url: string[]
  prompt: string
  aspectRatio: string
  type: 'scene' | 'product'
  product_name: string
  /** In seconds. */
  duration: number
}
export const createVideoJob = (plan: VideoPlan) =>
  videoRequestClient.post('zv_sora/sora/create', plan)
export const polishVideoPrompt = (
  request: { content: string } & (
    | Pick<VideoPlan, 'type' | 'product_name' | 'duration'>
    | { type: 'sequel' }
  ),
) => videoRequestClient.post<string>('zv_sora/sora/sendtext', request)
export const getVideoDurations = () =>
  videoRequestClient.get<{ name: string; value: number }[]>('zv_sora/getdurationlist')
export const getVideoRatios = () =>
  videoRequestClient.get<{ label: string; value: string }[]>('zv_sora/getvideoproportionlist')

export const listVideoJobs = (
  query: PageQuery & { state: number | '' },
  options?: RequestOptions,
) => videoRequestClient.get<PagedData<VideoJob>>('zv_sora/sora/create/list', query, options)
export const getVideoJob = (id: number | string) =>
  videoRequestClient.get<VideoDetail>(`zv_sora/sora/create/${id}`)
/** Makes the server update the video's status from the external service. */
export const queryVideoJob = (id: number) =>
  videoRequestClient.get(`zv_sora/sora/create/query/${id}`, {}, { refusalMessage: '刷新失败' })
/** Makes the server download the files of a finished video again. */
export const fetchVideoResult = (id: number) =>
  videoRequestClient.get(`zv_sora/sora/create/fetch/${id}`, {}, { refusalMessage: '操作失败' })
export const deleteVideoJob = (id: number) =>
  videoRequestClient.delete(`zv_sora/zvsoracreate/${id}`, {}, { refusalMessage: '删除失败' })
/** Creates a separate job that converts the video to HD. */
export const createEnhanceJob = (id: number) => requestClient.post('zv_sora/zvsoraenhance', { id })

/** `is_last_image` 1: the episode begins with the last frame of the previous one. */
export const createVideoSequel = (sequel: {
  first_id: number
  prompt: string
  is_last_image: 0 | 1
  image_url: string[]
}) => videoRequestClient.post('zv_sora/sora/create/sequel', sequel)
export const composeVideoSequels = (first_id: number) =>
  videoRequestClient.post(`zv_sora/sora/create/compose/${first_id}`)

/** Job for a storyboard: a picture for a video, generated from other pictures and a description. */
export interface StoryboardJob {
  /** 1: finished; 2 and -1: failed; any other value: running. */
  status: number
  create_image: string
  message: string
}
export const createStoryboardJob = (request: { demo_iamge: string[]; prompt: string }) =>
  videoRequestClient.post<{ id: number }>('zv_sora/zvsoraimage', request)
export const queryStoryboardJob = (id: number, options?: RequestOptions) =>
  videoRequestClient.get<StoryboardJob>(`zv_sora/zvsoraimage/querytask/${id}`, {}, options)

/** Preset for the form of a new video. */
export interface VideoAgent {
  id: number
  name: string
  desc: string
  image: string
  create_time: string
  prompt: string
  demo_image: string
}
export const getVideoAgent = (id: string) =>
  requestClient.get<VideoAgent>(`zv_sora/zvsoraagent/${id}`)
export const listVideoAgents = (query: { page: number; page_size: number }) =>
  requestClient.get<PagedData<VideoAgent>>('zv_sora/zvsoraagent', query)

export const enhanceStates = { running: 10, finished: 20, failed: 30 }
/** Job that converts a finished video to HD. */
export interface EnhanceJob {
  id: number
  /** One of `enhanceStates`. */
  state: number
  /** Path of the HD video. In older jobs, `video_url` contains the path instead. */
  url?: string
  video_url?: string
  thumbnail_url?: string
  create_time: string
}
export const listEnhanceJobs = (query: { page: number; page_size: number }) =>
  requestClient.get<PagedData<EnhanceJob>>('zv_sora/zvsoraenhance', query)
export const getEnhanceJob = (id: number) =>
  requestClient.get<EnhanceJob>(`zv_sora/zvsoraenhance/${id}`)
export const deleteEnhanceJob = (id: number) => requestClient.delete(`zv_sora/zvsoraenhance/${id}`)

// ---- referral programme: invited members, on two levels ----

export type Level = 'first' | 'two'
export interface DistributionInfo {
  first_num: number
  second_num: number
  first_order_num: number
  second_order_num: number
}
interface Referred {
  headimg?: string
  nickname: string
}
export interface DistributionMember {
  /** Missing if the account was deleted. */
  memberInfo?: Referred
  order_num: number
}
export interface DistributionOrder {
  order_id: string
  name: string
  /** Commission if the member has invited the buyer (first level). */
  first_commission: string
  /** Commission if somebody invited by the member has invited the buyer (second level). */
  two_commission: string
  memberInfo?: Referred
  create_time: string
}
export type LevelQuery = PageQuery & { type: Level }

/**
 * Reports who has invited the signed-in member; `pid` is the inviter's ID. The server decides
 * whether this counts as a referral.
 */
export const bindDistributor = (pid: number) =>
  requestClient.post('zv_sora/checkfenxiao', { pid }, { silent: true })
export const getDistributionInfo = () =>
  requestClient.get<DistributionInfo>('zv_sora/fenxiao/getfenxiaofnfo')
export const getDistributionOrderCounts = () =>
  requestClient.get<{ first_order: number; two_order: number }>('zv_sora/fenxiao/getorderdata')
export const getDistributionMembers = (query: LevelQuery) =>
  requestClient.get<PagedData<DistributionMember>>('zv_sora/fenxiao/getfenxiaomember', query)
export const getDistributionOrders = (query: LevelQuery) =>
  requestClient.get<PagedData<DistributionOrder>>('zv_sora/fenxiao/getfenxiaoorder', query)

/** Posters and links with which the member invites others. */
export interface PromotionShare {
  member_id: number
  poster?: string[]
  url: string | null
  appid: string | null
}
export const getPromotionShare = () =>
  requestClient.get<PromotionShare>('zv_sora/getshare', { type: 'miniprogram' })
export const getShortLink = (path: string) =>
  requestClient.get<{ link: string }>('zv_sora/getshortlink', { path, title: '推广海报' })
