import type { Flag, PageQuery } from './types'
import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** A community post. */
export interface CommunityContent {
  content_id: number
  /** 1: pictures; 2: video. */
  content_type: number
  content_title: string
  /** May contain line breaks and simple HTML tags. */
  content: string
  /** Image paths, joined by ",". */
  content_image: string
  content_image_thumb_mid: string[]
  image_num: number
  content_video: string
  content_cover: string
  /** Cover size in pixels; empty if the server could not read the cover. */
  content_cover_width: number | ''
  content_cover_height: number | ''
  category_id: number
  category_name: string
  topic_list: CommunityTopic[]
  treasure_list: TreasureItem[]
  member_id: number
  /** Missing if the author's account was deleted. */
  member?: Author
  is_follow: Flag
  is_self: Flag
  is_like: Flag
  like_num: number
  comment_num: number
  /** Whether comments are enabled for the post. */
  community_comments_status: Flag
  /** Whether new comments are reviewed before they appear. */
  comment_moderation_status: Flag
  /** 0 and 2: published; 1: under review; -1: rejected; -2: taken down. */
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

/** A goods item that posts can link to. */
export interface TreasureItem {
  treasure_id: number
  treasure_name: string
  treasure_sub_name: string
  treasure_image: string
  treasure_price: number | string
  /** The page of the goods item, with its query. */
  treasure_url: string
}

export interface TreasureSummary {
  treasure_image: string
  treasure_name: string
  count: number
}

/** Loads the posts that link to a goods item. */
export const getTreasureContentList = (
  query: PageQuery & { treasure_id: number | string },
  options?: RequestOptions,
) =>
  requestClient.get<{ treasure_info?: TreasureSummary; list: PagedData<CommunityContent> }>(
    'sow_community/treasure/content',
    query,
    options,
  )
