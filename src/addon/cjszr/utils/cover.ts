/** A video's first picture: the image host takes it out of the file. */
export const coverOf = (video: string) =>
  `${video}?x-oss-process=video/snapshot,t_0,f_jpg,w_0,h_0,m_fast,ar_auto`
