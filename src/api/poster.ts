import { endpoints } from '@/config/endpoints'
import type { Query } from '@/platform/urls'
import { requestClient } from '@/request/client'
import type { Id } from './types'

export type PosterType = 'shop_goods' | 'seckill_goods' | 'zv_sora_poster'

/** What the poster shows, and who shares it. */
export interface PosterParam {
  sku_id?: Id
  seckill_id?: Id
  /** The offer that the goods stand in; a flash sale by what its page was opened with. */
  active?: string | Query
  member_id?: Id
}
/** The server draws a poster from its template and these values; 0 is the site's own template. */
export const getPoster = (poster: { type: PosterType; id: Id; param: PosterParam }) =>
  requestClient.get<{ url: string }>(endpoints.poster, poster, { silent: true })
