import { requestClient, type PagedData, type RequestOptions } from '@/request/client'

/** A post of the community. */
export interface CommunityContent {
  content_id: number
  /** 1 has pictures, 2 a video. */
  content_type: number
  content_title: string
  content_cover: string
  like_num: number
  /** Missing when the author's account is gone. */
  member?: { nickname: string; headimg: string }
}

/** The posts that mention a goods item. */
export const getTreasureContentList = (query: { page: number; limit: number; treasure_id: number | string }, options?: RequestOptions) =>
  requestClient.get<{ treasure_info?: { treasure_image: string; treasure_name: string; count: number }; list: PagedData<CommunityContent> }>('sow_community/treasure/content', query, options)
