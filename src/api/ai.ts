import type { PageQuery } from './types'
import { endpoints } from '@/config/endpoints'
import {
  requestClient,
  videoRequestClient,
  type PagedData,
  type RequestOptions,
} from '@/request/client'
import { chatStream } from '@/request/stream'

// ---- talking with the assistant ----

/** A question and its answer, as a conversation keeps them. */
export interface ChatRecord {
  id: number
  question: string
  answer_markdown?: string
}
/** The conversations of a day. */
export interface ChatDay {
  date: string
  items: { id: number; group_id: string; title: string }[]
}

export const askAssistant = (
  question: { message: string; group_id: string },
  onMessage: (chunk: string) => void,
) => chatStream('qelt_ai/chat_query', question, onMessage)
export const pauseAssistant = (group_id: string) =>
  requestClient.post('qelt_ai/chat_pause', { group_id })
/** The newest page comes first. */
export const getChatHistory = (query: PageQuery & { group_id: string }, options?: RequestOptions) =>
  requestClient.get<PagedData<ChatRecord>>('qelt_ai/chat_history', query, options)
/** `total` counts the days. */
export const getChatGroups = (query: PageQuery) =>
  requestClient.get<PagedData<ChatDay>>('qelt_ai/chat_groups', query)

// ---- what the AI tab and the areas of pictures and videos know ----

/** What the member has left for AI videos, and what they cost. Prices are in points; 0 is free for now. */
export interface VideoConfig {
  point: number
  /** The unit's name, behind every amount of points. */
  alias_name: string
  /** Of the creation screen. */
  notice: string
  /** Of a video of 10 or 15 seconds, or with a scene. */
  scene_point: number
  /** Of a video of 25 seconds, or for a product. */
  product_point: number
  /** Of a storyboard picture. */
  fj_point: number
  /** Of a prompt's polish. */
  chat_point: number
  /** Of one second in HD. */
  gq_point: number
  /** 1: finished videos can be had in HD. */
  is_gq: number
  /** 1: the area is opened for a fee before packages are sold. */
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

/** One kind of picture that can be made. */
export interface ImageModel {
  id: number
  key: string
  name: string
  logo: string
  desc: string
  /** 0: not open yet. */
  is_activated?: number
  /** Stands in the empty prompt box. */
  prompt: string
  demo_image: string
  /** 1: takes a prompt. */
  is_prompt: number
  /** 1: takes reference pictures, at most `limit_image`; 0 means 3. */
  is_upload_image: number
  limit_image: number
  /** What one picture costs; 0 is free. */
  point: number
}
export const listImageModels = (query: { page: number; page_size?: number; limit?: number }) =>
  requestClient.get<PagedData<ImageModel>>(endpoints.imageModels, query)

/** A picture that the server makes for the member. */
export interface ImageJob {
  id: number
  /** 0 running, 1 finished, 2 (for storyboards also -1) failed. */
  status: number
  /** The finished picture: one address. */
  images: string
  /** The reference pictures. */
  image_urls: string[]
  prompt: string
  model_id_name: string
  point: number
  create_time: string
  /** Why it failed. */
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
  requestClient.delete(`${endpoints.imageJobs}/${id}`, {}, { refused: '删除失败' })
