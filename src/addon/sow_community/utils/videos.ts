import { hideLoading, showLoading, showToast } from '@/platform/messages'
import { getStorage, removeStorage, setStorage } from '@/platform/storage'
import { resolveImageUrl } from '@/utils/address'
import { openPage } from '@/utils/navigation'
import { getContentList, type CommunityContent, type ContentFilters } from '../api'

/** What the lists know of a post; some have no more than this. */
type Opened = Pick<CommunityContent, 'content_id' | 'content_type' | 'content_cover'> &
  Partial<CommunityContent>

/** Plays these videos full-screen. */
export function playVideos(posts: Opened[], param: Record<string, unknown> = {}) {
  setStorage('dataList', posts as CommunityContent[])
  return openPage({
    url: '/addon/sow_community/pages/video/infoVideo',
    param: { option: 0, ...param },
  })
}

/**
 * Opens a post: pictures on their page, a video full-screen. It plays at once, and those that follow it in the list that
 * `next` describes join it there; without `next` it plays alone.
 */
export async function openPost(
  post: Opened,
  next?: Pick<ContentFilters, 'member_id' | 'is_like'>,
  param?: Record<string, unknown>,
) {
  const { content_id } = post
  if (Number(post.content_type) === 1)
    return openPage({ url: '/addon/sow_community/pages/image/detail', param: { content_id } })
  // A recommended member's posts come with their covers alone.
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

/** Tells the video pages below what has changed for the post that they show. */
export const handBack = (fields: Partial<CommunityContent>) =>
  setStorage('featuredVideosItem', { ...getStorage('featuredVideosItem'), ...fields })
export function takeBack() {
  const fields = getStorage('featuredVideosItem') || {}
  removeStorage('featuredVideosItem')
  return fields
}

/** A picture out of a video, cut by the file store. */
export const frameOf = (path: string, milliseconds: number) =>
  `${resolveImageUrl(path)}?x-oss-process=video/snapshot,t_${milliseconds},f_jpg,ar_auto`
