import { addParameter } from '@/utils/address'

/** Returns the URL of a video's first frame, which the file server extracts. */
export const coverOf = (video: string) =>
  addParameter(video, 'x-oss-process=video/snapshot,t_0,f_jpg,w_0,h_0,m_fast,ar_auto')
