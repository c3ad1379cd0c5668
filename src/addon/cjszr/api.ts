import { uploadTimeout } from '@/api/file'
import type { PageQuery } from '@/api/types'
import {
  requestClient,
  type PagedData,
  type ReadOptions,
  type RequestOptions,
} from '@/request/client'

/**
 * Settings of the models that clone avatars and voices. Names with `_model_`: 1 if the model is
 * available; names with `kd_`: a price in points. `utils/models` lists them by model.
 */
export type ModelSetting =
  | 'avatar_model_bz'
  | 'avatar_model_pro'
  | 'avatar_model_vpro'
  | 'voice_model_v7'
  | 'voice_model_pro'
  | 'voice_model_3d'
  | 'voice_model_vpro'
  | 'kd_am_bz'
  | 'kd_am_pro'
  | 'kd_am_vpro'
  | 'kd_vm_v7'
  | 'kd_vm_pro'
  | 'kd_vm_3d'
  | 'kd_vm_vpro'
  | 'kd_video_bz'
  | 'kd_video_pro'
  | 'kd_video_vpro'
  /** Price of 100 tokens of generated text. */
  | 'kd_ai_text'
export type ModelConfig = Record<ModelSetting, number> & {
  avatar_protocol_name: string
  avatar_protocol_content: string
}
export const getCjszrModelConfig = () => requestClient.get<ModelConfig>('cjszr/voice_model_list')

export interface SiteConfig {
  voice_protocol_name: string
  voice_protocol_content: string
  /** Explanation of what points can be used for, as HTML. */
  content_kdsm: string
}
export const getCjszrSiteConfig = (options?: ReadOptions<Partial<SiteConfig>>) =>
  requestClient.get<Partial<SiteConfig>>('cjszr/site_config', {}, options)
export const listCjszrBanners = (options?: RequestOptions) =>
  requestClient.get<PagedData<{ pic_url: string }>>('cjszr/banner_list', {}, options)

// ---- avatars and voices ----

export const reviewStates = { pending: 1, approved: 2, rejected: 3 }
/** Review by an administrator. `shenhe` is one of `reviewStates`. */
interface Reviewed {
  shenhe?: number
  shenhe_reason?: string
}
export const isPending = ({ shenhe }: Reviewed) => Number(shenhe) === reviewStates.pending
export const isRejected = ({ shenhe }: Reviewed) => Number(shenhe) === reviewStates.rejected
interface DigitalAsset extends Reviewed {
  /** ID for generating videos or speeches with the clone; missing until the clone is finished. */
  _id?: string
  title: string
}
export interface Avatar extends DigitalAsset {
  avatar_id: number
  /** URL of the video from which the avatar was cloned. */
  file_url: string
  /** Status of a second review, in addition to `shenhe`; one of `reviewStates`. */
  is_status?: number
  /** "completed" or "failed"; any other value: in progress. */
  current_status: string
  /** Reason for a failure. */
  task_message?: string
}
export interface Voice extends DigitalAsset {
  id: number
  name: string
  model: string
  /** "completed" or "failed"; any other value: in progress. */
  status: string
  create_time: string
}
/** `status` "completed" returns only finished avatars or voices. */
interface AssetQuery {
  model?: string
  status?: 'completed'
  page?: number
  limit?: number
}
/** 1: male; 2: female; empty: not specified, which is allowed only for avatars. */
export type Gender = 1 | 2 | ''

export const listAvatars = (query: AssetQuery, options?: RequestOptions) =>
  requestClient.get<PagedData<Avatar>>('cjszr/avatar_list', query, options)
/**
 * Clones an avatar from a video. `need_shenhe` 1: an administrator must approve the video before
 * the server creates the avatar.
 */
export const addAvatar = (form: {
  title: string
  model: string
  gender: Gender
  file_url: string
}) => requestClient.post<{ id: number; need_shenhe: number }>('cjszr/avatar_add', form)
export const deleteAvatar = ({ avatar_id, title }: Avatar) =>
  requestClient.post('cjszr/avatar_del', { avatar_id, name: title })

/** `voice_sh` 1: voices are reviewed by an administrator. */
export const listVoices = (query: AssetQuery) =>
  requestClient.get<PagedData<Voice> & { voice_sh: number }>('cjszr/voice_list', query)
export const addVoice = (form: {
  title: string
  file_url: string
  gender: Gender
  model: string
}) => requestClient.post<{ need_shenhe: number }>('cjszr/voice_add', form)
export const deleteVoice = ({ id, name }: Voice) =>
  requestClient.post('cjszr/voice_del', { id, name })
