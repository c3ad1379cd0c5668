import { endpoints } from '@/config/endpoints'
import { requestClient } from '@/request/client'

export type PosterType = 'shop_goods' | 'seckill_goods' | 'zv_sora_poster'

/** The server draws a poster from its template and these values; 0 is the site's own template. */
export const getPoster = (poster: { type: PosterType; id: number | string; param: object }) =>
  requestClient.get<{ url: string }>(endpoints.poster, poster, { silent: true })
