import { endpoints } from '@/config/endpoints'
import type { Query } from '@/platform/urls'
import { requestClient } from '@/request/client'
import type { Id } from './types'

export type PosterType = 'shop_goods' | 'seckill_goods' | 'zv_sora_poster'

/** The item shown on the poster, and the member who shares it. */
export interface PosterParam {
  sku_id?: Id
  seckill_id?: Id
  /**
   * Type of the goods' promotion. Exception: for a flash sale, the query parameters of the goods
   * page.
   */
  active?: string | Query
  member_id?: Id
}
/**
 * Loads a share poster, which the server draws. `id` is the template; 0 is the site's default
 * template.
 */
export const getPoster = (poster: { type: PosterType; id: Id; param: PosterParam }) =>
  requestClient.get<{ url: string }>(endpoints.poster, poster, { silent: true })