/** Returns a text that the member can read aloud to record a voice. */
export const getRandomVoiceText = () => requestClient.get<{ text: string }>('cjszr/get_random_text')
export const uploadVoice = (file: File) =>
  requestClient.upload<{ url: string }>(
    'cjszr/voice_upload',
    { file },
    { timeout: uploadTimeout(file) },
  )

// ---- speeches and videos ----

/** Speech that a cloned voice generates from a text. */
export interface SpeechTask extends Reviewed {
  id: number
  content: string
  /** URL of the audio; empty until it has been generated. */
  _audio_url?: string
  create_time: string
}
/**
 * Generates a speech. `msg` is "ADD_SUCCESS_NEED_SHENHE" if an administrator must approve the text
 * before the server generates the speech.
 */
export const addVoiceTask = (form: { content: string; voice_id: number; voice_open_id: string }) =>
  requestClient.post<{ data: { id: number } }>('cjszr/add_voice_task', form)
/** Returns only the latest speeches. */
export const listVoiceMerges = (options?: RequestOptions) =>
  requestClient.get<PagedData<SpeechTask>>('cjszr/voice_merge_list', {}, options)
export const deleteVoiceMerge = (id: number) => requestClient.post('cjszr/del_voice_merge', { id })

/** Values of `video_status`; any other value: in progress. */
export const videoStates = { finished: 2, failed: 3 }
/** Video of a speaking avatar, stored for 7 days. */
export interface DigitalVideoTask extends Reviewed {
  id: number
  title: string
  /** One of `videoStates`. */
  video_status: number
  video_url: string
}
/** Values of `voice_type`: the member's own audio, or a generated speech. */
export const voiceTypes = { own: 2, generated: 3 } as const
export interface VideoTaskForm {
  avatar_id: number
  avatar_open_id: string | number
  title: string
  voice_type: 2 | 3
  /** URL of the member's own audio. */
  audio_oss_url: string
  /** ID of the generated speech. */
  audio_id: number
}
export const addVideoTask = (form: VideoTaskForm) =>
  requestClient.post<{ video_id: number }>('cjszr/add_video_task', {
    // Always send these values. `form` does not contain the four fields, because the app offers no
    // choice for them.
    model_type: 2,
    voice_model_type: 2,
    text: '',
    voice_id: 0,
    ...form,
  })
export const listVideoMerges = (query: { page: number; limit?: number }) =>
  requestClient.get<PagedData<DigitalVideoTask>>('cjszr/video_merge_list', { type: 1, ...query })
export const deleteVideoMerge = (id: number) => requestClient.post('cjszr/del_video_merge', { id })

// ---- generated texts ----

export interface CopywritingRecord {
  subject: string
  content: string
  create_time: string
}
/** Generates a text about the `subject`. `deduct` is the number of points charged. */
export const addGptRecord = (form: { subject: string; detail: string }) =>
  requestClient.post<{
    content: string
    input_tokens: number
    output_tokens: number
    deduct: number
  }>('cjszr/add_gpt', form)
export const listGptRecords = (query: PageQuery) =>
  requestClient.get<PagedData<CopywritingRecord>>('cjszr/gpt_list', query)

// ---- points ----

export interface CjszrPoints {
  total_amount?: number
  /** Last day on which the points are valid, if they expire. */
  yxqz?: string
}
export const getCjszrPoints = () =>
  requestClient.get<CjszrPoints>('cjszr/get_member_points', {}, { silent: true })

/** Package of points for sale. */
export interface VipGoods {
  id: number
  title: string
  /** In yuan. */
  price: string
  origin_price: string
  /** `amount`: total points of the package; `gift_amount`: the part of them that is a bonus. */
  amount: number
  gift_amount: number
  /** Validity in days. */
  yxq: number
}
export const listVipGoods = () => requestClient.get<VipGoods[]>('cjszr/goods_list')
export const createVipOrder = (goods_id: number) =>
  requestClient.post<{ trade_type: string; trade_id: number }>('cjszr/create_order', { goods_id })

export interface PointLogEntry {
  id: number
  /** 1: points received; 2: points spent. */
  up: number
  amount: number
  remark: string
  create_time: string
}
/** `trade_type` 1: points received; 2: points spent; empty: both. */
export const listPointLog = (query: PageQuery & { trade_type: '' | '1' | '2' }) =>
  requestClient.get<PagedData<PointLogEntry>>('cjszr/get_member_ye_log', {
    ...query,
    create_time: [],
  })

export const getCjszrHello = () => requestClient.get<string>('cjszr/hello_world')
