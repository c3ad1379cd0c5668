import type { PageQuery } from '@/api/types'
import {
  requestClient,
  videoRequestClient,
  type PagedData,
  type RequestOptions,
} from '@/request/client'

/** A video that the server makes. Times are shown as they come, paths through `resolveImageUrl`. */
export interface VideoJob {
  id: number
  /** 0 running, 1 finished, 2 and 3 failed. */
  state: number
  /** The server's words for it; of a failed one the reason. */
  state_text: string
  prompt: string
  /** Of a video for a product. */
  product_name: string
  /** In seconds. */
  duration: number
  file_url: string
  thumbnail_url: string
  /** Of the service that draws it. */
  task_id: string
  create_time: string
}
/** With what else belongs to its story. */
export interface VideoDetail extends VideoJob {
  /** The job that the story began with. */
  first_id: number
  sequel_list?: VideoJob[]
  last_sequel?: { prompt: string; last_image: string }
  /** All episodes in one video, once they have been composed. */
  over_url?: string
}

/** What a video is made from. */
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
  asked: { content: string } & (
    | Pick<VideoPlan, 'type' | 'product_name' | 'duration'>
    | { type: 'sequel' }
  ),
) => videoRequestClient.post<string>('zv_sora/sora/sendtext', asked)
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
/** The server asks the outside service how the video stands. */
export const queryVideoJob = (id: number) =>
  videoRequestClient.get(`zv_sora/sora/create/query/${id}`, {}, { refused: '刷新失败' })
/** The server fetches the files of a finished video once more. */
export const fetchVideoResult = (id: number) =>
  videoRequestClient.get(`zv_sora/sora/create/fetch/${id}`, {}, { refused: '操作失败' })
export const deleteVideoJob = (id: number) =>
  videoRequestClient.delete(`zv_sora/zvsoracreate/${id}`, {}, { refused: '删除失败' })
/** The same video in HD, as a job of its own. */
export const createEnhanceJob = (id: number) => requestClient.post('zv_sora/zvsoraenhance', { id })

/** `is_last_image` 1: it opens with the last picture of the episode before. */
export const createVideoSequel = (sequel: {
  first_id: number
  prompt: string
  is_last_image: 0 | 1
  image_url: string[]
}) => videoRequestClient.post('zv_sora/sora/create/sequel', sequel)
export const composeVideoSequels = (first_id: number) =>
  videoRequestClient.post(`zv_sora/sora/create/compose/${first_id}`)

/** A picture that a video is made from, drawn from others and a description. */
export interface StoryboardJob {
  /** 1 finished, 2 and -1 failed, else running. */
  status: number
  create_image: string
  message: string
}
export const createStoryboardJob = (asked: { demo_iamge: string[]; prompt: string }) =>
  videoRequestClient.post<{ id: number }>('zv_sora/zvsoraimage', asked)
export const queryStoryboardJob = (id: number, options?: RequestOptions) =>
  videoRequestClient.get<StoryboardJob>(`zv_sora/zvsoraimage/querytask/${id}`, {}, options)

/** A preset that a video begins with. */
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

/** A finished video that is being made in HD. */
export interface EnhanceJob {
  id: number
  /** 10 running, 20 finished, 30 failed. */
  state: number
  /** The new video; older jobs have it in the second. */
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

// ---- distribution: members whom the member has brought, on two levels ----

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
  /** Missing once the account is gone. */
  memberInfo?: Referred
  order_num: number
}
export interface DistributionOrder {
  order_id: string
  name: string
  /** What an order of the first level earns, and what one of the second does. */
  first_commission: string
  two_commission: string
  memberInfo?: Referred
  create_time: string
}
export type LevelQuery = PageQuery & { type: Level }

/** Tells who has invited the member; the server decides what that means. */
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

/** What a member invites others with. */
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
