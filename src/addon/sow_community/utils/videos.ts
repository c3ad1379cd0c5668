import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { resolveImageUrl } from '@/utils/address'
import { openPage } from '@/utils/navigation'
import { getContentList, type CommunityContent, type ContentFilters } from '../api'

/** What the lists know of a post; some have no more than this. */
type Opened = Pick<CommunityContent, 'content_id' | 'content_type' | 'content_cover'> & Partial<CommunityContent>

/** Plays these videos full-screen. */
export function playVideos(posts: Opened[], param: Record<string, unknown> = {}) {
  setStorage('dataList', posts)
  return openPage({ url: '/addon/sow_community/pages/video/infoVideo', param: { option: 0, ...param } })
}

/**
 * Opens a post: pictures on their page, a video full-screen, before the videos that follow it in the list that `next`
 * describes. Without `next`, or when that list does not come, it plays alone.
 */
export async function openPost(post: Opened, next?: ContentFilters, param?: Record<string, unknown>) {
  const { content_id } = post
  if (Number(post.content_type) === 1) return openPage({ url: '/addon/sow_community/pages/image/detail', param: { content_id } })
  let posts: Opened[] = [post]
  if (next) {
    showLoading('加载中...')
    const reply = await getContentList({ page: 1, limit: 100, content_type: 2, start_id: content_id, ...next }, { silent: true }).catch(
      () => undefined,
    )
    hideLoading()
    if (reply?.data.data?.length) posts = reply.data.data
    else {
      showToast('网络不佳')
      if (!post.content_video) return
    }
  }
  return playVideos(posts, { content_id, ...param })
}

/** Tells the video pages below what has changed for the post that they show. */
export const handBack = (fields: Partial<CommunityContent>) =>
  setStorage('featuredVideosItem', { ...getStorage<object>('featuredVideosItem'), ...fields })
export function takeBack() {
  const fields = getStorage<Partial<CommunityContent>>('featuredVideosItem') || {}
  removeStorage('featuredVideosItem')
  return fields
}

/** A picture out of a video, cut by the file store. */
export const frameOf = (path: string, milliseconds: number) =>
  `${resolveImageUrl(path)}?x-oss-process=video/snapshot,t_${milliseconds},f_jpg,ar_auto`
