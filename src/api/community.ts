import type { Flag, PageQuery } from './types'
import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** A post of the community. */
export interface CommunityContent {
  content_id: number
  /** 1 has pictures, 2 a video. */
  content_type: number
  content_title: string
  /** May hold line breaks and simple tags. */
  content: string
  /** Paths joined by ",". */
  content_image: string
  content_image_thumb_mid: string[]
  image_num: number
  content_video: string
  content_cover: string
  /** In pixels; empty where the cover could not be read. */
  content_cover_width: number | ''
  content_cover_height: number | ''
  category_id: number
  category_name: string
  topic_list: CommunityTopic[]
  treasure_list: TreasureItem[]
  member_id: number
  /** Missing when the author's account is gone. */
  member?: Author
  is_follow: Flag
  is_self: Flag
  is_like: Flag
  like_num: number
  comment_num: number
  /** Whether the post takes comments. */
  community_comments_status: Flag
  /** Whether a new comment waits for review. */
  comment_moderation_status: Flag
  /** 0 and 2 published, 1 in review, -1 refused, -2 taken down. */
  status: number
  refuse_reason: string
  create_time: string
}

export interface Author {
  nickname: string
  headimg: string
}

export interface CommunityTopic {
  topic_id: number
  topic_name: string
}

/** A goods item that posts can mention. */
export interface TreasureItem {
  treasure_id: number
  treasure_name: string
  treasure_sub_name: string
  treasure_image: string
  treasure_price: number | string
  /** Its page, with a query. */
  treasure_url: string
}

export interface TreasureSummary {
  treasure_image: string
  treasure_name: string
  count: number
}

/** The posts that mention a goods item. */
export const getTreasureContentList = (
  query: PageQuery & { treasure_id: number | string },
  options?: RequestOptions,
) =>
  requestClient.get<{ treasure_info?: TreasureSummary; list: PagedData<CommunityContent> }>(
    'sow_community/treasure/content',
    query,
    options,
  )
