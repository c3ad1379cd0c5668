import type { PageQuery } from './types'
import { endpoints } from '@/config/endpoints'
import {
  requestClient,
  videoRequestClient,
  type PagedData,
  type RequestOptions,
} from '@/request/client'
import { chatStream } from '@/request/stream'

// ---- chats with the AI assistant ----

/** Question and answer in the history of a conversation. */
export interface ChatRecord {
  id: number
  question: string
  answer_markdown?: string
}
/** The conversations of one day. */
export interface ChatDay {
  date: string
  items: { id: number; group_id: string; title: string }[]
}

/**
 * Asks the assistant. The server streams the answer in lines such as `data: {"content":"…"}`, and
 * ends it with `data: [DONE]`.
 */
export const askAssistant = (
  question: { message: string; group_id: string },
  onMessage: (chunk: string) => void,
) => chatStream('qelt_ai/chat_query', question, onMessage)
export const pauseAssistant = (group_id: string) =>
  requestClient.post('qelt_ai/chat_pause', { group_id })
/** Loads the history of a conversation. Page 1 holds the newest messages. */
export const getChatHistory = (query: PageQuery & { group_id: string }, options?: RequestOptions) =>
  requestClient.get<PagedData<ChatRecord>>('qelt_ai/chat_history', query, options)
/** Lists the conversations by day. `total` is the number of days, not of conversations. */
export const getChatGroups = (query: PageQuery) =>
  requestClient.get<PagedData<ChatDay>>('qelt_ai/chat_groups', query)

// ---- settings of the AI videos, and generated pictures ----

/**
 * The member's points for AI videos, and prices in points. A price of 0 means that the service is
 * currently free.
 */
export interface VideoConfig {
  point: number
  /** Name of the unit, shown after every amount of points. */
  alias_name: string
  /** Notice shown on the creation screen. */
  notice: string
  /** Price of a 10 or 15 second video (page `create`) or of a scene video (page `video/index`). */
  scene_point: number
  /** Price of a 25 second video (page `create`) or of a product video (page `video/index`). */
  product_point: number
  /** Price of a storyboard picture. */
  fj_point: number
  /** Price of improving a prompt. */
  chat_point: number
  /** Price of converting one second of video to HD. */
  gq_point: number
  /** 1: members can convert finished videos to HD. */
  is_gq: number
  /** 1: the member must pay an activation fee (`soft_price`) before buying points. */
  need_buy_soft: number
  soft_content: string
  /** In yuan. */
  soft_price: string
  ai_free_experience_count: number
  consumer_voucher_balance: string
  ai_image_config: { chat_point: number }
}
export const getVideoConfig = (options?: RequestOptions) =>
  videoRequestClient.get<VideoConfig>('zv_sora/config/getconfig', {}, options)

/** AI tool that generates one type of picture, e.g. ID photos. */
export interface ImageModel {
  id: number
  key: string
  name: string
  logo: string
  desc: string
  /** 0: not available yet. */
  is_activated?: number
  /** Placeholder of the prompt field. */
  prompt: string
  demo_image: string
  /** 1: accepts a prompt. */
  is_prompt: number
  /** 1: accepts reference pictures, at most `limit_image`; a limit of 0 means 3. */
  is_upload_image: number
  limit_image: number
  /** Price of one picture; 0 is free. */
  point: number
}
export const listImageModels = (query: { page: number; page_size?: number; limit?: number }) =>
  requestClient.get<PagedData<ImageModel>>(endpoints.imageModels, query)

/** Values of `status` of an AI picture. */
export const imageStates = { running: 0, finished: 1, failed: 2 }
/** A picture that the server generates for the member. */
export interface ImageJob {
  id: number
  /** One of `imageStates`. A failed storyboard may also have -1. */
  status: number
  /** URL of the finished picture. Despite the name, there is only one. */
  images: string
  /** URLs of the reference pictures. */
  image_urls: string[]
  prompt: string
  model_id_name: string
  point: number
  create_time: string
  /** The reason for a failure. */
  message: string
}
export const createImageJob = (form: {
  prompt: string
  aspect_ratio: string
  image_urls: string[]
  model_id: number | ''
}) => requestClient.post<{ id: number }>(endpoints.imageJobs, form)
export const queryImageJob = (id: number, options?: RequestOptions) =>
  requestClient.get<ImageJob>(`${endpoints.imageJobs}/query/${id}`, {}, options)
export const listImageJobs = (query: PageQuery & { status: number | '' }) =>
  requestClient.get<PagedData<ImageJob>>(endpoints.imageJobs, query)
export const deleteImageJob = (id: number) =>
  requestClient.delete(`${endpoints.imageJobs}/${id}`, {}, { refusalMessage: '删除失败' })
