import { resolveImageUrl } from '@/utils/address'

/** The first picture of a video, which its host cuts out. */
export const coverOf = (video: string) => resolveImageUrl(`${video}?x-oss-process=video/snapshot,t_0,f_jpg,w_0,h_0,m_fast,ar_auto`)
