import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { resolveImageUrl } from '@/utils/address'
import { openPage } from '@/utils/navigation'
import { getContentList, type CommunityContent, type ContentFilters } from '../api'

/** Post as the lists know it. Some have only the three required fields. */
type Opened = Pick<CommunityContent, 'content_id' | 'content_type' | 'content_cover'> &
  Partial<CommunityContent>

/** Opens the full-screen player with these videos. */
export function playVideos(posts: Opened[], param: Record<string, unknown> = {}) {
  setStorage('dataList', posts as CommunityContent[])
  return openPage({
    url: '/addon/sow_community/pages/video/infoVideo',
    param: { option: 0, ...param },
  })
}

/**
 * Opens a post: pictures on their own page, a video in full screen. The video plays immediately,
 * followed by the others of the list that `next` describes. Without `next`, it plays alone.
 */
export async function openPost(
  post: Opened,
  next?: Pick<ContentFilters, 'member_id' | 'is_like'>,
  param?: Record<string, unknown>,
) {
  const { content_id } = post
  if (Number(post.content_type) === 1)
    return openPage({ url: '/addon/sow_community/pages/image/detail', param: { content_id } })
  // The posts of recommended members contain only a cover.
  if (!post.content_video) {
    showLoading('加载中...')
    const reply = await getContentList(
      { page: 1, limit: 1, content_type: 2, start_id: content_id },
      { silent: true },
    ).catch(() => undefined)
    hideLoading()
    post = reply?.data.data?.[0] ?? post
    if (!post.content_video) return showToast('网络不佳')
  }
  return playVideos([post], { content_id, ...(next && { ...next, is_joined: 1 }), ...param })
}

/**
 * Stores changes to a post for the video pages below, which apply them when they are shown again.
 */
export const handBack = (fields: Partial<CommunityContent>) =>
  setStorage('featuredVideosItem', { ...getStorage('featuredVideosItem'), ...fields })
export function takeBack() {
  const fields = getStorage('featuredVideosItem') || {}
  removeStorage('featuredVideosItem')
  return fields
}

/** Returns the address of a video frame, which the file storage creates. */
export const frameOf = (path: string, milliseconds: number) =>
  `${resolveImageUrl(path)}?x-oss-process=video/snapshot,t_${milliseconds},f_jpg,ar_auto`
